// Numbers as text, always with a decimal point, whatever the user's locale.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

std::string FormatDecimal6(double value);  // six decimals: "0.500000"
void AppendDecimal6(std::string& to, double value);
void AppendDecimals6(std::string& to, std::initializer_list<double> values);  // "0.500000, -2.000000"
std::string FormatShortest(double value);  // the shortest text that reads back as the same value: "0.5"

int ParseInt(std::string_view text);
int64_t ParseInt64(std::string_view text);   // both read up to the first other character; they saturate; "" is 0
double ParseDecimal(std::string_view text);  // of the program's own files: at most six decimals, no exponent

int HexDigitValue(char c);  // -1 when it isn't one

// For what people type and other programs write: the whole text must be a finite number, with a point or a comma.
std::optional<double> ParseNumber(std::string_view text);
