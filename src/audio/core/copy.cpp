#include "audio/core/copy.h"

#include <algorithm>
#include <vector>

#include "audio/core/combine.h"
#include "audio/core/convert.h"
#include "audio/core/limiter.h"

LResult CopySoundToWriter(LTaskContext& task, const LSoundCopyJob& job) {
    task.SetStatusLine(job.title, 0);
    task.SetStatusLine("Пожалуйста, подождите.", 1);
    task.SetProgress(0);
    if (task.ShouldStop()) return LResult::Cancelled;
    LSoundWriter& writer = *job.writer;
    if (!job.source->IsUsable() || writer.IsFailed()) return LResult::Failed;

    LSoundSource source = job.source;
    ConvertSoundSource(writer.GetSampleRate(), writer.GetChannels(), source);
    source = LSoundLimiterEffect().Apply(source);
    const int64_t frames = source->GetLength() - source->GetPosition();
    if (job.crossfadeSource->IsUsable()) {
        const int64_t fade = std::min<int64_t>(frames, source->GetSampleRate()) / 10;
        source = LSoundCrossfadeEffect(job.crossfadeSource, std::max<int64_t>(fade, 1)).Apply(source);
    }

    std::vector<int32_t> samples(kSoundBlock * writer.GetChannels());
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
