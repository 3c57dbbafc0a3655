// Reads uncompressed samples from a file.
#pragma once

#include <functional>
#include <vector>

#include "audio/core/source.h"
#include "audio/files/pcm.h"
#include "corelib/files/file.h"

struct LPcmLayout {
    LPcmFormat format = LPcmFormat::Int16;
    int32_t sampleRate = 0;
    int channels = 0;
};

// The parts of a file that contain samples.
struct LSoundData {
    struct Piece {
        uint64_t start = 0, bytes = 0;
    };
    std::vector<Piece> pieces;
    bool isGrowing = false;
};

class LRawSoundReader : public LSoundSourceBase {
public:
    // Reads at most `dataBytes` from the file's current position.
    LRawSoundReader(LFile file, const LPcmLayout& layout, uint64_t dataBytes = UINT64_MAX);
    // `findData` is called again as long as the data grows.
    LRawSoundReader(LFile file, const LPcmLayout& layout, std::function<LSoundData(LFile&)> findData);

    void Read(int32_t* samples, int64_t frames) override;
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override;
    void SetPosition(int64_t frame) override { position_ = frame; }
    bool IsGrowing() const override;

private:
    void FindDataAgain() const;
    size_t ReadData(uint64_t offset, size_t bytes);

    mutable LFile file_;
    const std::function<LSoundData(LFile&)> findData_;
    mutable LSoundData data_;
    const LPcmFormat format_;
    const int64_t frameBytes_;
    std::vector<uint8_t> buffer_;
    int64_t position_ = 0;
};
