// Implements EncodePump. The caller's thread renders frames and sound; another thread encodes and writes them.
#include <cmath>
#include <deque>
#include <mutex>
#include <variant>

#include "corelib/threads/thread.h"
#include "media/chapters.h"
#include "media/export.h"
#include "media/subtitle_tracks.h"

namespace {

// WaitForRoom keeps this limit. It counts the frame being encoded too, since pictures_ falls only
// after WriteFrame returns.
constexpr size_t kMostPictures = 4;  // the most frames that wait for the encoder
// Checked only in WaitForRoom. Chapters, subtitles and the frame itself are added without a
// further check, so the queue can briefly be longer.
constexpr size_t kMostItems = 64;    // the most items that wait, including blocks of sound
// How far sound is written before its frame. This helps players that play a file while loading it.
constexpr int64_t kSoundAheadMs = 500;

using Samples = std::vector<int32_t>;
struct Chapters {
    std::vector<int64_t> times;
};
struct Subtitle {
    size_t track;
    LSubtitleEntry entry;
};

// The thread that encodes and writes all items in the order in which they are added.
class EncoderThread {
public:
    EncoderThread(LExportSession& session, bool hasSound) : session_(session), hasSound_(hasSound) {}

    bool Start() {
        return thread_.StartThread([this](LTaskContext& task) { Work(task); });
    }
    LWait WaitForRoom(LTaskContext& task);
    // The order matters: result_ is Done until Work stores the outcome, so it says nothing before
    // the thread has finished. A cancelled thread counts as failed too.
    bool IsFailed() const { return thread_.Finished().IsSet() && result_ != LResult::Done; }

    LVideoFrame TakeUsedFrame();  // returns an old frame, so that its memory can be reused
    void Add(LVideoFrame frame);
    void Add(Samples samples) { Push(std::move(samples)); }
    void Add(Subtitle subtitle) { Push(std::move(subtitle)); }
    void Add(Chapters chapters) { Push(std::move(chapters)); }
    LResult Finish(LTaskContext& task);
    void Stop() { thread_.StopAndWait(); }

private:
    // Marks the end of the queue. Write finishes the writers when it reaches this item, after
    // everything added before it.
    struct End {};
    using Item = std::variant<LVideoFrame, Samples, Chapters, Subtitle, End>;

    void Push(Item item);
    bool Pop(LTaskContext& task, Item& item);
    void Work(LTaskContext& task);
    LResult Write(LTaskContext& task);
    bool WriteItem(LTaskContext& task, Item& item);

    LExportSession& session_;
    const bool hasSound_;
    // Guards items_, used_ and pictures_, which both threads change.
    std::mutex lock_;
    std::deque<Item> items_;
    std::vector<LVideoFrame> used_;
    size_t pictures_ = 0;
    // Push sets added_ to wake the encoder; WriteItem sets taken_ to wake the thread that waits
    // for room.
    LSignalObject added_, taken_;
    std::atomic<LResult> result_ = LResult::Done;
    LThread thread_;
};

LWait EncoderThread::WaitForRoom(LTaskContext& task) {
    while (true) {
        // Must come before the check. If an item is written after the check, its signal then
        // remains set and the wait below returns at once; draining later could lose it.
        taken_.Drain();
        {
            std::lock_guard guard(lock_);
            if (pictures_ < kMostPictures && items_.size() < kMostItems) return LWait::Ready;
        }
        LWaitSet signals;
        signals.Add(taken_);
        // An encoder that has ended takes no more items, so without this signal a full queue would
        // block the caller forever.
        signals.Add(thread_.Finished());
        if (task.WaitAny(signals) == LWait::Stopped) return LWait::Stopped;
        // Ready doesn't promise room here, so callers check IsFailed next.
        if (thread_.Finished().IsSet()) return LWait::Ready;
    }
}

LVideoFrame EncoderThread::TakeUsedFrame() {
    std::lock_guard guard(lock_);
    if (used_.empty()) return {};
    LVideoFrame frame = std::move(used_.back());
    used_.pop_back();
    return frame;
}

void EncoderThread::Add(LVideoFrame frame) {
    {
        std::lock_guard guard(lock_);
        // Counted before the frame is queued. Otherwise the encoder could finish the frame first
        // and decrement the unsigned count below 0, which would look like a full queue.
        ++pictures_;
    }
    Push(std::move(frame));
}

void EncoderThread::Push(Item item) {
    {
        std::lock_guard guard(lock_);
        items_.push_back(std::move(item));
    }
    added_.Set();
}

LResult EncoderThread::Finish(LTaskContext& task) {
    Push(End());
    // When the caller is stopped, the stop is passed on, but the wait below is still needed, since
    // the thread uses the session until it ends.
    if (task.WaitSignal(thread_.Finished()) == LWait::Stopped) thread_.SignalStop();
    thread_.Finished().Wait();
    return result_;
}

// Waits for the next item and returns false only when the thread is to stop; items still in the
// queue are then left unwritten.
bool EncoderThread::Pop(LTaskContext& task, Item& item) {
    while (!task.ShouldStop()) {
        added_.Drain();
        {
            std::lock_guard guard(lock_);
            if (!items_.empty()) {
                item = std::move(items_.front());
                items_.pop_front();
                return true;
            }
        }
        task.WaitSignal(added_);
    }
    return false;
}

void EncoderThread::Work(LTaskContext& task) {
    SetThreadLogName("encoder");
    result_.store(Write(task));
}

LResult EncoderThread::Write(LTaskContext& task) {
    Item item;
    while (Pop(task, item)) {
        if (std::holds_alternative<End>(item)) {
            if (hasSound_ && !session_.soundWriter->Finish()) return LResult::Failed;
            return session_.videoWriter->Finish(task);
        }
        // A writer may also give up because of a stop, which must not be reported as a failure.
        if (!WriteItem(task, item)) return task.ShouldStop() ? LResult::Cancelled : LResult::Failed;
    }
    return LResult::Cancelled;
}

bool EncoderThread::WriteItem(LTaskContext& task, Item& item) {
    bool isWritten = true;
    if (const auto* const samples = std::get_if<Samples>(&item)) {
        LSoundWriter& writer = *session_.soundWriter;
        // Samples of all channels lie in one vector, so 2048 samples in 2 channels are 1024 sound
        // frames.
        writer.Write(samples->data(), static_cast<int64_t>(samples->size()) / writer.GetChannels());
        isWritten = !writer.IsFailed();
    } else if (const auto* const chapters = std::get_if<Chapters>(&item)) {
        session_.videoWriter->SetChapters(chapters->times);
    } else if (const auto* const subtitle = std::get_if<Subtitle>(&item)) {
        isWritten = session_.videoWriter->WriteSubtitle(subtitle->track, subtitle->entry);
    } else {
        auto& frame = std::get<LVideoFrame>(item);
        // Encoding runs without the lock, so that the other thread can go on adding items
        // meanwhile.
        isWritten = session_.videoWriter->WriteFrame(task, frame);
        std::lock_guard guard(lock_);
        used_.push_back(std::move(frame));
        --pictures_;
    }
    taken_.Set();
    return isWritten;
}

// Reads the video and the sound, and passes them to the encoder.
class Feeder {
public:
    Feeder(LExportSession& session, EncoderThread& encoder, bool hasSound)
        : session_(session), encoder_(encoder), hasSound_(hasSound) {}

    LResult Run(LTaskContext& task);

private:
    int64_t GetLength() const;  // in milliseconds, or kUnknownDuration
    double GetPictureEnd() const;
    LResult ReadPictures(LTaskContext& task);
    LResult AddSound(LTaskContext& task, double untilMs);
    void AddChapters();
    void AddSubtitles(int64_t time);

    LExportSession& session_;
    EncoderThread& encoder_;
    const bool hasSound_;
    int64_t pictureEnd_ = 0;         // the end of the last frame, rounded down to milliseconds
    int64_t soundFrames_ = 0;        // the number of sound frames that were read
    size_t chapters_ = 0;            // the number of chapters that the encoder knows
    std::vector<size_t> subtitles_;  // for each track, the number of entries that were passed to the encoder
};

// ReadPictures asks again for each frame, so a duration that changes during reading is taken into
// account. A limit of 0 means none.
int64_t Feeder::GetLength() const {
    const int64_t length = session_.video->GetDuration();
    return session_.lengthLimit > 0 ? std::min(length, session_.lengthLimit) : length;
}

// The exact end of the last frame. DV files leave it out if its sound isn't complete.
double Feeder::GetPictureEnd() const {
    // Rounds to the nearest whole number of frames. At 29.97 frames per second, an end of 33 ms is
    // 0.989 frames, so 1 frame, which gives 33.37 ms. A result that isn't within the following
    // millisecond means that the frames don't follow the rate, and the rounded time is kept.
    const double rate = session_.video->GetFormat().frameRate, rounded = static_cast<double>(pictureEnd_),
                 exact = std::round(rounded * rate / 1000) * 1000 / rate;
    return exact > rounded && exact < rounded + 1 ? exact : rounded;
}

LResult Feeder::Run(LTaskContext& task) {
    // Stored once, so that the calls for the progress stay paired even if the length becomes known
    // in between.
    const bool isLengthKnown = GetLength() != kUnknownDuration;
    if (!isLengthKnown) task.BeginIndeterminateProgress();
    LResult result = ReadPictures(task);
    if (!isLengthKnown) task.EndIndeterminateProgress();
    if (result != LResult::Done) return result;

    double soundEnd = GetPictureEnd();
    if (!session_.endWithVideo) {
        const int64_t length = UnitsToMilliseconds(session_.sound->GetLength(), session_.sound->GetSampleRate());
        // Longer sound continues after the picture, up to the limit: with a picture of 10 s, sound
        // of 12 s and a limit of 11 s, it ends at 11 s.
        soundEnd = std::max(soundEnd, static_cast<double>(length));
        if (session_.lengthLimit > 0) soundEnd = std::min(soundEnd, static_cast<double>(session_.lengthLimit));
    }
    // Adds only what is still lacking, since soundFrames_ counts what ReadPictures has already
    // added.
    return AddSound(task, soundEnd);
}

LResult Feeder::ReadPictures(LTaskContext& task) {
    const double frameMs = 1000 / session_.video->GetFormat().frameRate;
    while (true) {
        if (task.ShouldStop() || encoder_.WaitForRoom(task) == LWait::Stopped) return LResult::Cancelled;
        if (encoder_.IsFailed()) return LResult::Failed;
        LVideoFrame frame = encoder_.TakeUsedFrame();
        if (!session_.video->ReadFrame(task, frame)) {
            if (task.ShouldStop()) return LResult::Cancelled;
            // A video that ends before its first frame is a failure.
            return session_.video->IsAtEnd() && pictureEnd_ > 0 ? LResult::Done : LResult::Failed;
        }
        const int64_t length = GetLength();
        if (frame.time >= length) return LResult::Done;
        pictureEnd_ = frame.time + (frame.duration > 0 ? frame.duration : std::llround(frameMs));
        // Near the end the lead is cut: with a length of 10,000 ms, the frame at 9,800 gets sound
        // until 10,000, not 10,300. If the length is unknown, this may be the last frame, so sound
        // goes no further than its end.
        const int64_t soundUntil =
            length == kUnknownDuration ? pictureEnd_ : std::min(frame.time + kSoundAheadMs, length);
        // Sound is queued before its frame, which puts it ahead in the file. The room found above
        // remains, as only this thread adds frames.
        if (const LResult result = AddSound(task, static_cast<double>(soundUntil)); result != LResult::Done)
            return result;
        if (length != kUnknownDuration) task.SetProgress(static_cast<double>(frame.time) / static_cast<double>(length));
        AddChapters();
        AddSubtitles(frame.time);
        encoder_.Add(std::move(frame));
    }
}

void Feeder::AddChapters() {
    if (!session_.chapters) return;
    const std::vector<int64_t>& times = session_.chapters->GetTimes();
    // Sends a copy of the whole list whenever its size has changed, so the encoder never reads the
    // list of the session.
    if (std::exchange(chapters_, times.size()) != times.size()) encoder_.Add(Chapters{times});
}

void Feeder::AddSubtitles(int64_t time) {
    if (!session_.subtitles) return;
    // Tracks that appear during reading start at entry 0; the others keep their positions.
    subtitles_.resize(session_.subtitles->size());
    for (size_t track = 0; track < subtitles_.size(); ++track) {
        const std::vector<LSubtitleEntry>& entries = (*session_.subtitles)[track].entries;
        // Relies on entries sorted by start, as it stops at the first later one. With starts of 0,
        // 1000 and 3000, a frame at 1000 sends the first two.
        for (size_t& next = subtitles_[track]; next < entries.size() && entries[next].start <= time; ++next)
            encoder_.Add(Subtitle{track, entries[next]});
    }
}

LResult Feeder::AddSound(LTaskContext& task, double untilMs) {
    const LSoundWriter& writer = *session_.soundWriter;
    if (!hasSound_) return LResult::Done;
    // Computed from the start of the video, so that rounding doesn't add up. At 44,100 Hz, 33 ms
    // give 1456 sound frames; 66 ms give 2911, so the second step adds 1455.
    const auto until = static_cast<int64_t>(std::ceil(untilMs * writer.GetSampleRate() / 1000));
    while (soundFrames_ < until) {
        if (task.ShouldStop() || encoder_.WaitForRoom(task) == LWait::Stopped) return LResult::Cancelled;
        if (encoder_.IsFailed()) return LResult::Failed;
        const int64_t count = std::min(until - soundFrames_, kSoundBlock);
        Samples samples(static_cast<size_t>(count) * writer.GetChannels());
        session_.sound->Read(samples.data(), count);
        soundFrames_ += count;
        encoder_.Add(std::move(samples));
    }
    return LResult::Done;
}

LResult RunPass(LTaskContext& task, LExportSession& session) {
    if (session.videoWriter->IsFailed() || session.video->IsFailed()) return LResult::Failed;
    // The first pass leaves the sound unread, so the second can read it from its beginning without
    // a seek.
    const bool hasSound = !session.videoWriter->IsInFirstPass() && !session.soundWriter->IsFailed();
    EncoderThread encoder(session, hasSound);  // until it stops, only this thread uses the writers
    if (!encoder.Start()) return LResult::Failed;
    LResult result = Feeder(session, encoder, hasSound).Run(task);
    if (result == LResult::Done) result = encoder.Finish(task);
    // Needed on every path: after a failure or a stop the thread may still be using the session,
    // which the caller goes on to use.
    encoder.Stop();
    return result;
}

LResult RunTwoPasses(LTaskContext& task, LExportSession& session) {
    LRangeTaskContext first(task, 0, 0.5), second(task, 0.5, 0.5);
    const LResult result = RunPass(first, session);
    if (result != LResult::Done) return result;
    // The first pass has read the video to its end. RunPass creates a new Feeder, so chapters and
    // subtitles are sent again too.
    return session.video->Seek(0) ? RunPass(second, session) : LResult::Failed;
}

}  // namespace

LResult EncodePump(LTaskContext& task, LExportSession& session, const std::string& text) {
    task.SetStatusLine(text);
    const LResult result = session.videoWriter->IsInFirstPass() ? RunTwoPasses(task, session) : RunPass(task, session);
    session.writtenLength = session.videoWriter->GetFinalTime();
    if (result == LResult::Done) {
        task.SetProgress(1);
    } else {
        // Both threads' work is over here, as RunPass waits for the encoder before it returns.
        session.videoWriter->Abort();
    }
    return result;
}
