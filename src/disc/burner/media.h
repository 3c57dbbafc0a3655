// The discs that drives take, and what drives can do with them.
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
LDiscType NarrowDiscType(LDiscType type, LMediaKind kind);  // replaces types such as AnyData by one for this disc

struct LDiscDriveCaps {
    bool cd = false, cdSessionAtOnce = false;
    bool dvdR = false, dvdRDualLayer = false, dvdRw = false;
    bool dvdPlusR = false, dvdPlusRDualLayer = false, dvdPlusRw = false, dvdPlusRwDualLayer = false, dvdRam = false;
    bool bluray = false, hdDvd = false;
    bool incrementalStreaming = false;
    uint32_t writeSpeed = 0, readSpeed = 0;  // the highest, in kB/s
    uint32_t unitSpeed = 0;                  // "1x" of the fastest kind of disc
    std::vector<uint32_t> writeSpeeds = {};

    bool CanWrite(LDiscFamily family) const;
};
