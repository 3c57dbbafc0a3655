#include "project/recovery_file.h"

#include <cerrno>
#include <iterator>
#include <map>
#include <utility>

#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"

namespace {

constexpr char kFirstName[] = "000.apj";

std::map<int64_t, std::string> ListStates(const std::string& folder) {
    std::map<int64_t, std::string> states;
    for (LDirectoryIterator entry(folder, "*.apj"); entry.Next();) {
        const auto number = ParseNumber(FileTitle(entry.Name()));
        if (number) states.emplace(static_cast<int64_t>(*number), entry.Path());
    }
    return states;
}

}  // namespace

std::string MVRecoveryFile::Find(const std::string& folder) {
    const std::map<int64_t, std::string> states = ListStates(folder);
    auto last = states.begin();
    if (last == states.end()) return "";
    for (auto next = std::next(last); next != states.end() && next->first == last->first + 1; ++next) last = next;
    return last->second;
}

MVRecoveryFile::~MVRecoveryFile() {
    Finish();
    DeleteFolderFiles(folder_);
}

void MVRecoveryFile::Write(MVSnapshot state) {
    {
        const std::lock_guard guard(lock_);
        next_ = std::move(state);
        if (std::exchange(isWriting_, true)) return;
    }
    Finish();  // its work is done, but the thread may not have ended yet
    const auto write = [this](LTaskContext&) {
        for (MVSnapshot state; TakeNext(state);) WriteNow(state);
    };
    if (!writer_.StartThread(write)) write(writer_);
}

bool MVRecoveryFile::TakeNext(MVSnapshot& state) {
    const std::lock_guard guard(lock_);
    state = std::exchange(next_, {});
    isWriting_ = !state.IsEmpty();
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

// The writer ignores requests to stop, so this waits until it is done.
void MVRecoveryFile::Finish() { writer_.StopAndWait(); }

void MVRecoveryFile::WriteNow(const MVSnapshot& state) {
    // Replaces the latest file of an earlier run, so that Find never returns an older one.
    std::string path = path_.empty() ? Find(folder_) : path_;
    if (path.empty()) path = JoinPath(folder_, kFirstName);

    const LSharedBytes whole = state.GetBytes();
    const auto write = [&] { return WriteWholeFile(path, whole.bytes, -1, false); };
    if (!write() && !(IsOutOfSpace(errno) && unlink(path.c_str()) == 0 && write())) {
        const int error = errno;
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
