/*
 * Questions a drive about itself and its disc through MMC commands, and turns the raw replies into
 * abilities, a media kind, sector counts and a blank state; it also erases discs. Opening waits
 * for the disc, determines its kind and stores this in the drive by SetMedia. The functions for
 * free space, blankness and erasing read it back with GetMedia, so it must be stored before they
 * are called. Drives differ in what they answer, so several questions have fallbacks, tried in a
 * fixed order.
 */
#include "disc/burner/drive_media.h"

#include <algorithm>

#include "disc/image/compilation.h"

namespace {

using enum LMediaKind;

enum Feature {
    kRemovableMedium = 0x03,
    kDvdRead = 0x1F,
    kIncrementalStreaming = 0x21,
    kCdRwCav = 0x27,
    kDvdPlusRwWrite = 0x2A,
    kDvdPlusRWrite = 0x2B,
    kCdTrackAtOnce = 0x2D,
    kCdMastering = 0x2E,
    kDvdRWrite = 0x2F,
    kDvdPlusRwDualLayer = 0x3A,
    kDvdPlusRDualLayer = 0x3B,
    kBdRead = 0x40,
    kBdWrite = 0x41,
    kHdDvdWrite = 0x51,
};

constexpr struct {
    uint16_t profile;
    LMediaKind kind;
} kProfiles[] = {{0x08, CdRom},
                 {0x09, CdR},
                 {0x0A, CdRw},
                 {0x10, DvdRom},
                 {0x11, DvdR},
                 {0x12, DvdRam},
                 {0x13, DvdRw},
                 {0x14, DvdRw},
                 {0x15, DvdRDualLayer},
                 {0x16, DvdRDualLayer},
                 {0x1A, DvdPlusRw},
                 {0x1B, DvdPlusR},
                 {0x2A, DvdPlusRwDualLayer},
                 {0x2B, DvdPlusRDualLayer},
                 {0x40, BdRom},
                 {0x41, BdR},
                 {0x42, BdR},
                 {0x43, BdRe},
                 {0x50, HdDvdRom},
                 {0x51, HdDvdR},
                 {0x52, HdDvdRam}};

constexpr uint32_t kFramesPerMinute = 4500, kFramesPerSecond = 75;
constexpr uint32_t kFormatPollMs = 100, kComingPollMs = 50;
constexpr int kOpenMs = 60'000, kEraseMs = 600'000;
constexpr uint32_t kBluRayUnit = 32;

// Takes minutes, seconds and frames from three successive bytes, as plain binary numbers. With 75
// frames a second and one sector a frame, 79:59:74 gives 355500 + 4425 + 74 = 359999.
uint32_t TimeToSectors(std::span<const uint8_t> bytes, size_t at) {
    return ReadBig(bytes, at, 1) * kFramesPerMinute + ReadBig(bytes, at + 1, 1) * kFramesPerSecond +
           ReadBig(bytes, at + 2, 1);
}

// Returns nothing if the drive doesn't report capacities.
std::optional<uint32_t> ReadFormatCapacities(LTaskContext& task, LDiscDrive& drive) {
    constexpr uint32_t kLeadOut = 608;
    std::array<uint8_t, 260> reply{};
    if (!drive.Execute(task, LMmcCommand(LMmc::ReadFormatCapacities).Set(7, reply.size(), 2), reply)) return {};
    // Byte 3 holds the length of the list, with 8 bytes for each descriptor: 24 means three. The
    // second limit keeps the loop below within the reply, which has room for 32.
    const size_t count = std::min<size_t>(reply[3] / 8, (reply.size() - 4) / 8);
    const LMediaKind kind = drive.GetMedia();
    if (!count || (kind == DvdPlusR && count == 1)) return {};
    const int type = reply[8] & 3;  // 1 is an unformatted disc, 3 means that there is no disc
    uint32_t sectors = type == 1 ? ReadBig(reply, 4) : 0;
    for (size_t i = 1; i < count; ++i) {
        if ((reply[8 + 8 * i] & 3) == 0) sectors = std::max(sectors, ReadBig(reply, 4 + 8 * i));
    }
    if (type == 3 && !sectors) {
        if (kind == DvdR || kind == DvdRw || kind == DvdRDualLayer || kind == HdDvdR) {
            constexpr int kPhysicalFormat = 0x10;
            std::vector<uint8_t> structure;
            if (!drive.ReadDiscStructure(task, kPhysicalFormat, structure).IsDone()) return {};
            // These are the last and the first sector of the data area, so their difference is one
            // less than the number of sectors. That is why 607 is subtracted and not 608: a
            // difference of 10000 gives 9393.
            const uint32_t size = ReadBig(structure, 12) - ReadBig(structure, 8);
            sectors = size > kLeadOut + 1 ? size - (kLeadOut - 1) : 0;
        } else {
            // The minimum prevents wrapping below zero: 1000 gives 392, and 500 gives 0.
            sectors = ReadBig(reply, 4) - std::min(ReadBig(reply, 4), kLeadOut);
        }
    }
    // A size of 0 counts as no answer, so that callers go on to their next source.
    return sectors ? std::optional(sectors) : std::nullopt;
}

uint32_t ReadLittle(const std::vector<uint8_t>& sector, size_t at) {
    return sector[at] | sector[at + 1] << 8 | sector[at + 2] << 16 | static_cast<uint32_t>(sector[at + 3]) << 24;
}

// Returns the end of the disc's file systems, as stored in their descriptors.
uint32_t FindEndOfVolumes(LTaskContext& task, LDiscDrive& drive) {
    constexpr uint32_t kDescriptor = 16, kAnchor = 256, kSequence = 16;
    std::vector<uint8_t> sector(kDiscSector);
    const auto read = [&](uint32_t at) { return drive.ReadBlocks(task, at, sector.data(), 1).IsDone(); };
    uint32_t end = 0;
    if (read(kDescriptor) && sector[0] == 1 && std::equal(sector.begin() + 1, sector.begin() + 6, "CD001"))
        end = ReadBig(sector, 84);
    // Sector 256 holds the UDF anchor (tag 2), which points to the volume descriptors. Without it,
    // the ISO 9660 size is the answer, or 0 if that wasn't found either.
    if (!read(kAnchor) || sector[0] != 2) return end;
    const uint32_t first = ReadLittle(sector, 20);
    for (uint32_t i = 0; i < kSequence && read(first + i); ++i) {
        // Tag 5 is a partition, given by its start and length: 257 and 1000 end at 1257. On a disc
        // with both file systems, the larger end counts.
        if (sector[0] == 5) end = std::max(end, ReadLittle(sector, 188) + ReadLittle(sector, 192));
    }
    return end;
}

LBurnStatus StartFormatting(LTaskContext& task, LDiscDrive& drive, uint32_t sectors, bool wasInterrupted) {
    const LMediaKind kind = drive.GetMedia();
    if (kind == BdRe) return drive.FormatUnit(task, sectors, 0xC0, 0x1000);
    if (kind != DvdPlusRw) return drive.FormatUnit(task, sectors, 0, 0);
    constexpr uint32_t kGoesOn = 1;
    // If the drive refuses to continue the interrupted formatting, a new one is started below.
    if (wasInterrupted && drive.FormatUnit(task, sectors, 0x98, kGoesOn).IsDone()) return {};
    return drive.FormatUnit(task, sectors, 0x98, 0);
}

// Overwrites the start of the disc, so that nothing of its file system remains.
LBurnStatus WriteZeros(LTaskContext& task, LDiscDrive& drive) {
    constexpr uint32_t kWrites = 32;
    const std::vector<uint8_t> zeros(size_t{drive.SectorsPerWrite()} * kDiscSector);
    // GetRecordedBlocks and IsMediaBlank look for content near the start of the disc. With 16
    // sectors per write, this clears sectors 0 to 511, which include the descriptors in 16 and
    // 256.
    for (uint32_t i = 0; i < kWrites; ++i) {
        const uint32_t sector = i * drive.SectorsPerWrite();
        LBurnStatus status = drive.WriteBlocks(task, sector, zeros.data(), drive.SectorsPerWrite());
        if (!status.IsDone()) return status;
    }
    (void)drive.SynchronizeCache(task);
    return {};
}

LBurnStatus Format(LTaskContext& task, LDiscDrive& drive, uint32_t sectors) {
    constexpr int kComplete = 3;
    LDiscInfo info;
    if (LBurnStatus status = drive.ReadDiscInformation(task, info); !status.IsDone()) return status;
    if (info.backgroundFormat == kComplete) return WriteZeros(task, drive);

    const bool isDvdPlus = drive.GetMedia() == DvdPlusRw;
    // For DVD+RW the capacity reported by the drive replaces the caller's size; for other discs it
    // is used only if the caller gave 0.
    if (isDvdPlus || !sectors) sectors = ReadFormatCapacities(task, drive).value_or(sectors);
    LBurnStatus status = StartFormatting(task, drive, sectors, info.backgroundFormat != 0);
    if (!status.IsDone()) return status;
    while (!task.ShouldStop()) {
        const bool isRead = drive.ReadDiscInformation(task, info).IsDone();
        // A DVD+RW can be written as soon as its background formatting has begun; for others it is
        // enough that the drive answers again.
        if (isRead && (!isDvdPlus || info.backgroundFormat != 0)) break;
        if (task.Sleep(kFormatPollMs)) return {LBurnCode::Cancelled};
    }
    return WriteZeros(task, drive);
}

}  // namespace

LBurnStatus GetDriveCaps(LTaskContext& task, LDiscDrive& drive, LDiscDriveCaps& caps) {
    caps = {};
    const std::vector<uint8_t> page = drive.ModeSense(task, 0x2A, 22);
    const uint32_t writes = ReadBig(page, 3, 1);
    const auto has = [&](int feature) { return drive.HasFeature(task, feature); };
    const auto canWrite = [&](int feature) { return ReadBig(drive.GetFeature(task, feature), 4, 1); };
    caps.cdSessionAtOnce = has(kCdMastering);
    caps.cd = caps.cdSessionAtOnce || has(kCdTrackAtOnce) || has(kCdRwCav);
    if (!caps.cd && writes & 3) caps.cd = caps.cdSessionAtOnce = true;
    caps.dvdRam = writes & 0x20;
    if (const std::vector<uint8_t> dvdR = drive.GetFeature(task, kDvdRWrite); !dvdR.empty()) {
        caps.dvdR = true;
        caps.dvdRw = ReadBig(dvdR, 4, 1) & 2;
        caps.dvdRDualLayer = ReadBig(dvdR, 4, 1) & 8;
    }
    caps.dvdPlusR = canWrite(kDvdPlusRWrite) & 1 || writes & 0x10;
    caps.dvdPlusRDualLayer = canWrite(kDvdPlusRDualLayer) & 1;
    caps.dvdPlusRw = canWrite(kDvdPlusRwWrite) & 1;
    caps.dvdPlusRwDualLayer = canWrite(kDvdPlusRwDualLayer) & 1;
    // If this fails, the CD and DVD abilities found above stay in `caps`, and ScanDrives keeps
    // them; the HD DVD, Blu-ray and speed fields stay unset.
    if (!has(kRemovableMedium)) return drive.Fail(LBurnCode::DeviceNotReady);
    caps.hdDvd = has(kHdDvdWrite);
    caps.bluray = has(kBdWrite);
    caps.incrementalStreaming = has(kIncrementalStreaming);
    if (std::optional<LWriteSpeeds> speeds = drive.GetWriteSpeeds(task)) {
        caps.writeSpeed = speeds->highestWrite;
        caps.readSpeed = speeds->highestRead;
        caps.writeSpeeds = std::move(speeds->write);
    }
    caps.unitSpeed = has(kBdRead) ? 4495 : has(kDvdRead) ? 1385 : 177;
    return {};
}

LBurnStatus GetMediaKind(LTaskContext& task, LDiscDrive& drive, LMediaKind& kind) {
    constexpr size_t kProfileList = 12;  // the position after the general header and the header of the list
    kind = None;
    std::vector<uint8_t> reply(1024);
    // A drive that rejects this command is taken for one that knows only CDs, so the erasable flag
    // decides between CD-RW and CD-R.
    if (!drive.Execute(task, LMmcCommand(LMmc::GetConfiguration).Set(7, static_cast<uint32_t>(reply.size()), 2),
                       reply)) {
        LDiscInfo info;
        LBurnStatus status = drive.ReadDiscInformation(task, info);
        if (status.IsDone()) kind = info.isErasable ? CdRw : CdR;
        return status;
    }
    if (ReadBig(reply, 0) < kProfileList)
        return drive.Fail(LBurnCode::ScsiFailed, "Не удалось проверить место на диске.");
    uint32_t profile = 0;
    const size_t end = std::min<size_t>(kProfileList + reply[11], reply.size());
    for (size_t at = kProfileList; at + 4 <= end; at += 4) {
        // Each entry has a two-byte profile, then a byte whose lowest bit marks it as current. If
        // several are current, the highest counts: of 0x10 and 0x11, the disc is taken for a
        // DVD-R.
        if (reply[at + 2] & 1) profile = std::max(profile, ReadBig(reply, at, 2));
    }
    if (!profile) profile = ReadBig(reply, 6, 2);
    const auto* const found = std::ranges::find(kProfiles, profile, [](const auto& each) { return each.profile; });
    // An unlisted profile still returns success, with `kind` left at None.
    if (found != std::end(kProfiles)) kind = found->kind;
    return {};
}

LBurnStatus OpenMedia(LTaskContext& task, LDiscDrive& drive, LDiscType& type) {
    (void)drive.ReadTimeouts(task);  // after an error, the default timeouts are used
    drive.IsReady(task);             // clears the drive's message about a changed disc
    if (LBurnStatus status = drive.WaitForMechanism(task); status.Is(LBurnCode::Cancelled)) return status;
    // Counts only the pauses, at most 60000 / 50 = 1200 of them. If the time runs out, the
    // questions after the loop decide.
    for (int left = kOpenMs; !drive.IsReady(task) && left > 0; left -= kComingPollMs) {
        if (!drive.IsHeld()) return drive.Fail(LBurnCode::DriveBusy);
        // Not ready yet (2, 4) and disc just changed (6, 0x28) will pass; any other answer is
        // taken as an empty drive.
        if (!drive.HasSense(2, 4) && !drive.HasSense(6, 0x28)) return drive.Fail(LBurnCode::NoDisc);
        if (task.Sleep(kComingPollMs)) return {LBurnCode::Cancelled};
    }
    if (drive.ModeSense(task, 5, 56).empty()) return drive.Fail(LBurnCode::NoMmcSupport);
    LMediaKind kind = None;
    if (!GetMediaKind(task, drive, kind).IsDone()) return drive.Fail(LBurnCode::NoDisc);
    drive.SetMedia(kind);
    type = NarrowDiscType(type, kind);
    return {};
}

LBurnStatus GetFreeBlocks(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info, uint32_t& sectors) {
    const LMediaKind kind = drive.GetMedia();
    if (kind == BdRe && (sectors = GetRecordedBlocks(task, drive, true))) return {};
    if (kind != CdR && kind != CdRw && kind != CdRom && kind != DvdPlusR) {
        if (const std::optional<uint32_t> capacity = ReadFormatCapacities(task, drive)) {
            sectors = *capacity;
            return {};
        }
    }
    constexpr uint32_t kUnknown = 0xFF'FFFF;
    const uint32_t leadOut = info.leadOutStart & kUnknown;
    if (leadOut != 0 && leadOut != kUnknown) {
        const std::array<uint8_t, 3> time{static_cast<uint8_t>(leadOut >> 16), static_cast<uint8_t>(leadOut >> 8),
                                          static_cast<uint8_t>(leadOut)};
        // DVD+R gives sector numbers, the others a time packed into three bytes: 0x4F3B4A is
        // 79:59:74, thus 359999 sectors.
        sectors = kind == DvdPlusR ? info.leadOutStart - info.leadInStart : TimeToSectors(time, 0);
        return {};
    }
    std::vector<uint8_t> atip(32);
    if (drive.Execute(task, LMmcCommand(LMmc::ReadToc).Set(1, 2).Set(2, 4).Set(7, 32, 2), atip)) {
        sectors = TimeToSectors(atip, 12);
        return {};
    }
    if (const std::optional<uint32_t> capacity = ReadFormatCapacities(task, drive)) {
        sectors = *capacity;
        return {};
    }
    LDiscTrackInfo track;
    if (!drive.ReadTrackInformation(task, 255, track).IsDone() || track.freeBlocks == 0)
        return drive.Fail(LBurnCode::DiscAlreadyWritten);
    sectors = track.freeBlocks;
    // `sectors` is already set when this fails, so callers mustn't use it then.
    return sectors == UINT32_MAX ? drive.Fail(LBurnCode::DiscUnreadable) : LBurnStatus{};
}

uint32_t GetRecordedBlocks(LTaskContext& task, LDiscDrive& drive, bool byCapacityOnly) {
    if (!byCapacityOnly) {
        const uint32_t end = FindEndOfVolumes(task, drive);
        // Rounds up to whole units of 32 sectors, so 1257 becomes 1280.
        if (end) return (end + kBluRayUnit - 1) / kBluRayUnit * kBluRayUnit;
        // On a formatted rewritable disc, the capacity would tell the size of the disc and not how
        // much is used, so without a file system these kinds report 0.
        const LMediaKind kind = drive.GetMedia();
        if (kind == DvdRw || kind == DvdPlusRw || kind == DvdPlusRwDualLayer || kind == DvdRam || kind == DvdRom)
            return 0;
    }
    std::array<uint8_t, 8> reply{};
    return drive.Execute(task, LMmcCommand(LMmc::ReadCapacity), reply) ? ReadBig(reply, 0) : 0;
}

bool IsMediaBlank(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info) {
    // Once formatted, a DVD+RW may no longer report itself as empty, so the absence of a file
    // system decides.
    if (drive.GetMedia() == DvdPlusRw && info.backgroundFormat != 0) return GetRecordedBlocks(task, drive, false) == 0;
    if (drive.GetMedia() != BdRe) return info.state == LDiscInfo::Empty;
    if (info.state == LDiscInfo::Empty && info.lastSession == 0 && info.backgroundFormat == 0) return true;
    constexpr uint32_t kChunks = 32, kChunk = 16;
    std::vector<uint8_t> chunk(size_t{kChunk} * kDiscSector);
    for (uint32_t i = 0; i < kChunks; ++i) {
        // Only the first 32 * 16 = 512 sectors are examined. A chunk that can't be read ends the
        // search, and the disc counts as blank.
        if (!drive.ReadBlocks(task, i * kChunk, chunk.data(), kChunk).IsDone()) return true;
        if (std::ranges::any_of(chunk, [](uint8_t byte) { return byte != 0; })) return false;
    }
    return true;
}

LBurnStatus EraseMedia(LTaskContext& task, LDiscDrive& drive, LBlanking blanking, uint32_t sectors) {
    task.SetStatusLine(blanking == LBlanking::OpenLastSession ? "Открытие диска" : "Стирание диска");
    task.SetStatusLine("Пожалуйста, подождите...", 1);
    const LMediaKind kind = drive.GetMedia();
    // Sense 3, 0x57 means that the disc's table of contents can't be read. The disc is then
    // reloaded and everything tried once more, but not a third time.
    for (bool isSecond = false;; isSecond = true) {
        if (kind == DvdPlusRw || kind == HdDvdRam || kind == BdRe) {
            LBurnStatus status = Format(task, drive, sectors);
            if (!status.IsDone() && !drive.HasSense(3, 0x57, 0)) return status;
        } else if (kind == CdRw || kind == DvdRw) {
            // 0x10 makes the drive answer at once and blank in the background: OpenLastSession
            // sends 0x15. WaitUntilReadyBusy then waits for the end, with a limit of ten minutes.
            const bool hasBegun =
                drive.Execute(task, LMmcCommand(LMmc::Blank).Set(1, static_cast<uint32_t>(blanking) + 0x10));
            if (!hasBegun && !drive.HasSense(2, 4) && !drive.HasSense(3, 0x57, 0))
                return drive.Fail(LBurnCode::EraseFailed);
        }
        if (!drive.HasSense(3, 0x57, 0)) return drive.WaitUntilReadyBusy(task, kEraseMs);
        if (isSecond) return drive.Fail(LBurnCode::CannotReadKeyArea);
        if (LBurnStatus status = drive.ReloadMedia(task); !status.IsDone()) return status;
    }
}
