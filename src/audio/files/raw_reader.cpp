/*
 * Plays uncompressed samples that may be spread over several pieces of a file. `findData_` locates
 * the pieces, and ReadData treats them as one continuous run of bytes, from which Read fills and
 * converts the buffer block by block. Frames before the start or after the end of the data are
 * silent. While the data is growing, the pieces are located again before reading and before the
 * length is returned.
 */
#include "audio/files/raw_reader.h"

#include <algorithm>
#include <utility>

LRawSoundReader::LRawSoundReader(LFile file, const LPcmLayout& layout, uint64_t dataBytes)
    : LRawSoundReader(std::move(file), layout, [dataBytes](LFile& opened) {
          // The inner minimum keeps the unsigned subtraction from wrapping if the position is
          // beyond the end. With start 44 and size 1044, at most 1000 bytes remain.
          const uint64_t start = opened.Tell(), size = opened.Size();
          return LSoundData{{{start, std::min(dataBytes, size - std::min(start, size))}}};
      }) {}

LRawSoundReader::LRawSoundReader(LFile file, const LPcmLayout& layout, std::function<LSoundData(LFile&)> findData)
    : LSoundSourceBase(layout.sampleRate, layout.channels, GetPcmPeak(layout.format)),
      file_(std::move(file)),
      findData_(std::move(findData)),
      format_(layout.format),
      frameBytes_(int64_t{GetPcmSampleSize(layout.format)} * GetChannels()),
      buffer_(kSoundBlock * frameBytes_) {
    if (file_.IsOpen())
        data_ = findData_(file_);
    else
        SetStatus(LSoundStatus::CannotOpen);
}

void LRawSoundReader::Read(int32_t* samples, int64_t frames) {
    FindDataAgain();
    while (frames > 0) {
        // A negative position means silence before the sound. No block crosses frame 0: from
        // position -100, 500 frames are filled as 100 silent ones and then 400 from the data.
        const int64_t count = std::min({frames, kSoundBlock, position_ < 0 ? -position_ : kSoundBlock});
        const size_t bytes = position_ < 0 ? 0 : ReadData(uint64_t(position_ * frameBytes_), count * frameBytes_);
        const int64_t values = int64_t(bytes) / GetPcmSampleSize(format_);
        PcmToSamples(format_, samples, buffer_.data(), values);
        std::fill(samples + values, samples + count * GetChannels(), 0);
        position_ += count;
        samples += count * GetChannels();
        frames -= count;
    }
}

int64_t LRawSoundReader::GetLength() const {
    FindDataAgain();
    uint64_t bytes = 0;
    // The pieces are added up before the division, so a frame split between two of them counts.
    for (const auto& piece : data_.pieces) bytes += piece.bytes;
    return int64_t(bytes) / frameBytes_;
}

bool LRawSoundReader::IsGrowing() const {
    FindDataAgain();
    return data_.isGrowing;
}

void LRawSoundReader::FindDataAgain() const {
    if (data_.isGrowing) data_ = findData_(file_);
}

// Fills the buffer. A frame may begin in one piece and end in the next.
size_t LRawSoundReader::ReadData(uint64_t offset, size_t bytes) {
    size_t done = 0;
    for (const auto& piece : data_.pieces) {
        if (done == bytes) break;
        // With pieces of 100 and 50 bytes, offset 120 skips the first and becomes 20 in the
        // second.
        if (offset >= piece.bytes) {
            offset -= piece.bytes;
            continue;
        }
        const size_t count = size_t(std::min<uint64_t>(bytes - done, piece.bytes - offset));
        const uint64_t at = piece.start + offset;
        if (file_.Tell() != at && !file_.Seek(at)) break;
        const size_t got = file_.ReadBytes(&buffer_[done], count);
        done += got;
        // Reading on in the next piece would put its bytes in the place of the absent ones.
        if (got < count) break;
        offset = 0;
    }
    return done;
}
