// What every test needs, compiled once.
#pragma once

#include "platform/pch.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
