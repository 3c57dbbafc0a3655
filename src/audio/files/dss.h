// The file with the codec tables for recordings of dictation devices (".ds2"). It contains numbers separated by spaces:
// for 12 kHz and then for 16 kHz, all reflection coefficients, the pitch gains and the pulse gains. Without this file,
// such recordings can't be decoded.
#pragma once

#include <string>

std::string GetDssTablesPath();
