// The kinds of disc that can be written, each with its name and file systems.
#pragma once

enum class LDiscType : int {
    AudioCd = 0,
    DvdVideo = 1,
    BlurayVideo = 2,
    JolietCd = 3,
    IsoCd = 4,
    UdfCd = 5,
    HybridCd = 6,  // hybrid discs contain all three file systems
    JolietDvd = 7,
    IsoDvd = 8,
    UdfDvd = 9,
    HybridDvd = 11,
    JolietHdDvd = 12,
    UdfHdDvd = 13,
    HybridHdDvd = 15,
    JolietBluray = 16,
    UdfBluray = 17,
    HybridBluray = 19,
    AnyIso = 20,  // general types, which are replaced by one of the others when the disc in the drive is known
    AnyUdf = 21,
    AnyBootableUdf = 22,
    AnyHybrid = 23,
    AnyData = 24,
    Mp3Cd = 25,
    Mp3Dvd = 26,
};

enum class LDiscFamily { Cd, Dvd, HdDvd, Bluray };

struct LDiscTypeInfo {
    const char* name = "";
    LDiscFamily family = LDiscFamily::Cd;
    bool iso = false, joliet = false, udf = false;
    int udfRevision = 0x0102;
};

const LDiscTypeInfo& GetDiscTypeInfo(LDiscType type);  // for unknown types, the info has no name and no file system
