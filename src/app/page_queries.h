// The parts of the maker's web addresses that describe this installation. Each function appends to its address.
#pragma once

#include <string>

void AppendReferralQuery(std::string& url);  // opens the query: "?software=..."
void AppendUsageQuery(std::string& url);     // how often some features were used
void AppendInstallerSVar(std::string& url);
void AppendRefData(std::string& url);

// For reports of problems; escaped as a value of their query.
std::string BuildSystemInfoQuery();                             // the machine
std::string BuildCrashDataQuery(const std::string& crashName);  // and its memory now; "": there is no log of a crash
std::string BuildReferralQuery();

int DaysSinceInstall();  // 0: not known
