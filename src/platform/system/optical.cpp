/*
 * Sends requests for optical drives to the machine's real drives, or to fakes once setFakeDrives
 * has been given an `open` function. Both lookups work on a copy taken under the lock, so `open`
 * runs without holding it.
 */
#include "platform/optical.h"

#include <algorithm>
#include <mutex>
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

std::unique_ptr<OpticalDrive> openDrive(int number) {
    const FakeDrives fake = currentFakes();
    if (!fake.open) return openRealDrive(number);
    const auto found = std::ranges::find(fake.names, number, &DriveName::number);
    // A number missing from the fake names gives null without calling `open`.
    return found == fake.names.end() ? nullptr : fake.open(number);
}

void setFakeDrives(std::vector<DriveName> names, std::function<std::unique_ptr<OpticalDrive>(int)> open) {
    std::lock_guard guard(lock);
    fakes = {std::move(names), std::move(open)};
}

}  // namespace platform
