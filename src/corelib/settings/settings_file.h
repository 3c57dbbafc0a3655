// A file of settings, one "key=value" a line, for the user's eyes alone. settings.h keeps the program's own in one;
// hosts, keys and secrets that somebody may have to change by hand stand in files of their own.
//
// For any thread and several processes: each soon sees what the others wrote, and no write loses their keys.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include <sys/stat.h>

#include "corelib/files/file.h"

class LSettingsFile {
public:
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    using Values = std::unordered_map<std::string, std::string, Hash, std::equal_to<>>;

    explicit LSettingsFile(std::string path) : path_(std::move(path)) {}

    std::optional<std::string> Read(std::string_view key);
    Values All();

    void Write(std::string_view key, std::string_view value);
    // For more than one key at once: `change` gets the newest values and tells whether it changed any.
    void Change(const std::function<bool(Values&)>& change);
    static bool Set(Values& values, std::string_view key, std::string_view value);  // false: it was so already

private:
    struct Version {  // of the file
        uint64_t device = 0, inode = 0;
        int64_t changedAt = 0;
        bool operator==(const Version&) const = default;
    };

    static Version VersionOf(const struct stat& info);
    void CatchUp();
    void Load();
    void Remember();
    bool Save();

    const std::string path_;
    std::mutex lock_;  // for all below
    Values values_;
    Version known_;         // what values_ agree with
    LFile knownFile_;       // open as long as it is known, so that no newer file gets its inode
    int64_t askedAt_ = 0;   // when the file's version was last looked at, in milliseconds
    bool damaged_ = false;  // it has lines that can't be read
};
