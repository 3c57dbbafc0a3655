// How often the program's features are used, for the maker's statistics. Kept in the settings.
#pragma once

#include <string>

void IncrementUsageCounter(const std::string& feature);
void SetUsageChoice(const std::string& feature, int choice);  // the last one made in it
void RecordLastFailure(const std::string& feature, const std::string& reason);
