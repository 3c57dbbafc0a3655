// Converts numbers to and from text, always with a decimal point, independent of the user's locale.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

std::string FormatDecimal6(double value);  // with six decimals: "0.500000"
void AppendDecimal6(std::string& to, double value);
void AppendDecimals6(std::string& to, std::initializer_list<double> values);  // "0.500000, -2.000000"
std::string FormatShortest(double value);  // the shortest text that gives the same value again: "0.5"

int ParseInt(std::string_view text);
// Reads up to the first other character; too large numbers become the largest one, and "" becomes 0.
int64_t ParseInt64(std::string_view text);
double ParseDecimal(std::string_view text);  // for numbers in our own files, with at most six decimals and no exponent

int HexDigitValue(char c);  // -1 if it isn't a hexadecimal digit

// For texts from users and other programs: the whole text must be a finite number, with a point or a comma.
std::optional<double> ParseNumber(std::string_view text);
