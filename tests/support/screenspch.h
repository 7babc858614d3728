// What the tests of screens need, compiled once.
#pragma once

#include "support/pch.h"
#include "ui/pages/pch.h"
