// Counts in the settings how often features are used, for the maker's statistics.
#pragma once

#include <string>

void IncrementUsageCounter(const std::string& feature);
void SetUsageChoice(const std::string& feature, int choice);  // stores the user's last choice in a feature
void RecordLastFailure(const std::string& feature, const std::string& reason);
