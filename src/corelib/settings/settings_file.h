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
    // Changes several keys at once. `change` gets the current values, and returns true if it has changed any.
    void Change(const std::function<bool(Values&)>& change);
    // False if the key already has this value.
    static bool Set(Values& values, std::string_view key, std::string_view value);

private:
    struct Version {  // identifies a version of the file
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
    std::mutex lock_;  // protects all members below
    Values values_;
    Version known_;         // the version of the file that `values_` were read from
    LFile knownFile_;       // kept open, so that a new file can't get the same inode number
    int64_t askedAt_ = 0;   // the time of the last check for a new version, in milliseconds
    bool damaged_ = false;  // true if some lines can't be read
};
