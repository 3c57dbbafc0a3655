// Small sets of values with a name, each in its own file, such as the presets of the export dialogs.
//
//   LNamedRecord preset;
//   preset.OpenOrCreate(folder, "YouTube 720p");
//   preset.SetInt("Width", 1280);
//   saved = preset.Close();
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class LNamedRecord {
public:
    LNamedRecord() = default;
    LNamedRecord(const LNamedRecord&) = delete;
    LNamedRecord& operator=(const LNamedRecord&) = delete;
    ~LNamedRecord() { Close(); }

    // False if there is no such record; nothing is open then.
    bool Open(const std::string& folder, const std::string& name);
    void OpenOrCreate(const std::string& folder, const std::string& name);

    // Saves the values that were changed here, and keeps changes that another program has made meanwhile. False on
    // failure.
    bool Close();

    // A record without a name gets the next free number when it is saved.
    const std::string& Name() const { return name_; }
    // Renames the record when it is saved. If there is a record with that name, it gets the values.
    void Rename(const std::string& name);

    std::string GetText(std::string_view key, std::string_view defaultValue = {}) const;
    int GetInt(std::string_view key, int defaultValue = 0) const;
    int64_t GetInt64(std::string_view key, int64_t defaultValue = 0) const;
    bool GetBool(std::string_view key, bool defaultValue = false) const;

    void SetText(std::string_view key, std::string_view value);
    void SetInt(std::string_view key, int64_t value);

private:
    struct Entry {
        std::string key, value;
        bool modified = false;  // changed here and not saved yet
    };

    bool Load(const std::string& name);
    [[nodiscard]] bool Save();
    const Entry* Find(std::string_view key) const;
    Entry* Find(std::string_view key);

    std::string folder_;  // "" if nothing is open
    std::string name_;
    std::string savedName_;  // the name of the file; "" if there is none yet
    std::vector<Entry> entries_;
    bool modified_ = false;
};

std::string MakeRecordFilePath(const std::string& folder, const std::string& name);
