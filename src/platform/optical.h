// Optical drives, controlled with MMC commands. Callable from any thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace platform {

struct DriveReply {
    int service = 0, status = 0;
    uint8_t sense[18] = {};
    size_t moved = 0;  // in bytes
};

class OpticalDrive {
public:
    virtual ~OpticalDrive() = default;
    virtual bool acquire() = 0;  // opens the drive for this program alone, and unmounts its disc if necessary
    // Opens the drive only for queries, without disturbing other programs.
    virtual bool openShared() { return acquire(); }
    virtual void release() = 0;
    virtual void eject() = 0;  // call release() first
    virtual void closeTray() = 0;
    // Runs one command, with at most 64 KB of data. Doesn't repeat it after an error.
    virtual DriveReply execute(std::span<const uint8_t> command, void* data, size_t size, bool toDrive,
                               unsigned timeoutMs) = 0;
};

struct DriveName {
    int number = 0;  // stays the same while other drives are connected or removed
    std::string vendor, product;
};
std::vector<DriveName> opticalDrives();
std::unique_ptr<OpticalDrive> openDrive(int number);  // null if the drive is gone

// For tests: replaces all real drives.
void setFakeDrives(std::vector<DriveName> names, std::function<std::unique_ptr<OpticalDrive>(int number)> open);

}  // namespace platform
