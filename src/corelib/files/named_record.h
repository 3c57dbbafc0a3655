// Small sets of values, each in a file of its own below the folder of its kind: the presets of the export dialogs.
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

    bool Open(const std::string& folder, const std::string& name);  // false, and nothing open, when there is none
    void OpenOrCreate(const std::string& folder, const std::string& name);

    // Saves what was changed here; values that another program has changed meanwhile stay. False when that fails.
    bool Close();

    const std::string& Name() const { return name_; }  // a record without one gets the next free number when saved
    // Takes effect when saved; a record that already has the name gets the values.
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
        bool modified = false;  // here, and not saved yet
    };

    bool Load(const std::string& name);
    [[nodiscard]] bool Save();
    const Entry* Find(std::string_view key) const;
    Entry* Find(std::string_view key);

    std::string folder_;  // "" while nothing is open
    std::string name_;
    std::string savedName_;  // of the file that holds it; "" before there is one
    std::vector<Entry> entries_;
    bool modified_ = false;
};

std::string MakeRecordFilePath(const std::string& folder, const std::string& name);
