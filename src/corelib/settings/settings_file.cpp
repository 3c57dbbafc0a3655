#include "corelib/settings/settings_file.h"

#include <algorithm>
#include <ctime>
#include <vector>

#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"

namespace {

constexpr int kPermissions = 0600;
constexpr int64_t kAskEveryMs = 5;  // checking the file on disk takes as long as ten reads

constexpr struct { char plain, letter; } kEscapes[] = {{'\n', 'n'}, {'\r', 'r'}, {'\0', '0'}, {'\\', '\\'}, {'=', 'e'}};

bool IsControl(char c) { return static_cast<unsigned char>(c) < 32 && c != '\t'; }

// In keys, "=" is escaped as well, since it ends them. Control characters without a letter of their own are written as
// "\x0B".
void AppendEscaped(std::string& to, std::string_view text, bool isKey) {
    for (const char c : text) {
        const auto escape =
            std::find_if(std::begin(kEscapes), std::end(kEscapes), [c](auto& e) { return e.plain == c; });
        if (escape == std::end(kEscapes) && IsControl(c)) {
            AppendFormat(to, "\\x%02X", static_cast<int>(c));
        } else if (escape == std::end(kEscapes) || (c == '=' && !isKey)) {
            to += c;
        } else {
            to += '\\';
            to += escape->letter;
        }
    }
}

std::string Unescaped(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        if (c == '\\' && i + 1 < text.size()) {
            const char letter = text[++i];
            for (const auto& escape : kEscapes) {
                if (escape.letter == letter) c = escape.plain;
            }
            if (letter == 'x' && i + 2 < text.size()) {
                c = static_cast<char>(HexDigitValue(text[i + 1]) << 4 | HexDigitValue(text[i + 2]));
                i += 2;
            }
        }
        plain += c;
    }
    return plain;
}

int64_t NowMs() {
    timespec now;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
    return now.tv_sec * int64_t{1000} + now.tv_nsec / 1'000'000;
}

}  // namespace

std::optional<std::string> LSettingsFile::Read(std::string_view key) {
    std::lock_guard guard(lock_);
    if (const int64_t now = NowMs(); now - askedAt_ >= kAskEveryMs) {
        CatchUp();
        askedAt_ = now;
    }
    const auto found = values_.find(key);
    return found == values_.end() ? std::nullopt : std::optional(found->second);
}

LSettingsFile::Values LSettingsFile::All() {
    std::lock_guard guard(lock_);
    CatchUp();
    return values_;
}

void LSettingsFile::Write(std::string_view key, std::string_view value) {
    Change([&](Values& values) { return Set(values, key, value); });
}

void LSettingsFile::Change(const std::function<bool(Values&)>& change) {
    const LFolderLock oneWriter(GetParentFolder(path_));
    std::lock_guard guard(lock_);
    CatchUp();
    if (change(values_)) Save();  // if saving fails, the values are at least kept in memory
}

bool LSettingsFile::Set(Values& values, std::string_view key, std::string_view value) {
    const auto [entry, isNew] = values.try_emplace(std::string(key));
    if (!isNew && entry->second == value) return false;
    entry->second = value;
    return true;
}

LSettingsFile::Version LSettingsFile::VersionOf(const struct stat& info) {
    return {info.st_dev, info.st_ino, info.st_ctim.tv_sec * int64_t{1'000'000'000} + info.st_ctim.tv_nsec};
}

void LSettingsFile::CatchUp() {
    struct stat info;
    if ((stat(path_.c_str(), &info) == 0 ? VersionOf(info) : Version()) == known_) return;
    Remember();
    Load();
}

void LSettingsFile::Remember() {
    struct stat info;
    const bool readable = knownFile_.Open(path_, LFile::Read) && fstat(knownFile_.Descriptor(), &info) == 0;
    known_ = readable ? VersionOf(info) : Version();
}

void LSettingsFile::Load() {
    const std::optional<std::string> text = ReadWholeFile(path_);
    damaged_ = !text && FileExists(path_);
    if (damaged_) return;
    values_.clear();
    std::string_view rest = text ? std::string_view(*text) : std::string_view();
    while (!rest.empty()) {
        std::string_view line = TakeUntil(rest, "\n");
        rest.remove_prefix(!rest.empty());
        if (line.ends_with('\r')) line.remove_suffix(1);  // the file was edited on another system
        if (line.empty()) continue;
        const size_t equals = line.find('=');
        if (equals == std::string_view::npos || std::any_of(line.begin(), line.end(), IsControl)) {
            damaged_ = true;
        } else {
            values_[Unescaped(line.substr(0, equals))] = Unescaped(line.substr(equals + 1));
        }
    }
}

bool LSettingsFile::Save() {
    if (damaged_) SetFileAside(path_);
    damaged_ = false;
    std::vector<const Values::value_type*> sorted;
    for (const auto& entry : values_) sorted.push_back(&entry);
    std::sort(sorted.begin(), sorted.end(), [](auto* a, auto* b) { return a->first < b->first; });
    std::string text;
    for (const auto* entry : sorted) {
        AppendEscaped(text, entry->first, true);
        text += '=';
        AppendEscaped(text, entry->second, false);
        text += '\n';
    }

    if (!WriteWholeFile(path_, text, kPermissions, false)) return false;
    Remember();
    return true;
}
