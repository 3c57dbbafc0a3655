#pragma once

#include "corelib/base/vectorized.h"
