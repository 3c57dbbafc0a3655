// Query parameters for the maker's web addresses. They describe this installation. The Append functions add them to
// `url`.
#pragma once

#include <string>

void AppendReferralQuery(std::string& url);  // begins the query with "?software=..."
void AppendUsageQuery(std::string& url);     // how often some randomly chosen features were used
void AppendInstallerSVar(std::string& url);
void AppendRefData(std::string& url);
void AppendMailAccount(std::string& url);  // the user's address; only for pages that the user asks for

// These return parameters for problem reports, escaped so that they form a single value of the query.
std::string BuildSystemInfoQuery();  // about the computer
// Also about free memory; `crashName` is "" if there is no crash log.
std::string BuildCrashDataQuery(const std::string& crashName);
std::string BuildReferralQuery();

int DaysSinceInstall();  // 0 if unknown
