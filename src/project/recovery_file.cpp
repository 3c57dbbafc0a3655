#include "project/recovery_file.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <iterator>
#include <map>
#include <utility>

#include <limits.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"

namespace {

constexpr char kFirstName[] = "000.apj";
constexpr uint32_t kPause = 1000;  // in milliseconds, between two states, since large projects take many megabytes

std::map<int64_t, std::string> ListStates(const std::string& folder) {
    std::map<int64_t, std::string> states;
    for (LDirectoryIterator entry(folder, "*.apj"); entry.Next();) {
        const auto number = ParseNumber(FileTitle(entry.Name()));
        if (number) states.emplace(static_cast<int64_t>(*number), entry.Path());
    }
    return states;
}

// Deletes the older state, but only if the new one then fits on the full disk.
bool MakeRoom(const std::string& older, size_t bytes) {
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(older, error);
    const uintmax_t free = error ? 0 : std::filesystem::space(older, error).available;
    return !error && size + free > bytes && unlink(older.c_str()) == 0;
}

}  // namespace

std::string MVRecoveryFile::Find(const std::string& folder) {
    const std::map<int64_t, std::string> states = ListStates(folder);
    auto last = states.begin();
    if (last == states.end()) return "";
    for (auto next = std::next(last); next != states.end() && next->first == last->first + 1; ++next) last = next;
    return last->second;
}

// The path follows the project, after a zero byte. Readers of projects ignore it.
std::string MVRecoveryFile::GetProjectPath(const std::string& path) {
    LFile file;
    std::string end(PATH_MAX, '\0');
    if (!file.Open(path, LFile::Read) || !file.Seek(file.Size() - std::min<uint64_t>(file.Size(), end.size())))
        return "";
    end.resize(file.ReadBytes(end.data(), end.size()));
    end.erase(0, end.rfind('\0') + 1);
    return end.starts_with('/') ? end : "";
}

MVRecoveryFile::~MVRecoveryFile() {
    Finish();
    DeleteFolderFiles(folder_);
}

void MVRecoveryFile::Write(MVSnapshot state, const std::string& projectPath) {
    {
        const std::lock_guard guard(lock_);
        next_ = {std::move(state), projectPath};
        if (std::exchange(isWriting_, true)) return;
    }
    Finish();  // its work is done, but the thread may not have ended yet
    const auto write = [this](LTaskContext& task) {
        for (State state; TakeNext(state); task.Sleep(kPause)) WriteNow(state);
    };
    if (!writer_.StartThread(write)) write(writer_);
}

bool MVRecoveryFile::TakeNext(State& state) {
    const std::lock_guard guard(lock_);
    state = std::exchange(next_, {});
    isWriting_ = !state.snapshot.IsEmpty();
    return isWriting_;
}

void MVRecoveryFile::Delete() {
    {
        const std::lock_guard guard(lock_);
        next_ = {};
    }
    Finish();
    DeleteFolderFiles(folder_);
    CreateFolderTree(folder_, 0700);
    path_.clear();
}

// A request to stop ends only the writer's pause.
void MVRecoveryFile::Finish() { writer_.StopAndWait(); }

void MVRecoveryFile::WriteNow(const State& state) {
    // An earlier run may have died while it deleted its files, and the folder with them.
    if (path_.empty()) CreateFolderTree(folder_, 0700);
    // Replaces the latest file of an earlier run, so that Find never returns an older one.
    std::string path = path_.empty() ? Find(folder_) : path_;
    if (path.empty()) path = JoinPath(folder_, kFirstName);

    const LSharedBytes whole = state.snapshot.GetBytes();
    int error = 0;
    const auto write = [&] {
        LSaveFile file;
        const bool isWritten = file.Open(path) && file.Write(whole.bytes) &&
                               (state.projectPath.empty() || file.Write('\0' + state.projectPath)) &&
                               file.Commit(false);
        if (!isWritten) error = errno;
        return isWritten;
    };
    if (!write() && !(IsOutOfSpace(error) && MakeRoom(path, whole.bytes.size()) && write())) {
        if (!std::exchange(isFailing_, true)) TellFailure(error);
        return;
    }
    isFailing_ = false;
    if (!std::exchange(path_, path).empty()) return;
    for (const auto& [number, older] : ListStates(folder_)) {  // in ascending order, for the same reason
        if (older != path) unlink(older.c_str());
    }
}

void MVRecoveryFile::TellFailure(int error) {
    const char* const reason = IsOutOfSpace(error) ? "на диске не осталось места"
                               : error == EACCES || error == EPERM || error == EROFS ? "в папку программы нельзя писать"
                               : error == ENOMEM ? "не хватает памяти"
                                                 : "диск не принимает данные";
    mainThread_.PostNotifyData([this, message = FormatString("Восстановление после сбоя отключено: %s", reason)] {
        if (onFailure) onFailure(message);
    });
}
