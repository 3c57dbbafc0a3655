#include "net/cloud/storage.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace {

int NextSerial() {
    static std::atomic<int> last = 0;
    return ++last;
}

}  // namespace

RemoteEntry::RemoteEntry(std::string name, std::string path, bool isFolder, uint64_t size, std::string id)
    : name(std::move(name)),
      path(std::move(path)),
      isFolder(isFolder),
      size(size),
      id(std::move(id)),
      serial(NextSerial()) {}

uint64_t RemoteEntry::LargestDownload() const {
    constexpr uint64_t kGrowth = 200'000'000;
    return size + size / 2 + kGrowth;
}

LResult ConnectCloud(LTaskContext& task, LCloudStorage& cloud) {
    task.SetStatusLine("Подключение к");
    LCloudAccess access = LCloudAccess::Refused;
    const LResult result = cloud.CheckAuthorization(task, access, LCloudScope::OwnFiles);
    task.SetStatusLine("");
    const bool needsSignIn = result == LResult::Failed && access == LCloudAccess::SignInNeeded;
    return needsSignIn ? cloud.Authorize(task, LCloudScope::OwnFiles) : result;
}

void SortMembers(std::vector<FolderMember>& members) { std::ranges::stable_sort(members, {}, &FolderMember::access); }
