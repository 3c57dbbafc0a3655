// The kinds of discs that drives support, and the abilities of drives.
#pragma once

#include <cstdint>
#include <vector>

#include "disc/image/disc_types.h"

enum class LMediaKind : int {
    CdR,
    CdRw,
    CdRom,
    DvdR,
    DvdRw,
    DvdRDualLayer,
    DvdPlusR,
    DvdPlusRDualLayer,
    DvdPlusRw,
    DvdPlusRwDualLayer,
    DvdRam,
    DvdRom,
    HdDvdRom,
    HdDvdR,
    HdDvdRam,
    BdRom,
    BdR,
    BdRe,
    ImageFile,
    None,
};

const char* MediaKindName(LMediaKind kind);
bool MediaFitsDiscType(LMediaKind kind, LDiscType type);
bool IsRewritableMedia(LMediaKind kind);
// Replaces general types such as AnyData by the exact type for this disc.
LDiscType NarrowDiscType(LDiscType type, LMediaKind kind);

struct LDiscDriveCaps {
    bool cd = false, cdSessionAtOnce = false;
    bool dvdR = false, dvdRDualLayer = false, dvdRw = false;
    bool dvdPlusR = false, dvdPlusRDualLayer = false, dvdPlusRw = false, dvdPlusRwDualLayer = false, dvdRam = false;
    bool bluray = false, hdDvd = false;
    bool incrementalStreaming = false;
    uint32_t writeSpeed = 0, readSpeed = 0;  // the highest speeds in kB/s
    uint32_t unitSpeed = 0;                  // the speed "1x" for the fastest kind of disc that the drive supports
    std::vector<uint32_t> writeSpeeds = {};

    bool CanWrite(LDiscFamily family) const;
};
