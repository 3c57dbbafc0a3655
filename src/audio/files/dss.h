// Where the decoder of dictation recorders (".ds2") finds the tables of their codec: numbers with spaces between them,
// for 12 kHz and then for 16 kHz the reflection coefficients one after the other, the pitch gains and the pulse gains.
// Without this file such dictations can't be heard.
#pragma once

#include <string>

std::string GetDssTablesPath();
