// This run of the program: how it was started, from where and for whom.
#pragma once

#include <string>
#include <vector>

inline constexpr char kProgramName[] = "Morvane";
inline constexpr char kProgramVersion[] = "7.55";

// First in main: keeps the arguments, takes over the user's locale except for numbers, and ignores broken pipes.
void InitProgram(int argumentCount, const char* const* arguments);

const std::vector<std::string>& GetArguments();  // the program itself is the first
std::string GetExecutablePath();

std::string GetLocaleLanguageCode();  // "de"; "ru" when the user's language isn't known

void IgnoreBrokenPipes();  // writing where nobody reads any more fails, and doesn't end the program
