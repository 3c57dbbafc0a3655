// MPEG streams may be joined from several parts, and large ones are read through to find them. What was learnt of a
// file is stored among the facts about it, so that this isn't done in every run.
#pragma once

#include <string>
#include <string_view>

std::string GetStreamParts(const std::string& path);  // "": nothing was learnt, or the file has changed since
void SetStreamParts(const std::string& path, std::string_view parts);
