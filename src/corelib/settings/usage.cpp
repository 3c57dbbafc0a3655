#include "corelib/settings/usage.h"

#include "corelib/settings/settings.h"

namespace {
constexpr const char* kCounters = "UsageStats";
}

void IncrementUsageCounter(const std::string& feature) {
    WriteSettingNumber(kCounters, feature, ReadSettingNumber(kCounters, feature, 0) + 1);
}

void SetUsageChoice(const std::string& feature, int choice) { WriteSettingNumber("UsageStatsChoice", feature, choice); }

void RecordLastFailure(const std::string& feature, const std::string& reason) {
    WriteSetting(kCounters, "LastFailed", feature);
    WriteSetting(kCounters, "LastFailedReason", reason);
}
