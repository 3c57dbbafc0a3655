// Compresses the lines of PCX files by run lengths. Each plane of a line needs its own packer.
#pragma once

#include <cstdint>
#include <vector>

class LPcxRunPacker {
public:
    void Put(uint8_t byte) {
        ++fed_;
        if (run_ > 0 && byte != value_) Flush();
        value_ = byte;
        if (++run_ == kLongestRun) Flush();
    }

    // Ends the current run, and returns all packed bytes.
    const std::vector<uint8_t>& Flush() {
        if (run_ > 1 || (run_ == 1 && value_ >= kMark)) packed_.push_back(static_cast<uint8_t>(kMark | run_));
        if (run_ > 0) packed_.push_back(value_);
        run_ = 0;
        return packed_;
    }

    size_t GetFed() const { return fed_; }  // bytes put since the last Reset
    void Reset() {
        packed_.clear();  // keeps its memory for the next line
        fed_ = 0;
        run_ = 0;
    }

private:
    static constexpr int kLongestRun = 63, kMark = 0xC0;

    std::vector<uint8_t> packed_;
    size_t fed_ = 0;
    int run_ = 0;
    uint8_t value_ = 0;
};
