// The units of VOB files. They are found after the files have been written; then their navigation packs, which the
// writer leaves empty, are filled.
//
//   LVobuTable units;
//   LResult result = ScanVobFiles(task, files, frameRate, units, chapters);
//   if (result == LResult::Done) result = UpdateVobNavPacks(task, files, units, chapters, frameRate);
#pragma once

#include <array>
#include <optional>
#include <span>

#include "corelib/base/result.h"
#include "corelib/files/file.h"
#include "media/chapters.h"
#include "media/vobu_table.h"

// One packet of a pack.
struct LVobPacket {
    // Private streams begin with a byte for their kind: sound from 0x80 on, subtitles from 0x20 on.
    enum Stream : uint8_t { Private = 0xBD, Navigation = 0xBF, FirstSound = 0xC0, FirstVideo = 0xE0, LastVideo = 0xEF };

    uint8_t stream = 0;
    std::span<const uint8_t> payload;
    // 1/90000 s: the playing time of the first frame or sound that begins in it; -1: none is given.
    int64_t time = -1;

    bool IsVideo() const { return stream >= FirstVideo && stream <= LastVideo; }
    bool IsSound() const {
        return (stream >= FirstSound && stream < FirstVideo) ||
               (stream == Private && !payload.empty() && payload[0] >= 0x80);
    }
};

// Returns the packet at `offset`, and moves `offset` behind it. Nothing at the end of the pack, or if it is damaged.
std::optional<LVobPacket> ParseVobPack(std::span<const uint8_t> pack, size_t& offset);

// A navigation pack in memory. Its first packet, the PCI, holds the times and buttons of the unit; the second one, the
// DSI, the places of its data and of other units. `at` counts from behind the byte that tells them apart.
class LNavPack {
public:
    bool Read(LFile& file, uint64_t offset);  // also false if it is another kind of pack
    [[nodiscard]] bool Write(LFile& file) const;

    uint32_t GetClock() const;  // 1/90000 s: the time at which a player reads the pack
    void SetPci(size_t at, uint32_t value, int bytes = 4) { Set(pci_ + at, value, bytes); }
    void SetDsi(size_t at, uint32_t value, int bytes = 4) { Set(dsi_ + at, value, bytes); }

private:
    void Set(size_t at, uint32_t value, int bytes);

    std::array<uint8_t, kVobPack> bytes_ = {};
    uint64_t offset_ = 0;
    size_t pci_ = 0, dsi_ = 0;
};

// Fills the table. If the navigation packs were filled before, also the chapters.
LResult ScanVobFiles(LTaskContext& task, const LVobFiles& files, double frameRate, LVobuTable& units,
                     LChapterList& chapters);

// Each chapter becomes a cell that begins with the first unit at or after its time. The table gets the cells, too.
LResult UpdateVobNavPacks(LTaskContext& task, const LVobFiles& files, LVobuTable& units, const LChapterList& chapters,
                          double frameRate);
