// What lies in VOB files: finds their units once they are written, and fills the navigation packs, which the writer has
// left empty.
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
    // Private streams begin with a byte that says more: sound from 0x80 on, subtitles from 0x20 on.
    enum Stream : uint8_t { Private = 0xBD, Navigation = 0xBF, FirstSound = 0xC0, FirstVideo = 0xE0, LastVideo = 0xEF };

    uint8_t stream = 0;
    std::span<const uint8_t> payload;
    int64_t time = -1;  // 1/90000 s: when the first picture or sound that begins in it is played; -1: it doesn't tell

    bool IsVideo() const { return stream >= FirstVideo && stream <= LastVideo; }
    bool IsSound() const {
        return (stream >= FirstSound && stream < FirstVideo) ||
               (stream == Private && !payload.empty() && payload[0] >= 0x80);
    }
};

// The next packet from `offset` on, which then stands behind it. None: that was the last one, or the pack is damaged.
std::optional<LVobPacket> ParseVobPack(std::span<const uint8_t> pack, size_t& offset);

// A navigation pack between its file and whoever changes it. Its first packet, the PCI, says how the unit is shown,
// with the buttons of menus; the second one, the DSI, where its data and its neighbours are. `at` counts from behind
// the byte that tells them apart.
class LNavPack {
public:
    bool Read(LFile& file, uint64_t offset);  // false, too, when there is another pack
    [[nodiscard]] bool Write(LFile& file) const;

    uint32_t GetClock() const;  // 1/90000 s: when a player reads the pack
    void SetPci(size_t at, uint32_t value, int bytes = 4) { Set(pci_ + at, value, bytes); }
    void SetDsi(size_t at, uint32_t value, int bytes = 4) { Set(dsi_ + at, value, bytes); }

private:
    void Set(size_t at, uint32_t value, int bytes);

    std::array<uint8_t, kVobPack> bytes_ = {};
    uint64_t offset_ = 0;
    size_t pci_ = 0, dsi_ = 0;
};

// Fills the table. Files that have been updated before tell their chapters, too.
LResult ScanVobFiles(LTaskContext& task, const LVobFiles& files, double frameRate, LVobuTable& units,
                     LChapterList& chapters);

// Each chapter becomes a cell, from the first unit on that doesn't begin before it; the table gets the cells, too.
LResult UpdateVobNavPacks(LTaskContext& task, const LVobFiles& files, LVobuTable& units, const LChapterList& chapters,
                          double frameRate);
