// Optical drives, by MMC commands. [any]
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
    size_t moved = 0;  // bytes
};

class OpticalDrive {
public:
    virtual ~OpticalDrive() = default;
    virtual bool acquire() = 0;                      // for us alone; unmounts a disc that is in use
    virtual bool openShared() { return acquire(); }  // in place of that: only to ask, and nobody is disturbed
    virtual void release() = 0;
    virtual void eject() = 0;  // release it first
    virtual void closeTray() = 0;
    // One command, at most 64 KB, no retries.
    virtual DriveReply execute(std::span<const uint8_t> command, void* data, size_t size, bool toDrive,
                               unsigned timeoutMs) = 0;
};

struct DriveName {
    int number = 0;  // stays the drive's own while others are plugged in and out
    std::string vendor, product;
};
std::vector<DriveName> opticalDrives();
std::unique_ptr<OpticalDrive> openDrive(int number);  // null: gone

// For tests: takes the place of all real drives.
void setFakeDrives(std::vector<DriveName> names, std::function<std::unique_ptr<OpticalDrive>(int number)> open);

}  // namespace platform
