// The sound of objects as an image in the timeline. All of a sound is read once, on a thread of its own and beginning
// with what shows; scrolling and zooming then read nothing.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "audio/core/waveform.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "model/composition.h"
#include "paint/paint_context.h"
#include "project/file_cache.h"
#include "timeline/time_scale.h"

// The peaks of one sound, as far as they are known.
class LWaveformJob {
public:
    LWaveformJob(const LSoundSource& sound, int64_t start, int64_t length);  // frames of the sound

    int64_t GetSampleRate() const { return sound_->GetSampleRate(); }
    void SetNext(int64_t frame);         // is read first, counted from the start
    bool ReadPiece(LTaskContext& task);  // false: nothing is left to read, or it was stopped
    bool IsDone() const;

    // Between two frames, which needn't be whole. False: not all of it is known.
    bool GetPeak(double from, double to, LWaveformPeak& peak) const;

private:
    int FindPiece() const;  // -1: none

    const LSoundSource sound_;  // driven by the thread that reads pieces
    const int64_t start_, length_;
    mutable std::mutex lock_;  // of all that follows
    std::vector<LWaveformPeak> peaks_, coarse_;
    std::vector<bool> isRead_;
    size_t next_ = 0;  // piece
};

class MVRowWaveforms {
public:
    MVRowWaveforms(MVManagerFileCache& cache, std::function<void()> onNews) : cache_(cache), news_(std::move(onNews)) {}

    // After anything has changed: what sounds as before isn't read again.
    void Update(const MVSourceComposition& composition, const std::vector<MVSerial>& objects);

    // Over the whole track, of which only `dirty` needs to be painted; in the context's points, of which each has
    // `pixels`.
    void Paint(LPaintContext& context, const MVObject& object, const MVTimeScale& scale, platform::Rect track,
               platform::Rect dirty, double pixels);

private:
    struct Wave {
        std::string sound;  // what makes it sound so
        int64_t inPoint = 0;
        std::shared_ptr<LWaveformJob> job;
        std::shared_ptr<LWaveformJob> older;  // shows until the job is done; null: none
        int64_t olderInPoint = 0;
    };
    void Read(LTaskContext& task);
    std::shared_ptr<LWaveformJob> FindWork();

    MVManagerFileCache& cache_;
    std::map<MVSerial, Wave> waves_;
    std::mutex lock_;
    std::vector<std::shared_ptr<LWaveformJob>> work_;  // the one that was seen last comes first
    LSignalObject hasWork_;
    LThreadQueuedNotify news_;
    LThread thread_;
};
