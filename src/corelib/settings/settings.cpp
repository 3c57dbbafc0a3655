#include "corelib/settings/settings.h"

#include <algorithm>

#include "corelib/crypto/base64.h"
#include "corelib/crypto/blowfish.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings_file.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"

namespace {

constexpr size_t kBlockBytes = 8;  // of the cipher

LSettingsFile& File() {
    // Never destroyed: threads may still read while the program ends.
    static auto& instance = *new LSettingsFile(JoinPath(GetSettingsFolder(), "morvane.settings"));
    return instance;
}

// The result is valid until this thread's next call. Keeping the buffer saves allocations.
const std::string& MakeSettingKey(std::string_view section, std::string_view key) {
    thread_local std::string joined;
    joined = section;
    if (!joined.ends_with('/')) joined += '/';
    joined += key;
    return joined;
}

std::string SecureKey(std::string_view key) { return "__" + std::string(key); }

// The password for enciphered settings is in a file of its own, so that it can be changed for this machine.
LBlowfishContext Cipher() {
    LSettingsFile keys(JoinPath(GetSettingsFolder(), "keys.settings"));
    std::optional<std::string> password = keys.Read("SettingsPassword");
    if (!password) {
        password = "plumvoterkite4826";
        keys.Write("SettingsPassword", *password);
    }
    return LBlowfishContext(*password);
}

bool IsBelow(std::string_view key, std::string_view prefix) {
    return EqualNoCase(key.substr(0, prefix.size()), prefix);
}

}  // namespace

std::string ReadSetting(std::string_view section, std::string_view key, std::string_view defaultValue) {
    std::optional<std::string> value = File().Read(MakeSettingKey(section, key));
    return value ? std::move(*value) : std::string(defaultValue);
}

int ReadSettingInt(std::string_view section, std::string_view key, int defaultValue) {
    // No limits, since colours are stored as unsigned numbers.
    return static_cast<int>(ReadSettingNumber(section, key, defaultValue));
}

int64_t ReadSettingNumber(std::string_view section, std::string_view key, int64_t defaultValue) {
    const std::optional<std::string> value = File().Read(MakeSettingKey(section, key));
    return value && !value->empty() ? ParseInt64(*value) : defaultValue;
}

double ReadSettingDouble(std::string_view section, std::string_view key, double defaultValue) {
    const std::optional<std::string> value = File().Read(MakeSettingKey(section, key));
    return value && !value->empty() ? ParseNumber(*value).value_or(0) : defaultValue;
}

bool ReadSettingBool(std::string_view section, std::string_view key, bool defaultValue) {
    return ReadSettingNumber(section, key, defaultValue) != 0;
}

bool SettingExists(std::string_view section, std::string_view key) {
    return File().Read(MakeSettingKey(section, key)).has_value();
}

void WriteSetting(std::string_view section, std::string_view key, std::string_view value) {
    File().Write(MakeSettingKey(section, key), value);
}

void WriteSettings(std::string_view section, const LParamMap& values) {
    File().Change([&](auto& all) {
        bool changed = false;
        for (const auto& [key, value] : values) {
            changed = LSettingsFile::Set(all, MakeSettingKey(section, key), value) || changed;
        }
        return changed;
    });
}

void WriteSettingNumber(std::string_view section, std::string_view key, int64_t value) {
    WriteSetting(section, key, FormatString("%d", value));
}

void DeleteSetting(std::string_view section, std::string_view key) {
    File().Change([&](auto& values) { return values.erase(MakeSettingKey(section, key)) > 0; });
}

void DeleteSettingSection(std::string_view section) {
    const std::string prefix = MakeSettingKey(section, {});
    File().Change([&](auto& values) {
        return std::erase_if(values, [&](const auto& entry) { return IsBelow(entry.first, prefix); }) > 0;
    });
}

bool SettingSectionExists(std::string_view section) { return !SettingChildren(section).empty(); }

std::vector<std::string> SettingChildren(std::string_view section) {
    const std::string prefix = section.empty() ? std::string() : MakeSettingKey(section, {});
    std::vector<std::string> names;
    for (const auto& [key, value] : File().All()) {
        if (!IsBelow(key, prefix)) continue;
        const std::string_view rest = std::string_view(key).substr(prefix.size());
        if (const std::string_view name = rest.substr(0, rest.find('/')); !name.empty()) names.emplace_back(name);
    }
    std::sort(names.begin(), names.end(), [](auto& a, auto& b) { return CompareNoCase(a, b) < 0; });
    names.erase(std::unique(names.begin(), names.end(), [](auto& a, auto& b) { return EqualNoCase(a, b); }),
                names.end());
    return names;
}

void WriteAppSetting(std::string_view application, std::string_view section, std::string_view key,
                     std::string_view value) {
    const std::string name = MakeLowerCase(std::string(application));
    const std::string folder = JoinPath(GetParentFolder(GetSettingsFolder()), name);
    CreateFolderTree(folder, 0700);
    LSettingsFile(JoinPath(folder, name, ".settings")).Write(MakeSettingKey(section, key), value);
}

std::string ReadEncipheredSetting(std::string_view section, std::string_view key) {
    std::string text = Base64Decode(ReadSetting(section, SecureKey(key)));
    if (text.empty()) return text;
    text.resize((text.size() + kBlockBytes - 1) / kBlockBytes * kBlockBytes);
    Cipher().DecipherBuffer(text.data(), text.size());
    return text.substr(0, text.find('\0'));
}

void WriteEncipheredSetting(std::string_view section, std::string_view key, std::string_view value) {
    std::string text(value);
    if (!text.empty()) {
        text.resize((text.size() / kBlockBytes + 1) * kBlockBytes);  // at least one zero ends the text
        Cipher().EncipherBuffer(text.data(), text.size());
    }
    WriteSetting(section, SecureKey(key), Base64Encode(text));
}

void DeleteSecureSetting(std::string_view section, std::string_view key) {
    DeleteSetting(section, key);
    DeleteSetting(section, SecureKey(key));
}
