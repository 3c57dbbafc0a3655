/*
 * Moves a sound block by block into a writer, after matching its format and limiting its level,
 * and tells the task how far it is. CopySoundToWriter fixes the number of frames at the start,
 * while RenderSoundToWriter rewinds and goes on until the source has nothing left and has stopped
 * growing. Both look for a stop request between blocks and give up when the writer fails, without
 * taking back what was already written.
 */
#include "audio/core/copy.h"

#include <algorithm>
#include <chrono>
#include <vector>

#include "audio/core/combine.h"
#include "audio/core/convert.h"
#include "audio/core/limiter.h"
#include "corelib/base/geometry.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace {

constexpr char kPleaseWait[] = "Пожалуйста, подождите.";
constexpr size_t kMostTitleCharacters = 45;
constexpr auto kBetweenUpdates = std::chrono::milliseconds(200);
constexpr uint32_t kWaitForData = 150;  // in milliseconds

// Drops fractions of a second: 3725000 ms are 3725 s, shown as 1:02:05.
std::string FormatHoursMinutesSeconds(int64_t milliseconds) {
    const int64_t seconds = milliseconds / 1000;
    return FormatString("%d:%.2d:%.2d", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

LResult RenderAll(LTaskContext& task, const LSoundRenderJob& job, const LSoundSource& source) {
    LSoundWriter& writer = *job.writer;
    std::vector<int32_t> samples(kSoundBlock * writer.GetChannels());
    std::chrono::steady_clock::time_point lastUpdate;
    while (!task.ShouldStop()) {
        const int64_t position = source->GetPosition(), left = source->GetLength() - position;
        const auto now = std::chrono::steady_clock::now();
        if (now - lastUpdate > kBetweenUpdates) {
            lastUpdate = now;
            const int64_t milliseconds = UnitsToMilliseconds(position, source->GetSampleRate());
            task.SetStatusLine(FormatString("Прочитать %s из %s", FormatHoursMinutesSeconds(milliseconds), job.title));
        }
        // Available frames come first, so a sound that has stopped growing is still copied to its
        // end. Only without any does IsGrowing decide between waiting and being done.
        if (left > 0) {
            const int64_t count = std::min(left, kSoundBlock);
            source->Read(samples.data(), count);
            writer.Write(samples.data(), count);
            if (writer.IsFailed()) return LResult::Failed;
            const int64_t written = UnitsToMilliseconds(writer.GetFramesWritten(), writer.GetSampleRate());
            // Both values are in milliseconds. The duration is only an expectation, so a longer
            // sound stays at 1.0.
            if (job.duration > 0) task.SetProgress(std::min(double(written) / double(job.duration), 1.0));
        } else if (source->IsGrowing()) {
            source->WaitForData(kWaitForData);
        } else {
            return LResult::Done;
        }
    }
    return LResult::Cancelled;
}

}  // namespace

LSoundSource ConvertForWriter(LSoundSource source, const LSoundWriter& writer) {
    ConvertSoundSource(writer.GetSampleRate(), writer.GetChannels(), source);
    // The limiter comes last, because mixing channels can raise the level.
    return LSoundLimiterEffect().Apply(source);
}

LResult CopySoundToWriter(LTaskContext& task, const LSoundCopyJob& job) {
    task.SetStatusLine(job.title, 0);
    task.SetStatusLine(kPleaseWait, 1);
    task.SetProgress(0);
    if (task.ShouldStop()) return LResult::Cancelled;
    LSoundWriter& writer = *job.writer;
    if (!job.source->IsUsable() || writer.IsFailed()) return LResult::Failed;

    LSoundSource source = ConvertForWriter(job.source, writer);
    const int64_t frames = source->GetLength() - source->GetPosition();
    if (job.crossfadeSource->IsUsable()) {
        // A tenth of a second, or a tenth of a sound shorter than one second: at 44100 Hz, 4410
        // frames for ten seconds and 2205 for half a second. The max below keeps it at 1 or more
        // for tiny sounds.
        const int64_t fade = std::min<int64_t>(frames, source->GetSampleRate()) / 10;
        source = LSoundCrossfadeEffect(job.crossfadeSource, std::max<int64_t>(fade, 1)).Apply(source);
    }

    std::vector<int32_t> samples(kSoundBlock * writer.GetChannels());
    // If no frames are left, the loop doesn't run: the result is Done, and the division below
    // never sees a 0.
    for (int64_t done = 0; done < frames;) {
        if (task.ShouldStop()) return LResult::Cancelled;
        const int64_t count = std::min(frames - done, kSoundBlock);
        source->Read(samples.data(), count);
        writer.Write(samples.data(), count);
        if (!source->IsUsable() || writer.IsFailed()) return LResult::Failed;
        done += count;
        task.SetProgress(double(done) / double(frames));
    }
    return LResult::Done;
}

LResult RenderSoundToWriter(LTaskContext& task, const LSoundRenderJob& job) {
    task.SetStatusLine(EllipsizeMiddle(job.title, kMostTitleCharacters), 0);
    task.SetStatusLine(kPleaseWait, 1);
    if (!job.source->IsUsable() || job.writer->IsFailed()) return LResult::Failed;
    const LSoundSource source = ConvertForWriter(job.source, *job.writer);
    source->SetPosition(0);
    if (job.duration > 0) return RenderAll(task, job, source);
    // RenderAll sets no progress without a duration. It returns its result from several places, so
    // the matching End call stands here, where it follows each of them.
    task.BeginIndeterminateProgress();
    const LResult result = RenderAll(task, job, source);
    task.EndIndeterminateProgress();
    return result;
}
