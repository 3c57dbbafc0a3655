#include "platform/optical.h"

#include <mutex>
#include <optional>
#include <utility>

#include "platform/system/optical_real.h"

namespace platform {

namespace {

struct FakeDrives {
    std::vector<DriveName> names;
    std::function<std::unique_ptr<OpticalDrive>(int)> open;
};

std::mutex lock;
FakeDrives fakes;

FakeDrives currentFakes() {
    std::lock_guard guard(lock);
    return fakes;
}

}  // namespace

std::vector<DriveName> opticalDrives() {
    const FakeDrives fake = currentFakes();
    return fake.open ? fake.names : realDrives();
}

std::unique_ptr<OpticalDrive> openDrive(int index) {
    const FakeDrives fake = currentFakes();
    if (!fake.open) return openRealDrive(index);
    return index >= 0 && static_cast<size_t>(index) < fake.names.size() ? fake.open(index) : nullptr;
}

void setFakeDrives(std::vector<DriveName> names, std::function<std::unique_ptr<OpticalDrive>(int)> open) {
    std::lock_guard guard(lock);
    fakes = {std::move(names), std::move(open)};
}

}  // namespace platform
