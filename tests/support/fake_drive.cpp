/*
 * Simulates an optical drive in memory by decoding command blocks and applying them to a FakeDisc.
 * FakeDrives registers a function that makes a FakeDrive for a drive number; execute() keeps the
 * command and buffer in members, then refuses or calls Obey(), whose helpers read the command with
 * Get(), build replies with Put() and copy them out with Answer(). Contents, state, log and
 * remaining refusals live in the FakeDisc, so they outlast the drive object and a test can examine
 * them.
 */
#include "tests/support/fake_drive.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr size_t kSector = 2048;
constexpr uint16_t kDvdPlusRw = 0x1A, kDvdPlusR = 0x1B;  // profiles

class FakeDrive : public platform::OpticalDrive {
public:
    explicit FakeDrive(FakeDisc& disc) : disc_(disc) {}

    bool acquire() override { return true; }
    void release() override {}
    void eject() override { Log("eject"); }
    void closeTray() override { Log("load"); }

    platform::DriveReply execute(std::span<const uint8_t> command, void* data, size_t size, bool, unsigned) override {
        command_ = command;
        data_ = static_cast<uint8_t*>(data);
        size_ = size;
        reply_ = {.service = 2, .moved = size};
        const auto refusal = disc_.refusals.find(static_cast<LMmc>(command[0]));
        // The count drops with each command of this kind: times = 2 refuses two and obeys the
        // third. A refused command never reaches Obey(), so it neither changes the disc nor
        // appears in the log.
        if (refusal != disc_.refusals.end() && refusal->second.times-- > 0) {
            Refuse(refusal->second.key, refusal->second.code, refusal->second.qualifier);
        } else {
            Obey();
        }
        return reply_;
    }

private:
    void Log(const std::string& what) {
        // Repeats in a row are logged once, so a burn of many blocks leaves a single "write ".
        if (!disc_.log.ends_with(what + " ")) disc_.log += what + " ";
    }
    // Reads big-endian: the bytes 00 00 01 02 give 258.
    uint32_t Get(size_t at, int bytes) const {
        uint32_t value = 0;
        while (bytes-- > 0) value = value << 8 | command_[at++];
        return value;
    }
    void Refuse(uint8_t key, uint8_t code, uint8_t qualifier) {
        reply_.status = 2;
        reply_.sense[2] = key;
        reply_.sense[12] = code;
        reply_.sense[13] = qualifier;
    }
    void Answer(std::vector<uint8_t> bytes) {
        // The caller's buffer may be shorter than the reply; the rest is cut off, and moved tells
        // how much was copied.
        reply_.moved = std::min(bytes.size(), size_);
        std::memcpy(data_, bytes.data(), reply_.moved);
    }
    // Writes big-endian and lengthens the vector as needed, but never shortens it: Put(bytes, 0,
    // 46, 2) gives 00 2E.
    static void Put(std::vector<uint8_t>& bytes, size_t at, uint32_t value, int count = 4) {
        if (bytes.size() < at + static_cast<size_t>(count)) bytes.resize(at + static_cast<size_t>(count));
        while (count-- > 0) bytes[at++] = static_cast<uint8_t>(value >> 8 * count);
    }

    void Obey() {
        const auto command = static_cast<LMmc>(command_[0]);
        const bool needsDisc =
            command != LMmc::GetConfiguration && command != LMmc::ModeSense && command != LMmc::MechanismStatus;
        if (!disc_.isThere && needsDisc) return Refuse(2, 0x3A, 0);
        std::vector<uint8_t> bytes;
        switch (command) {
            case LMmc::TestUnitReady:
            case LMmc::AllowRemoval:
            case LMmc::SynchronizeCache:
            case LMmc::ModeSelect:
            case LMmc::SetStreaming:
            case LMmc::SetCdSpeed: return;
            case LMmc::FormatUnit:
                Log("format");
                disc_.backgroundFormat = 2;
                return Clear();
            case LMmc::Blank: Log("blank"); return Clear();
            case LMmc::ReserveTrack: return Log("reserve");
            case LMmc::CloseTrackSession:
                Log("close" + std::to_string(command_[2]));
                // Any close except function 1 completes the disc; on DVD+RW, function 1 does so
                // too.
                if (command_[2] != 1 || disc_.profile == kDvdPlusRw) disc_.state = 2;
                return;
            case LMmc::GetConfiguration: return AnswerFeature();
            case LMmc::ModeSense: return AnswerModePage();
            case LMmc::ReadDiscInformation: return AnswerDiscInformation();
            case LMmc::ReadTrackInformation:
                // The length leaves out its own field: 48 bytes less 2.
                Put(bytes, 0, 46, 2);
                Put(bytes, 16, disc_.sectors);
                Put(bytes, 24, disc_.sectors);
                bytes.resize(48);
                return Answer(bytes);
            case LMmc::ReadFormatCapacities:
                Put(bytes, 0, 16);
                Put(bytes, 4, disc_.sectors);
                bytes.resize(20);
                bytes[8] = 1;
                Put(bytes, 12, 0);
                return Answer(bytes);
            case LMmc::ReadCapacity:
                Put(bytes, 0, disc_.sectors - 1);
                Put(bytes, 4, kSector);
                return Answer(bytes);
            case LMmc::GetPerformance:
                Put(bytes, 0, 20);
                Put(bytes, 16, 11'080);
                Put(bytes, 20, 11'080);
                return Answer(bytes);
            case LMmc::Read: return ReadSectors();
            case LMmc::Write:
            case LMmc::WriteStreaming: return WriteSectors();
            case LMmc::MechanismStatus: return Answer(std::vector<uint8_t>(8));
            default: return Refuse(5, 0x20, 0);
        }
    }

    void AnswerModePage() {
        constexpr uint8_t kHeader = 8, kPageBytes = 60, kTimeouts = 0x1D;  // a page that the drive doesn't have
        std::vector<uint8_t> bytes(kHeader + 2 + kPageBytes);
        Put(bytes, 0, static_cast<uint32_t>(bytes.size() - 2), 2);
        bytes[kHeader] = command_[2] == kTimeouts ? 0 : command_[2];
        bytes[kHeader + 1] = kPageBytes;
        Answer(bytes);
    }

    void AnswerDiscInformation() {
        std::vector<uint8_t> bytes(34);
        Put(bytes, 0, 32, 2);
        // A complete, erasable disc gives 2 | 0x0C | 0x10 = 0x1E; an empty one that can't be
        // erased gives 0.
        bytes[2] = static_cast<uint8_t>(disc_.state | (disc_.state == 2 ? 0x0C : 0) | disc_.isErasable << 4);
        bytes[3] = bytes[4] = bytes[5] = bytes[6] = 1;
        bytes[7] = static_cast<uint8_t>(disc_.backgroundFormat);
        Put(bytes, 20, disc_.profile == kDvdPlusR ? disc_.sectors : 0xFFFF'FFFF);
        Answer(bytes);
    }

    void ReadSectors() {
        const size_t at = Get(2, 4) * kSector;
        // Whatever lies past the written contents reads as zeros, including the rest of a block
        // that they cover only partly.
        std::memset(data_, 0, size_);
        if (at < disc_.bytes.size()) disc_.bytes.copy(reinterpret_cast<char*>(data_), size_, at);
    }

    void WriteSectors() {
        const size_t at = Get(2, 4) * kSector;
        Log("write");
        disc_.bytes.resize(std::max(disc_.bytes.size(), at + size_));
        disc_.bytes.replace(at, size_, reinterpret_cast<const char*>(data_), size_);
        // The subtraction is unsigned, so a scratch before this block wraps to a huge value and
        // misses. With at = 4096 and size_ = 2048, scratch 5000 gives 904 and hits. The flipped
        // bit is stored while the write still succeeds, so only reading back shows the damage.
        if (disc_.scratch - at < size_) disc_.bytes[disc_.scratch] ^= 1;
        if (disc_.state == 0) disc_.state = 1;
    }

    void Clear() {
        disc_.bytes.clear();
        disc_.state = 0;
    }

    void AnswerFeature() {
        std::vector<uint8_t> bytes(8);
        Put(bytes, 6, disc_.isThere ? disc_.profile : 0, 2);
        const uint32_t feature = Get(2, 2);
        if (command_[1] == 0) {  // the profiles
            Put(bytes, 8, 0, 2);
            bytes.push_back(3);
            bytes.push_back(4);
            Put(bytes, 12, disc_.profile, 2);
            bytes.push_back(disc_.isThere);
            bytes.push_back(0);
        } else if (feature != 0x27 && feature != 0x102) {
            Put(bytes, 8, feature, 2);
            bytes.push_back(1);
            bytes.push_back(4);
            Put(bytes, 12, 0x0F00'0000);
        }
        // For features 0x27 and 0x102 just the 8-byte header goes out, with length 4: the drive
        // lacks them.
        Put(bytes, 0, static_cast<uint32_t>(bytes.size() - 4));
        Answer(bytes);
    }

    FakeDisc& disc_;
    std::span<const uint8_t> command_;
    uint8_t* data_ = nullptr;
    size_t size_ = 0;
    platform::DriveReply reply_;
};

}  // namespace

FakeDrives::FakeDrives(std::vector<FakeDisc*> discs) {
    std::vector<platform::DriveName> names;
    // A null disc is left out, yet the others keep their index as their number: {null, disc} lists
    // only drive 1.
    for (size_t i = 0; i < discs.size(); ++i)
        if (discs[i]) names.push_back({static_cast<int>(i), "FAKE", "Burner"});
    // The function keeps plain pointers, so the discs must outlive their use through these drives.
    platform::setFakeDrives(std::move(names), [discs](int number) {
        return std::make_unique<FakeDrive>(*discs[static_cast<size_t>(number)]);
    });
}

FakeDrives::~FakeDrives() { platform::setFakeDrives({}, {}); }
