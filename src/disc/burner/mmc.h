// An optical drive, controlled by commands of the MMC standard. As an LBlockSink, it writes sectors to the disc and
// reads them.
//
//   LDiscDrive drive;
//   if (!drive.Open(options.drive)) ...  // there is no such drive
//   LBurnStatus status = drive.WaitUntilReady(task, {.missingIsError = true});
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "disc/burner/media.h"
#include "disc/image/block_sink.h"
#include "platform/optical.h"

enum class LMmc : uint8_t {
    TestUnitReady = 0x00,
    FormatUnit = 0x04,
    AllowRemoval = 0x1E,
    ReadFormatCapacities = 0x23,
    ReadCapacity = 0x25,
    Read = 0x28,
    Write = 0x2A,
    SynchronizeCache = 0x35,
    ReadToc = 0x43,
    GetConfiguration = 0x46,
    ReadDiscInformation = 0x51,
    ReadTrackInformation = 0x52,
    ReserveTrack = 0x53,
    ModeSelect = 0x55,
    ModeSense = 0x5A,
    CloseTrackSession = 0x5B,
    Blank = 0xA1,
    WriteStreaming = 0xAA,
    GetPerformance = 0xAC,
    ReadDiscStructure = 0xAD,
    SetStreaming = 0xB6,
    SetCdSpeed = 0xBB,
    MechanismStatus = 0xBD,
};

// The bytes of a command. Numbers are big-endian.
struct LMmcCommand {
    explicit LMmcCommand(LMmc code)
        : bytes{static_cast<uint8_t>(code)},
          size(bytes[0] < 0x20   ? 6
               : bytes[0] < 0x60 ? 10
                                 : 12) {}
    LMmcCommand& Set(size_t at, uint32_t value, int count = 1) {
        while (count-- > 0) bytes[at++] = static_cast<uint8_t>(value >> 8 * count);
        return *this;
    }

    std::array<uint8_t, 12> bytes;
    size_t size;
};

uint32_t ReadBig(std::span<const uint8_t> bytes, size_t at, int count = 4);  // missing bytes count as 0

struct LDiscInfo {
    enum State { Empty, Appendable, Complete, Other };

    bool isErasable = false;
    int state = Empty, lastSession = 0;  // `lastSession` is the state of the last session
    int lastTrack = 0;
    int backgroundFormat = 0;  // 0 if formatting has never begun, 3 if it is complete
    uint32_t leadInStart = 0, leadOutStart = 0;
};

struct LDiscTrackInfo {
    int mode = 0;
    uint32_t start = 0, nextWritable = 0, freeBlocks = 0, size = 0;
};

struct LWriteSpeeds {
    std::vector<uint32_t> write;  // in kB/s
    uint32_t highestRead = 0, highestWrite = 0;
};

class LDiscDrive final : public LBlockSink {
public:
    bool Open(int number);       // false if there is no drive with this number
    bool OpenToAsk(int number);  // like Open, but other programs can use the drive at the same time

    struct Wait {
        bool missingIsError = false;
        int budgetMs = 0;  // the longest time to wait; 0 for no limit
        bool pollsByDiscInfo = false;
        bool stopsOnCancel = false;
    };
    // If the task is stopped, still waits until the drive has finished its work, and then returns Cancelled.
    LBurnStatus WaitUntilReady(LTaskContext& task, Wait wait);
    LBurnStatus WaitUntilReadyBusy(LTaskContext& task, int budgetMs = 0, bool pollsByDiscInfo = false);
    LBurnStatus WaitForMechanism(LTaskContext& task);
    LBurnStatus ReloadMedia(LTaskContext& task);  // ejects the disc and loads it again
    void Eject();
    void CloseTray() override;

    bool Execute(LTaskContext& task, const LMmcCommand& command, std::span<uint8_t> data = {}, bool toDrive = false,
                 uint32_t timeoutMs = 0);                           // 0 for the usual timeout
    LBurnStatus Fail(LBurnCode code, const char* step = "") const;  // includes the error that the drive has reported
    bool HasSense(int key, int code, int qualifier = -1) const;

    bool IsHeld() const { return isHeld_; }  // false if another program uses the disc and doesn't release it

    bool IsReady(LTaskContext& task) { return Execute(task, LMmcCommand(LMmc::TestUnitReady)); }
    // Returns the feature's descriptor; empty if the drive doesn't have it.
    std::vector<uint8_t> GetFeature(LTaskContext& task, int feature);
    bool HasFeature(LTaskContext& task, int feature) { return !GetFeature(task, feature).empty(); }
    // Empty if the drive doesn't have this page.
    std::vector<uint8_t> ModeSense(LTaskContext& task, int page, size_t size);
    bool ModeSelect(LTaskContext& task, std::vector<uint8_t> page);
    LBurnStatus ReadTimeouts(LTaskContext& task);

    LBurnStatus ReadDiscInformation(LTaskContext& task, LDiscInfo& info);
    LBurnStatus ReadTrackInformation(LTaskContext& task, int track, LDiscTrackInfo& info);
    // Reads one of the structures that describe the disc. `format` is its number.
    LBurnStatus ReadDiscStructure(LTaskContext& task, int format, std::vector<uint8_t>& structure);
    std::optional<LWriteSpeeds> GetWriteSpeeds(LTaskContext& task);
    LBurnStatus SetWriteSpeed(LTaskContext& task, const LDiscDriveCaps& caps, double times, uint32_t lastSector);
    LBurnStatus SetWriteParameters(LTaskContext& task, std::vector<uint8_t> page);
    LBurnStatus EnableWriteCache(LTaskContext& task);
    LBurnStatus ReserveTrack(LTaskContext& task, uint32_t sectors, uint32_t multiple);
    LBurnStatus SynchronizeCache(LTaskContext& task);
    LBurnStatus CloseTrackSession(LTaskContext& task, int function, int track, bool busy = true);
    LBurnStatus FormatUnit(LTaskContext& task, uint32_t sectors, uint8_t type, uint32_t parameter);
    void AllowRemoval(LTaskContext& task);

    void SetMedia(LMediaKind media) { media_ = media; }
    LMediaKind GetMedia() const { return media_; }
    uint32_t SectorsPerWrite() const override { return IsBluray() ? 32 : 16; }
    LBurnStatus WriteBlocks(LTaskContext& task, uint32_t sector, const void* data, uint32_t sectors) override;
    LBurnStatus ReadBlocks(LTaskContext& task, uint32_t sector, void* data, uint32_t sectors) override;
    // Does nothing, since the commands that close a disc depend on its kind.
    LBurnStatus Finish(LTaskContext&) override { return {}; }

private:
    bool IsBluray() const { return media_ == LMediaKind::BdR || media_ == LMediaKind::BdRe; }
    std::vector<uint8_t> ReadSized(LTaskContext& task, LMmcCommand command, size_t most);

    std::unique_ptr<platform::OpticalDrive> drive_;
    bool isHeld_ = false;
    platform::DriveReply reply_;
    uint32_t usualMs_ = 5000, longMs_ = 360'000, perBlockMs_ = 0;
    bool isStreaming_ = false;
    LMediaKind media_ = LMediaKind::None;
};
