// Information about the running program: its arguments, its path and the user's language.
#pragma once

#include <string>
#include <vector>

inline constexpr char kProgramName[] = "Morvane";
inline constexpr char kProgramVersion[] = "7.55";

// Call it first in main. It stores the arguments, sets the user's locale except for numbers, and ignores broken pipes.
void InitProgram(int argumentCount, const char* const* arguments);

const std::vector<std::string>& GetArguments();  // the first one is the program itself
std::string GetExecutablePath();

std::string GetLocaleLanguageCode();  // for example "de"; "ru" if the user's language is unknown

void IgnoreBrokenPipes();  // writing to a closed pipe or socket then fails, instead of ending the program
