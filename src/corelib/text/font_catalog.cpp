#include "corelib/text/font_catalog.h"

#include <mutex>

#include "corelib/text/strings.h"

namespace {

constexpr const char* kFamiliesWithStandIn[] = {"Arial",       "Helvetica",       "Helvetica Neue", "Courier",
                                                "Courier New", "Times New Roman", "Times",          "sans-serif",
                                                "serif",       "monospace"};

struct Shared {
    std::mutex lock;
    std::function<std::vector<LFontFamily>()> source;
    std::shared_ptr<const LFontFamilyCatalog> catalog;
};

Shared& GetShared() {
    static Shared instance;
    return instance;
}

// Simplifies names, so that "TimesNewRomanPS-BoldMT" and "Times New Roman" both become "timesnewroman".
std::string PlainName(std::string_view font) {
    std::string name;
    for (const char c : font.substr(0, font.find('-'))) {
        if (c != ' ') name += c;
    }
    for (const std::string_view ending : {"MT", "PS"}) {
        if (name.size() > ending.size() && name.ends_with(ending)) name.erase(name.size() - ending.size());
    }
    return MakeLowerCase(name);
}

}  // namespace

LFontFamilyCatalog::LFontFamilyCatalog(const std::vector<LFontFamily>& families) {
    for (const LFontFamily& family : families) {
        families_[family.name] = family.name;
        firstFonts_.emplace(family.name, family.fonts.empty() ? "" : family.fonts.front());
    }
    for (const LFontFamily& family : families) {
        for (const std::string& font : family.fonts) families_.emplace(font, family.name);
    }
    for (const LFontFamily& family : families) families_.emplace(PlainName(family.name), family.name);
    for (const char* family : kFamiliesWithStandIn) families_.emplace(PlainName(family), family);
}

void LFontFamilyCatalog::SetSource(std::function<std::vector<LFontFamily>()> source) {
    const std::lock_guard guard(GetShared().lock);
    GetShared().source = std::move(source);
    GetShared().catalog = nullptr;
}

std::shared_ptr<const LFontFamilyCatalog> LFontFamilyCatalog::Get() {
    const std::lock_guard guard(GetShared().lock);
    auto& [lock, source, catalog] = GetShared();
    if (!catalog) catalog = std::make_shared<LFontFamilyCatalog>(source ? source() : std::vector<LFontFamily>());
    return catalog;
}

std::string LFontFamilyCatalog::FindFamilyOfFont(std::string_view font) const {
    auto found = families_.find(font);
    if (found == families_.end()) found = families_.find(PlainName(font));
    return found == families_.end() ? "" : found->second;
}

std::string LFontFamilyCatalog::GetFirstFontOfFamily(std::string_view family) const {
    const auto found = firstFonts_.find(family);
    return found == firstFonts_.end() ? "" : found->second;
}
