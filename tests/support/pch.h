// What every test needs, compiled once.
#pragma once

#include "platform/pch.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// Failures show texts as texts.
inline void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}
