// Draws the waveforms of sounds in the timeline. A background thread reads each sound once, the visible part first, so
// that scrolling and zooming need no more reading.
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
#include "project/file_look.h"
#include "timeline/time_scale.h"

// The peaks of one sound, as far as they have been read.
class LWaveformJob {
public:
    LWaveformJob(const LSoundSource& sound, int64_t start, int64_t length);  // in sample frames

    int64_t GetSampleRate() const { return sound_->GetSampleRate(); }
    void SetNext(int64_t frame);         // reads from this frame on first; counted from `start`
    bool ReadPiece(LTaskContext& task);  // false if everything has been read, or the task was stopped
    bool IsDone() const;

    // The peak between two positions in frames, which may be fractions. False if this part hasn't been read completely.
    bool GetPeak(double from, double to, LWaveformPeak& peak) const;

private:
    int FindPiece() const;  // -1 if there is none

    const LSoundSource sound_;  // used only by the thread that calls ReadPiece
    const int64_t start_, length_;
    mutable std::mutex lock_;  // protects the members below
    std::vector<LWaveformPeak> peaks_, coarse_;
    std::vector<bool> isRead_;
    size_t next_ = 0;  // the piece to read next
};

class MVRowWaveforms {
public:
    MVRowWaveforms(MVManagerFileCache& cache, std::function<void()> onNews) : cache_(cache), news_(std::move(onNews)) {}

    // Call it after each change of the composition. Sounds that haven't changed aren't read again.
    void Update(const MVSourceComposition& composition, const std::vector<MVSerial>& objects);

    // Returns true if a file has changed since the last call. Then the next Update reads all sounds again.
    bool FindChangedFiles(const std::vector<MVFileLook::File>& files);

    // `track` is the whole track; painting outside `dirty` may be skipped. `pixels` is the number of pixels in a point.
    void Paint(LPaintContext& context, const MVObject& object, const MVTimeScale& scale, platform::Rect track,
               platform::Rect dirty, double pixels);

private:
    struct Wave {
        std::string sound;  // identifies the source and everything that changes its sound
        int64_t inPoint = 0;
        std::shared_ptr<LWaveformJob> job;
        std::shared_ptr<LWaveformJob> older;  // shown until `job` is done; may be null
        int64_t olderInPoint = 0;
    };
    void Read(LTaskContext& task);
    std::shared_ptr<LWaveformJob> FindWork();

    MVManagerFileCache& cache_;
    std::map<MVSerial, Wave> waves_;
    std::map<std::string, MVManagerFileCache::Version> versions_;  // of all files
    std::mutex lock_;
    std::vector<std::shared_ptr<LWaveformJob>> work_;  // the most recently visible one comes first
    LSignalObject hasWork_;
    LThreadQueuedNotify news_;
    LThread thread_;
};
