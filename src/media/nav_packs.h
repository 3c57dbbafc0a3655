// Fills the navigation packs of VOB files. While a video is written, these packs remain empty. Afterwards the files are
// scanned for their units, and the packs are filled.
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
    // The payload of private streams begins with a byte for the type: from 0x80 on for sound, from 0x20 on for
    // subtitles.
    enum Stream : uint8_t { Private = 0xBD, Navigation = 0xBF, FirstSound = 0xC0, FirstVideo = 0xE0, LastVideo = 0xEF };

    uint8_t stream = 0;
    std::span<const uint8_t> payload;
    // In 1/90000 s: when the first frame or sound that begins in this packet is played. -1 if the packet has no time.
    int64_t time = -1;

    bool IsVideo() const { return stream >= FirstVideo && stream <= LastVideo; }
    bool IsSound() const {
        return (stream >= FirstSound && stream < FirstVideo) ||
               (stream == Private && !payload.empty() && payload[0] >= 0x80);
    }
};

// Returns the packet at `offset`, and moves `offset` to the next one. Returns nothing at the end of the pack, or if the
// pack is damaged.
std::optional<LVobPacket> ParseVobPack(std::span<const uint8_t> pack, size_t& offset);

// A navigation pack in memory. It has two packets: the PCI contains the times and buttons of the unit, and the DSI
// contains the positions of its data and of other units. `at` counts from the byte after the packet's type.
class LNavPack {
public:
    bool Read(LFile& file, uint64_t offset);  // also false if the pack isn't a navigation pack
    [[nodiscard]] bool Write(LFile& file) const;

    uint32_t GetClock() const;  // the time at which a player reads the pack, in 1/90000 s
    void SetPci(size_t at, uint32_t value, int bytes = 4) { Set(pci_ + at, value, bytes); }
    void SetDsi(size_t at, uint32_t value, int bytes = 4) { Set(dsi_ + at, value, bytes); }

private:
    void Set(size_t at, uint32_t value, int bytes);

    std::array<uint8_t, kVobPack> bytes_ = {};
    uint64_t offset_ = 0;
    size_t pci_ = 0, dsi_ = 0;
};

// Fills `units`. If the navigation packs already contain chapters, also adds these to `chapters`.
LResult ScanVobFiles(LTaskContext& task, const LVobFiles& files, double frameRate, LVobuTable& units,
                     LChapterList& chapters);

// Each chapter becomes a cell, which begins with the first unit at or after the chapter's time. The cells are also
// stored in `units`.
LResult UpdateVobNavPacks(LTaskContext& task, const LVobFiles& files, LVobuTable& units, const LChapterList& chapters,
                          double frameRate);
