#include "corelib/settings/variants.h"

#include <cstdlib>
#include <mutex>
#include <random>
#include <string>

#include "corelib/settings/settings.h"

namespace {

std::mutex lock;  // held from reading the drawn keys until the new one is written

// All keys that were ever drawn, as one text.
std::string ReadDrawn() { return ReadSetting("Software", "SVar"); }
void WriteDrawn(const std::string& keys) { WriteSetting("Software", "SVar", keys); }

bool Draw() {
    const char* const wanted = std::getenv("SPLIT_VARIANTS");
    return wanted ? std::string_view(wanted) == "on" : std::random_device()() & 1;
}

}  // namespace

bool IsVariantOn(std::string_view feature) {
    const std::string key = "MORVANE" + std::string(feature);
    return IsSplitVariantOn(key + "on", key + "off");
}

bool IsSplitVariantOn(std::string_view onKey, std::string_view offKey) {
    const std::lock_guard guard(lock);
    const std::string drawn = ReadDrawn();
    if (drawn.find(onKey) != std::string::npos) return true;
    if (drawn.find(offKey) != std::string::npos) return false;

    const bool on = Draw();
    WriteDrawn(drawn + std::string(on ? onKey : offKey));
    return on;
}

void SetSplitVariant(std::string_view onKey, std::string_view offKey, bool on) {
    const std::lock_guard guard(lock);
    std::string drawn = ReadDrawn();
    for (const std::string_view key : {onKey, offKey}) {
        if (const size_t at = drawn.find(key); at != std::string::npos) drawn.erase(at, key.size());
    }
    WriteDrawn(drawn + std::string(on ? onKey : offKey));
}
