#include "corelib/files/lzw.h"

#include <array>
#include <cstdint>

namespace {

constexpr uint32_t kTableFull = 4095;  // codes have at most 12 bits
constexpr size_t kReportEvery = 1 << 16;

// Finds the code for a known sequence that is followed by one more index.
class LLzwTable {
public:
    explicit LLzwTable(uint32_t firstFree) : firstFree_(firstFree) { Reset(); }

    void Reset() {
        slots_.fill({});
        nextFree_ = firstFree_;
    }

    // If the longer sequence is known, sets `code` to its code. Otherwise adds it and returns false.
    bool FindOrAdd(uint32_t& code, uint8_t index) {
        const uint32_t sequence = (code << 8 | index) + 1;  // 0 marks an empty slot
        size_t at = (sequence * 2654435761u) >> 19;
        for (; slots_[at].sequence; at = (at + 1) % slots_.size()) {
            if (slots_[at].sequence != sequence) continue;
            code = slots_[at].code;
            return true;
        }
        slots_[at] = {sequence, nextFree_++};
        return false;
    }

    uint32_t NextFree() const { return nextFree_; }

private:
    struct Slot {
        uint32_t sequence = 0, code = 0;
    };
    std::array<Slot, 8192> slots_;  // at most half full
    uint32_t firstFree_, nextFree_;
};

// Puts the lowest bits of a code into the lowest free bits of a byte.
class BitWriter {
public:
    void Put(uint32_t code, int width) {
        bits_ |= static_cast<uint64_t>(code) << count_;
        for (count_ += width; count_ >= 8; count_ -= 8, bits_ >>= 8) bytes_ += static_cast<char>(bits_);
    }
    std::string Finish() {
        if (count_) bytes_ += static_cast<char>(bits_);
        return std::move(bytes_);
    }

private:
    std::string bytes_;
    uint64_t bits_ = 0;
    int count_ = 0;
};

}  // namespace

LResult LzwCompress(LTaskContext& task, std::string_view indices, int indexBits, std::string& packed) {
    if (indices.empty()) return LResult::Failed;
    const uint32_t clearCode = 1u << indexBits, endCode = clearCode + 1;
    LLzwTable table(endCode + 1);
    BitWriter out;
    int width = indexBits + 1;
    out.Put(clearCode, width);

    uint32_t code = static_cast<uint8_t>(indices[0]);
    for (size_t i = 1; i < indices.size(); ++i) {
        if (i % kReportEvery == 0) {
            if (task.ShouldStop()) return LResult::Cancelled;
            task.SetProgress(static_cast<double>(i) / static_cast<double>(indices.size()));
        }
        const auto index = static_cast<uint8_t>(indices[i]);
        if (table.FindOrAdd(code, index)) continue;

        out.Put(code, width);
        code = index;
        if (table.NextFree() == kTableFull) {
            out.Put(clearCode, width);
            table.Reset();
            width = indexBits + 1;
        } else if (table.NextFree() > 1u << width) {
            ++width;
        }
    }
    out.Put(code, width);
    if (table.NextFree() == 1u << width) ++width;  // readers add one more entry before the end code
    out.Put(endCode, width);
    packed = out.Finish();
    return LResult::Done;
}
