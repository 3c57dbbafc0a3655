// Writes and reads the files of a cache entry.
#include <algorithm>
#include <filesystem>
#include <utility>
#include <vector>

#include "audio/cache/audio_cache.h"
#include "audio/cache/entry_format.h"
#include "audio/core/copy.h"
#include "audio/core/process.h"
#include "audio/core/waveform.h"
#include "audio/files/raw_reader.h"
#include "corelib/files/chunk_file.h"
#include "corelib/files/path.h"

namespace {

constexpr int64_t kWaveformFrames = 256;     // the number of frames that one record describes
constexpr uint64_t kSpareBytes = 100 << 20;  // remain free on the disk

// Streams the samples to disk as they arrive, but collects the waveform records in memory until
// Finish writes them together with the description. A failure is remembered, and later calls of
// Write do nothing.
class LAudioCacheWriter : public LSoundWriter {
public:
    LAudioCacheWriter(int32_t sampleRate, int channels, LAudioCacheEntryRef entry)
        : LSoundWriter(sampleRate, channels), entry_(std::move(entry)), ranges_(GetChannels()) {
        if (!entry_ || !samples_.Open(entry_->GetFileName(kCacheSamples), LFile::Write) ||
            !waveform_.Open(entry_->GetFileName(kCacheWaveform), LFile::Write))
            SetFailed();
    }
    // A writer that is dropped without a call of Finish still completes its files. The call names
    // the class, since a destructor doesn't dispatch to derived classes.
    ~LAudioCacheWriter() override { LAudioCacheWriter::Finish(); }

    void Write(const int32_t* samples, int64_t frames) override {
        if (IsFailed()) return;
        if (!samples_.WriteBytes(samples, size_t(frames * GetChannels()) * sizeof *samples)) {
            SetFailed();
            return;
        }
        framesWritten_ += frames;
        while (frames > 0) {
            // Blocks needn't match the records. If 200 frames are in the record and 100 arrive, 56
            // complete it and 44 begin the next one.
            const int64_t count = std::min(frames, kWaveformFrames - inRecord_);
            for (int channel = 0; channel < GetChannels(); channel++) {
                LSampleRange& range = ranges_[channel];
                const auto [least, greatest] = GetChannelRange(channel, samples, count, GetChannels());
                range = {std::min(range.least, least), std::max(range.greatest, greatest)};
            }
            inRecord_ += count;
            if (inRecord_ == kWaveformFrames) EndRecord();
            samples += count * GetChannels();
            frames -= count;
        }
    }

    bool Finish() override {
        // Finish closes the samples file, so a second call, such as that of the destructor, only
        // reports the result of the first.
        if (!samples_.IsOpen()) return !IsFailed();
        // The last record may be shorter: 600 frames give records of 256, 256 and 88 frames.
        if (inRecord_ > 0) EndRecord();
        LChunkFile info(kCacheInfoDocument, 1);
        info.WriteInt32(kCacheSampleRate, GetSampleRate());
        info.WriteInt32(kCacheChannels, GetChannels());
        if (!waveform_.WriteText(records_) || !info.Save(entry_->GetFileName(kCacheInfo), false)) SetFailed();
        if (!samples_.Close() || !waveform_.Close()) SetFailed();
        return !IsFailed();
    }

private:
    void EndRecord() {
        for (LSampleRange& range : ranges_) {
            // Resets the range for the next record. Each record has two bytes per channel, highest
            // value first, so 600 stereo frames take 12 bytes.
            const auto [above, below] = ToWaveformPeak(std::exchange(range, {}));
            records_ += {char(above), char(below)};
        }
        inRecord_ = 0;
    }

    // Declared first and so destroyed last: both files are closed before the reference goes, which
    // may delete them.
    const LAudioCacheEntryRef entry_;
    LFile samples_, waveform_;
    std::string records_;               // for the waveform file; a few hundred bytes per second
    std::vector<LSampleRange> ranges_;  // one for each channel, for the current record
    int64_t inRecord_ = 0;              // in frames
};

class LClipGainSource : public LSoundProcessor {
public:
    // The gain loses its low 15 bits, so 2^24 becomes 512 and 2^23 becomes 256.
    LClipGainSource(const LSoundSource& input, int32_t gain) : LSoundProcessor(input), gain_(gain >> 15) {}

private:
    void Process(int32_t* samples, int64_t frames) override { ApplySampleGain(gain_, samples, frames * GetChannels()); }

    const int32_t gain_;
};

}  // namespace

LSoundWriterRef MakeAudioCacheWriter(int32_t sampleRate, int channels, const LAudioCacheEntryRef& entry) {
    return MakeCounted<LAudioCacheWriter>(sampleRate, channels, entry);
}

LSoundSource OpenAudioCacheEntry(const LAudioCacheEntryRef& entry, int32_t gain) {
    if (!entry) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    const LSoundSource sound = OpenAudioCacheFile(entry->GetFileName(kCacheSamples));
    // A sound that can't be used is returned as it is, so that the caller sees its status.
    return gain == kUnityGain || !sound->IsUsable() ? sound : MakeCounted<LClipGainSource>(sound, gain);
}

LSoundSource OpenAudioCacheFile(const std::string& path) {
    // "17.aud" becomes "17.audinfo". The samples file has no header, so its rate and channels must
    // come from the description.
    const auto info = ReadEntryInfo(path + "info");
    if (!info) return MakeFailedSoundSource(LSoundStatus::NoDescription);
    LFile file;
    file.Open(path, LFile::Read);
    return MakeCounted<LRawSoundReader>(std::move(file),
                                        LPcmLayout{LPcmFormat::Samples, info->sampleRate, info->channels});
}

LResult CacheSoundSource(LTaskContext& task, const LSoundSource& source, const LAudioCacheEntryRef& entry) {
    if (!entry) return LResult::Failed;
    std::error_code error;
    const auto space = std::filesystem::space(GetParentFolder(entry->GetFileName(kCacheSamples)), error);
    // A minute of stereo at 44100 Hz needs 2,646,000 * 2 * 4 = 21,168,000 bytes. The conversion to
    // 64 unsigned bits comes first, and a negative length counts as 0.
    const auto needed = uint64_t(std::max<int64_t>(source->GetLength(), 0)) * source->GetChannels() * sizeof(int32_t);
    // If the query fails, `available` holds the greatest possible number, so the comparison alone
    // wouldn't notice the error.
    if (error || space.available < needed + kSpareBytes) return LResult::Failed;

    const LSoundWriterRef writer = MakeAudioCacheWriter(source->GetSampleRate(), source->GetChannels(), entry);
    const LResult result = CopySoundToWriter(task, {.title = "Создание клипа", .source = source, .writer = writer});
    // Finish is called whatever the result, since the last data may fail to reach the disk only
    // here. It turns success into failure, but leaves other results alone.
    const bool isWhole = writer->Finish();
    return result == LResult::Done && !isWhole ? LResult::Failed : result;
}

LResult CacheClip(LTaskContext& task, const LSoundSource& source, LAudioClip& clip, LAudioCache& cache) {
    const LAudioCacheEntryRef entry = cache.AllocateEntry();
    // Counts from the current position, and must be taken before the copy, which moves that
    // position.
    const int64_t length = source->GetLength() - source->GetPosition();
    const LResult result = CacheSoundSource(task, source, entry);
    // Replaces the whole clip, so its gain returns to unity and its offset to 0. On failure the
    // clip stays as it was, and the new entry is released on return.
    if (result == LResult::Done) clip = {.entry = entry, .length = length};
    return result;
}
