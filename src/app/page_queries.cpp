/*
 * Builds the query parameters that describe this installation, from stored settings, random
 * samples of usage counts and facts about the computer. The Append functions add pairs that begin
 * with "&", so the "?" that AppendReferralQuery writes must already be in the address. The Build
 * functions escape their whole result with %U, and their callers can use it as the value of one
 * parameter.
 */
#include "app/page_queries.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <limits>
#include <vector>

#include "corelib/base/random.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/machine.h"
#include "corelib/os/memory.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "net/mail/system_settings.h"

namespace {

constexpr char kSoftware[] = "Software";

// An empty or missing setting leaves out the whole parameter, not just its value.
void AppendIfSet(std::string& url, const char* format, const char* key) {
    if (const std::string value = ReadSetting(kSoftware, key); !value.empty()) AppendFormat(url, format, value);
}

// `count` must not be 0, as the remainder would be undefined; both callers return early when they
// have nothing to choose from.
size_t AnyOf(size_t count) { return static_cast<size_t>(std::rand()) % count; }

// Appends one of the counts that older versions have stored in a separate file.
void AppendCountSample(std::string& url) {
    struct Record {
        uint32_t id, count;
    };
    constexpr uint32_t kMostRecords = 256;
    LFile file;
    uint32_t stored = 0;
    if (!file.Open(JoinPath(GetCachesFolder(), "MorvaneCounts.txt"), LFile::Read)) return;
    if (file.ReadBytes(&stored, sizeof stored) != sizeof stored) return;
    // The file begins with the number of records, followed by pairs of id and count. The limit
    // keeps a damaged number from causing a huge allocation: at most 256 records of 8 bytes are
    // read.
    std::vector<Record> records(std::min(stored, kMostRecords));
    // Only complete records that were really read remain: 20 bytes give two records. The next line
    // then cuts the list at the first id of 0, which marks its end.
    records.resize(file.ReadBytes(records.data(), records.size() * sizeof(Record)) / sizeof(Record));
    records.erase(std::ranges::find(records, 0u, &Record::id), records.end());
    if (records.empty()) return;
    const Record& sample = records[AnyOf(records.size())];
    // Id 26 with a count of 300 gives "&usage=001AFF": the count is capped at 255 so that it fits
    // in two hexadecimal digits.
    AppendFormat(url, "&usage=%04X%02X", sample.id, std::min(sample.count, 255u));
}

void AppendSettingSample(std::string& url, const char* name, const char* section) {
    std::vector<std::string> keys = SettingChildren(section);
    // These two keys never take part in the draw, so a section that holds nothing else adds no
    // parameter.
    std::erase_if(keys, [](const std::string& key) { return key == "LastFailed" || key == "LastFailedReason"; });
    if (keys.empty()) return;
    const std::string& key = keys[AnyOf(keys.size())];
    AppendFormat(url, "&%s=%s(%d)", name, key, ReadSettingInt(section, key, 0));
}

// The result has its own "&" and "=" signs and is not escaped yet; both callers do that. The shift
// by 20 turns bytes into megabytes.
std::string DescribeSystem() {
    std::string displays;
    const std::vector<std::string> names = GetGpuNames();
    for (size_t i = 0; i < names.size(); ++i) AppendFormat(displays, "GPU%d:%s", i, names[i]);
    return FormatString("&memphys=%d&cpu=%s (%d CPUs)&disp=%s&paybld=", GetPhysicalMemory() >> 20, GetProcessorName(),
                        GetProcessorCount(), displays);
}

}  // namespace

void AppendReferralQuery(std::string& url) {
    url +=
        "?software=Morvane&lang=ru&appname=Morvane&version=7.55MAC&appbits=64&base=animation&domain=tessalysoftware"
        "&buyoffer=animation&pclass=plus&rgst=1";
    AppendIfSet(url, "&ref=%s", "Ref");
    AppendFormat(url, "&instby=%s&iid=%s&help=%d", ReadSetting(kSoftware, "InstalledBy", "dl"),
                 ReadSetting(kSoftware, "IID"), ReadSettingInt(kSoftware, "HelpOpens", 0));
    AppendIfSet(url, "&svar=%s", "SVar");
}

void AppendUsageQuery(std::string& url) {
    // Both samples below draw from std::rand, so the seeding has to come first.
    SeedRandom();
    AppendCountSample(url);
    AppendSettingSample(url, "usagestats", "UsageStats");
    AppendSettingSample(url, "usechoice", "UsageStatsChoice");
    if (const int days = ReadSettingInt("Settings", "DaysUsedProgram", 0); days > 0) {
        AppendFormat(url, "&daysusedprogram=%d", days);
    }
}

void AppendInstallerSVar(std::string& url) { AppendIfSet(url, "&instsvar=%s", "InstallerSVar"); }
void AppendRefData(std::string& url) { AppendIfSet(url, "&refdata=%s", "RefData"); }

void AppendMailAccount(std::string& url) {
    if (const std::string account = GetSystemMailSettings().account; !account.empty()) {
        AppendFormat(url, "&email=%U", account);
    }
}

std::string BuildSystemInfoQuery() { return FormatString("%U", DescribeSystem()); }

std::string BuildCrashDataQuery(const std::string& crashName) {
    const uint64_t available = GetAvailableMemory();
    // The largest value stands for an unknown amount and is sent as -1. Without this test, the
    // shift would turn it into 17592186044415 megabytes.
    const bool isKnown = available != std::numeric_limits<uint64_t>::max();
    return FormatString("%U",
                        (crashName.empty() ? "" : "dump=" + crashName + "&") +
                            FormatString("memfrhp=%d&memfrlg=%d&", isKnown ? static_cast<int64_t>(available >> 20) : -1,
                                         GetFreeMemory() >> 20) +
                            DescribeSystem());
}

std::string BuildReferralQuery() {
    if (!ReadSettingInt("RDF", "Time", 0)) return {};
    // The two values are escaped twice, first alone and then with the whole string. After one
    // decoding, an "&" inside an id therefore still can't be taken for a separator.
    return FormatString("%U", FormatString("id=%U&th=%U&cs=", ReadSetting("RDF", "ID"), ReadSetting("RDF", "Thread")));
}

int DaysSinceInstall() {
    constexpr int kDay = 86'400;
    const int64_t installed = ReadSettingNumber("Settings", "InstallDateFirst", 0);
    // Adding half a day rounds to the nearest day: 35 hours give 1 and 36 hours give 2. The first
    // hours after the installation give 0, the same as an unknown date.
    return installed ? static_cast<int>((std::time(nullptr) - installed + kDay / 2) / kDay) : 0;
}
