/*
 * Keeps the key and value pairs of one record in memory and exchanges them with a URL-encoded file
 * that other programs may change meanwhile. Opening loads the file; the setters mark what they
 * change, and Close writes only if something was marked. Save reads the file again under a folder
 * lock, lets the marked entries win over it and writes the merged set. An empty folder_ means that
 * nothing is open, and savedName_ is the name under which the file was last loaded or written.
 */
#include "corelib/files/named_record.h"

#include <algorithm>
#include <utility>

#include <stdio.h>

#include "corelib/files/file.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/param_map.h"
#include "corelib/text/strings.h"

// An empty savedName_ after loading means that there was no file to read, so clearing folder_
// closes the record again and Close won't create one.
bool LNamedRecord::Open(const std::string& folder, const std::string& name) {
    OpenOrCreate(folder, name);
    if (savedName_.empty()) folder_.clear();
    return !folder_.empty();
}

void LNamedRecord::OpenOrCreate(const std::string& folder, const std::string& name) {
    Close();
    folder_ = folder;
    name_ = name;
    if (!name.empty() && Load(name)) savedName_ = name;
}

// Must save before it clears, since Save needs the folder, names and entries. The object is empty
// afterwards even if saving failed; only the result tells.
bool LNamedRecord::Close() {
    const bool saved = folder_.empty() || !modified_ || Save();
    folder_.clear();
    name_.clear();
    savedName_.clear();
    entries_.clear();
    modified_ = false;
    return saved;
}

void LNamedRecord::Rename(const std::string& name) {
    modified_ |= name != name_;
    name_ = name;
}

std::string LNamedRecord::GetText(std::string_view key, std::string_view defaultValue) const {
    const Entry* entry = Find(key);
    return std::string(entry ? std::string_view(entry->value) : defaultValue);
}

int LNamedRecord::GetInt(std::string_view key, int defaultValue) const {
    return static_cast<int>(GetInt64(key, defaultValue));
}

int64_t LNamedRecord::GetInt64(std::string_view key, int64_t defaultValue) const {
    const Entry* entry = Find(key);
    // An empty value counts as a missing one here, whereas GetText returns it as it is.
    return entry && !entry->value.empty() ? ParseInt64(entry->value) : defaultValue;
}

bool LNamedRecord::GetBool(std::string_view key, bool defaultValue) const { return GetInt64(key, defaultValue) != 0; }

void LNamedRecord::SetText(std::string_view key, std::string_view value) {
    Entry* entry = Find(key);
    // Setting the value that is already there leaves the record unmodified, so Close doesn't write
    // the file for it.
    if (entry && entry->value == value) return;
    if (!entry) entry = &entries_.emplace_back(Entry{std::string(key), {}, false});
    entry->value = value;
    entry->modified = modified_ = true;
}

void LNamedRecord::SetInt(std::string_view key, int64_t value) { SetText(key, FormatString("%d", value)); }

// Reads the values from the file, but keeps those that were changed here.
bool LNamedRecord::Load(const std::string& name) {
    const std::optional<std::string> text = ReadWholeFile(MakeRecordFilePath(folder_, name));
    if (!text) return false;
    std::string_view rest = *text;
    while (!rest.empty()) {
        const std::string key = ReadUrlEncodedKey(rest);
        const std::string value = ReadUrlEncodedValue(rest);
        if (key.empty()) continue;
        // With A=1 loaded earlier and B=2 changed here, a file with A=5&B=7 gives A=5 and B=2.
        // Entries that the file lacks stay.
        if (Entry* entry = Find(key); !entry) {
            entries_.push_back({key, value});
        } else if (!entry->modified) {
            entry->value = value;
        }
    }
    return true;
}

bool LNamedRecord::Save() {
    const LFolderLock oneWriter(folder_);
    if (name_.empty()) {
        // Must happen under the lock, or two programs could choose the same number.
        unsigned number = 1;
        while (FileExists(MakeRecordFilePath(folder_, std::to_string(number)))) ++number;
        name_ = std::to_string(number);
    } else if (!savedName_.empty() && savedName_ != name_) {
        const std::string from = MakeRecordFilePath(folder_, savedName_), to = MakeRecordFilePath(folder_, name_);
        if (!FileExists(to) && rename(from.c_str(), to.c_str()) != 0) name_ = savedName_;
    }
    const std::string path = MakeRecordFilePath(folder_, name_);
    // An unreadable file holds values of other programs, which saving would destroy.
    if (!Load(name_) && FileExists(path)) return false;

    std::string text;
    for (const Entry& entry : entries_) AppendFormat(text, text.empty() ? "%U=%U" : "&%U=%U", entry.key, entry.value);
    if (!WriteWholeFile(path, text, -1, false)) return false;
    savedName_ = name_;
    modified_ = false;
    for (Entry& entry : entries_) entry.modified = false;
    return true;
}

const LNamedRecord::Entry* LNamedRecord::Find(std::string_view key) const {
    const auto found = std::find_if(entries_.begin(), entries_.end(), [&](auto& entry) { return entry.key == key; });
    return found == entries_.end() ? nullptr : &*found;
}

LNamedRecord::Entry* LNamedRecord::Find(std::string_view key) {
    return const_cast<Entry*>(std::as_const(*this).Find(key));
}

std::string MakeRecordFilePath(const std::string& folder, const std::string& name) {
    constexpr size_t kLongest = 251;  // together with ".dat", the longest name that a file can have
    std::string escaped = FormatString("%U", name);
    if (escaped.size() > kLongest) {
        uint32_t mark = 0;  // distinguishes long names that differ only at the end
        // The cast gives the same mark, and so the same file name, whether char is signed or not.
        // The bytes of "ab" would give 97 * 31 + 98 = 3105, written as ~00000c21.
        for (const char c : name) mark = mark * 31 + static_cast<uint8_t>(c);
        const std::string ending = FormatString("~%08x", mark);
        std::string_view kept = name;
        do {
            // Shortens the name itself, since cutting its escaped form could split an escape
            // sequence. The ending takes 9 bytes, so 242 remain for the escaped part.
            kept = CutText(kept, kept.size() - 1);
            escaped = FormatString("%U", kept) + ending;
        } while (escaped.size() > kLongest);
    }
    return JoinPath(folder, escaped, ".dat");
}
