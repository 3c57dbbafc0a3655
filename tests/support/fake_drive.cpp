#include "tests/support/fake_drive.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr size_t kSector = 2048;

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
        const auto refusal = disc_.refusals.find(command[0]);
        if (refusal != disc_.refusals.end() && refusal->second.times-- > 0) {
            Refuse(refusal->second.key, refusal->second.code, refusal->second.qualifier);
        } else {
            Obey();
        }
        return reply_;
    }

private:
    void Log(const std::string& what) {
        if (!disc_.log.ends_with(what + " ")) disc_.log += what + " ";
    }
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
        reply_.moved = std::min(bytes.size(), size_);
        std::memcpy(data_, bytes.data(), reply_.moved);
    }
    static void Put(std::vector<uint8_t>& bytes, size_t at, uint32_t value, int count = 4) {
        if (bytes.size() < at + static_cast<size_t>(count)) bytes.resize(at + static_cast<size_t>(count));
        while (count-- > 0) bytes[at++] = static_cast<uint8_t>(value >> 8 * count);
    }

    void Obey() {
        if (!disc_.isThere && command_[0] != 0x46 && command_[0] != 0x5A && command_[0] != 0xBD)
            return Refuse(2, 0x3A, 0);
        std::vector<uint8_t> bytes;
        switch (command_[0]) {
            case 0x00:
            case 0x1E:
            case 0x35:
            case 0x55:
            case 0xB6:
            case 0xBB: return;
            case 0x04:
                Log("format");
                disc_.backgroundFormat = 2;
                return Clear();
            case 0xA1: Log("blank"); return Clear();
            case 0x53: return Log("reserve");
            case 0x5B:
                Log("close" + std::to_string(command_[2]));
                if (command_[2] != 1 || disc_.profile == 0x1A) disc_.state = 2;
                return;
            case 0x46: return AnswerFeature();
            case 0x5A: {
                bytes.resize(8 + 2 + 60);
                Put(bytes, 0, static_cast<uint32_t>(bytes.size() - 2), 2);
                bytes[8] = command_[2];
                bytes[9] = 60;
                if (command_[2] == 0x1D) bytes[8] = 0;
                return Answer(bytes);
            }
            case 0x51:
                bytes.resize(34);
                Put(bytes, 0, 32, 2);
                bytes[2] = static_cast<uint8_t>(disc_.state | (disc_.state == 2 ? 0x0C : 0) | disc_.isErasable << 4);
                bytes[3] = bytes[4] = bytes[5] = bytes[6] = 1;
                bytes[7] = static_cast<uint8_t>(disc_.backgroundFormat);
                Put(bytes, 20, disc_.profile == 0x1B ? disc_.sectors : 0xFFFF'FFFF);
                return Answer(bytes);
            case 0x52:
                Put(bytes, 0, 46, 2);
                Put(bytes, 16, disc_.sectors);
                Put(bytes, 24, disc_.sectors);
                bytes.resize(48);
                return Answer(bytes);
            case 0x23:
                Put(bytes, 0, 16);
                Put(bytes, 4, disc_.sectors);
                bytes.resize(20);
                bytes[8] = 1;
                Put(bytes, 12, 0);
                return Answer(bytes);
            case 0x25:
                Put(bytes, 0, disc_.sectors - 1);
                Put(bytes, 4, kSector);
                return Answer(bytes);
            case 0xAC:
                Put(bytes, 0, 20);
                Put(bytes, 16, 11'080);
                Put(bytes, 20, 11'080);
                return Answer(bytes);
            case 0x28: {
                const size_t at = Get(2, 4) * kSector;
                std::memset(data_, 0, size_);
                if (at < disc_.bytes.size()) disc_.bytes.copy(reinterpret_cast<char*>(data_), size_, at);
                return;
            }
            case 0x2A:
            case 0xAA: {
                const size_t at = Get(2, 4) * kSector;
                Log("write");
                disc_.bytes.resize(std::max(disc_.bytes.size(), at + size_));
                disc_.bytes.replace(at, size_, reinterpret_cast<const char*>(data_), size_);
                if (disc_.scratch - at < size_) disc_.bytes[disc_.scratch] ^= 1;
                if (disc_.state == 0) disc_.state = 1;
                return;
            }
            case 0xBD: return Answer(std::vector<uint8_t>(8));
            default: return Refuse(5, 0x20, 0);
        }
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
    for (size_t i = 0; i < discs.size(); ++i)
        if (discs[i]) names.push_back({static_cast<int>(i), "FAKE", "Burner"});
    platform::setFakeDrives(std::move(names), [discs](int number) {
        return std::make_unique<FakeDrive>(*discs[static_cast<size_t>(number)]);
    });
}

FakeDrives::~FakeDrives() { platform::setFakeDrives({}, {}); }
