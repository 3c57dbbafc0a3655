/*
 * Writes 8-bit or 16-bit PCM into a WAVE file, which may exceed 4 GB. The constructor writes a
 * header with the sizes of an open file, Write converts blocks of samples into buffer_, WriteData
 * appends them, and Finish fills in the real sizes and closes the file. framesWritten_ counts the
 * valid frames, and DataBytes derives from it where the sound ends. Between calls the file
 * position must be at that end, which is why Cut both truncates and seeks.
 */
#include <algorithm>
#include <vector>

#include "audio/files/wave.h"
#include "audio/files/wave_layout.h"
#include "corelib/files/bytes.h"

namespace {

std::string ChunkHeader(std::string_view name, uint64_t bytes) {
    std::string header(name);
    // Keeps the low 32 bits, so callers must pass sizes that fit.
    AppendLittle(header, uint32_t(bytes), 4);
    return header;
}

class LWaveFileWriter : public LSoundWriter {
public:
    LWaveFileWriter(const std::string& path, int32_t sampleRate, int channels, int sampleBytes, int64_t framesToKeep)
        : LSoundWriter(sampleRate, channels),
          sampleBytes_(sampleBytes),
          frameBytes_(uint64_t(sampleBytes) * GetChannels()),
          buffer_(kSoundBlock * frameBytes_) {
        // If the existing file is shorter, the number of frames must match its actual length.
        if (framesToKeep > 0) framesWritten_ = std::min(framesToKeep, OpenWaveReader(path)->GetLength());
        // Fails if another program is writing the file.
        if (file_.Open(path, LFile::Update) && !file_.Lock(false, 0)) file_.Close();
        // Cut must come after WriteHeader, which leaves the position at the start of the sound. It
        // also removes old sound after the frames to keep.
        if (!file_.IsOpen() || !WriteHeader(kOpenWaveSize, kOpenWaveChunk) || !Cut()) SetFailed();
    }
    ~LWaveFileWriter() override { LWaveFileWriter::Finish(); }

    void Write(const int32_t* samples, int64_t frames) override {
        for (; frames > 0 && !IsFailed(); frames -= std::min(frames, kSoundBlock)) {
            const int64_t count = std::min(frames, kSoundBlock);
            Convert(samples, count * GetChannels());
            // framesWritten_ grows only after success: WriteData takes its start from it, and
            // after a failure Cut uses it to remove the incomplete block.
            if (WriteData(count * frameBytes_)) {
                framesWritten_ += count;
                samples += count * GetChannels();
            } else {
                SetFailed();
                Cut();  // the part that was written before remains valid
            }
        }
    }

    void Truncate(int64_t frames) override {
        if (frames >= framesWritten_) return;
        framesWritten_ = std::max<int64_t>(frames, 0);
        if (!Cut()) SetFailed();
    }

    bool Finish() override {
        // A repeated call, such as the one from the destructor, just returns the earlier result.
        if (!file_.IsOpen()) return !IsFailed();
        const uint64_t bytes = DataBytes(), first = std::min(bytes, kFirstWaveChunk);
        // Sound of odd size, such as 3 mono frames of 8 bits, needs a padding byte. It must be
        // written while the position is still at the end, before WriteHeader moves it.
        bool whole = bytes % 2 == 0 || file_.WriteBytes("", 1);
        // The outer size covers the first chunk alone. Its greatest value is 0xFFFFFFD8 + 38 =
        // 0xFFFFFFFE, which still fits into 32 bits.
        whole = WriteHeader(first + kWaveHeaderBytes - 8, first) && whole;
        for (uint64_t done = first; done < bytes; done += kFurtherWaveChunk) {
            const std::string header = ChunkHeader("data", std::min(bytes - done, kFurtherWaveChunk));
            // PlaceOfWaveByte gives the place of the chunk's first byte of sound; its header is in
            // the 8 bytes before. Until now the size there was 0.
            whole = file_.Seek(kWaveHeaderBytes + PlaceOfWaveByte(done) - 8) && file_.WriteText(header) && whole;
        }
        if (!file_.Close() || !whole) SetFailed();
        return !IsFailed();
    }

private:
    uint64_t DataBytes() const { return uint64_t(framesWritten_) * frameBytes_; }

    // Produces 12 + 26 + 8 = 46 bytes, which is kWaveHeaderBytes, so Finish can replace the header
    // without touching the sound.
    bool WriteHeader(uint64_t wholeBytes, uint64_t dataBytes) {
        std::string header = ChunkHeader("RIFF", wholeBytes) + "WAVE" + ChunkHeader("fmt ", 18);
        AppendLittle(header, LWaveFormat::Pcm, 2);
        AppendLittle(header, GetChannels(), 2);
        AppendLittle(header, uint32_t(GetSampleRate()), 4);
        AppendLittle(header, uint32_t(frameBytes_ * uint64_t(GetSampleRate())), 4);
        AppendLittle(header, uint32_t(frameBytes_), 2);
        AppendLittle(header, uint32_t(sampleBytes_) * 8, 2);
        AppendLittle(header, 0, 2);
        return file_.Seek(0) && file_.WriteText(header + ChunkHeader("data", dataBytes));
    }

    // Truncates the file after the last valid frame, and moves there.
    bool Cut() {
        const uint64_t bytes = DataBytes();
        // Uses the last byte of sound instead of the next one. If a chunk is exactly full, the
        // place of the next byte would be after a header that WriteData hasn't written yet.
        // Without sound, bytes - 1 would wrap.
        const uint64_t end = kWaveHeaderBytes + (bytes > 0 ? PlaceOfWaveByte(bytes - 1) + 1 : 0);
        return file_.Truncate(end) && file_.Seek(end);
    }

    void Convert(const int32_t* samples, int64_t count) {
        if (sampleBytes_ == 1)
            SamplesToPcmU8(buffer_.data(), samples, count);
        else
            SamplesToPcm16(reinterpret_cast<int16_t*>(buffer_.data()), samples, count);
    }

    // Writes the buffer, and begins new chunks where necessary.
    bool WriteData(uint64_t bytes) {
        uint64_t at = DataBytes();
        const uint8_t* data = buffer_.data();
        while (bytes > 0) {
            // A block can cross a border: with 100 bytes of room in the first chunk, 300 bytes are
            // written as 100, a new header and 200.
            const uint64_t inFurther = at < kFirstWaveChunk ? 0 : (at - kFirstWaveChunk) % kFurtherWaveChunk;
            const bool startsChunk = at >= kFirstWaveChunk && inFurther == 0;
            if (startsChunk && !file_.WriteText(ChunkHeader("data", 0))) return false;  // Finish writes the size
            const uint64_t room = at < kFirstWaveChunk ? kFirstWaveChunk - at : kFurtherWaveChunk - inFurther;
            const uint64_t count = std::min(bytes, room);
            if (!file_.WriteBytes(data, count)) return false;
            at += count;
            data += count;
            bytes -= count;
        }
        return true;
    }

    const int sampleBytes_;
    // Must be declared before buffer_, whose size is computed from it.
    const uint64_t frameBytes_;
    std::vector<uint8_t> buffer_;
    LFile file_;
};

}  // namespace

LSoundWriterRef CreatePcmFileWriter(const std::string& path, int32_t sampleRate, int channels, int bits,
                                    int64_t framesToKeep) {
    if (bits > 16) return MakeNullSoundWriter();
    // 9 to 16 bits are stored as 16, fewer as 8.
    return MakeCounted<LWaveFileWriter>(path, sampleRate, channels, bits > 8 ? 2 : 1, framesToKeep);
}
