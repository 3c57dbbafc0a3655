/*
 * Keeps the list in numbered settings, File0 to File9, and reads them again for each call instead
 * of caching them. Changes edit a fresh copy and pass it to Store, which writes the slots and then
 * calls onChange. The functions at the end ask the file system for times in whole seconds.
 */
#include "app/recent_files.h"

#include <cstddef>

#include <fcntl.h>
#include <sys/stat.h>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/threads/detached_work.h"

namespace {

constexpr char kSection[] = "RecentFileList";

std::string KeyOf(size_t index) { return FormatString("File%d", index); }

}  // namespace

std::vector<std::string> LRecentFileList::GetFiles() const {
    std::vector<std::string> files;
    for (size_t i = 0; i < kMost; ++i) {
        // Empty slots are skipped, so the result has no gaps.
        if (std::string file = ReadSetting(kSection, KeyOf(i)); !file.empty()) files.push_back(std::move(file));
    }
    return files;
}

void LRecentFileList::AddRecentFile(const std::string& path) {
    std::vector<std::string> files = GetFiles();
    // If the file is already in front, nothing is written and onChange isn't called.
    if (path.empty() || (!files.empty() && files.front() == path)) return;
    std::erase(files, path);
    files.insert(files.begin(), path);
    Store(files);
}

void LRecentFileList::RemoveRecentFile(size_t index) {
    std::vector<std::string> files = GetFiles();
    if (index >= files.size()) return;
    files.erase(files.begin() + static_cast<ptrdiff_t>(index));
    Store(files);
}

void LRecentFileList::Store(const std::vector<std::string>& files) {
    LParamMap values;
    // Unused slots are overwritten with empty text, or removed files would reappear; an eleventh
    // file is dropped.
    for (size_t i = 0; i < kMost; ++i) values.Set(KeyOf(i), i < files.size() ? files[i] : "");
    WriteSettings(kSection, values);
    if (onChange) onChange();
}

LDateTime GetTimeOfChange(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 ? info.st_mtim.tv_sec : 0;
}

LDateTime GetTimeOfBirth(const std::string& path) {
    struct statx info;
    // statx can succeed without a time of birth, so the returned mask counts too.
    const bool isKnown = statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME, &info) == 0 && info.stx_mask & STATX_BTIME;
    return isKnown ? info.stx_btime.tv_sec : 0;
}

std::optional<LDateTime> AskForTimeOfChange(const std::string& path) {
    constexpr int kLongestMs = 250;  // for each file of the list
    // Copies the path because the detached work may outlast this call.
    return AskDetached<LDateTime>(kLongestMs, [path] { return GetTimeOfChange(path); });
}
