/*
 * Reads the peaks of sounds on a background thread and paints them into timeline tracks. Update
 * compares a description of each object's sound with the stored one and creates a job where they
 * differ. The thread takes the first unfinished job, reads one piece and chooses again. Where
 * Paint finds peaks missing, it moves the job to the front and names the visible piece as the
 * next. Each job's lock guards its peaks and the lock of MVRowWaveforms guards the work list, so
 * painting needn't wait while a piece is being computed.
 */
#include "timeline/rows/waveforms.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "corelib/base/geometry.h"
#include "imaging/core/pixel_view.h"
#include "model/io/node_io.h"
#include "model/source_object.h"
#include "render/sound_mix.h"

using platform::Rect;

namespace {

constexpr int64_t kFramesPerPeak = 64;   // one peak for each pixel at the largest scale
// A coarse peak covers 64 * 64 = 4096 frames and a piece 4096 peaks, or 262144 frames. A piece
// thus holds exactly 64 coarse peaks, so no coarse peak depends on two pieces; GetPeak relies on
// that.
constexpr int64_t kPeaksPerCoarse = 64;  // coarser peaks, for long sounds that are shown small
// About 6 seconds.
constexpr int64_t kPeaksPerPiece = 64 * kPeaksPerCoarse, kPieceFrames = kPeaksPerPiece * kFramesPerPeak;

constexpr auto kNewsPause = std::chrono::milliseconds(100);  // the shortest time between two repaints while reading

constexpr uint32_t kWave = 0xFF323A55;

void Add(LWaveformPeak& peak, const LWaveformPeak& other) {
    peak = {std::max(peak.above, other.above), std::max(peak.below, other.below)};
}

void DescribeSound(MVModelWriter& writer, const MVObject& object) {
    writer.file.WriteDouble(1, object.speed);
    writer.file.WriteInt64(2, object.inPoint);
    writer.file.WriteInt64(3, object.duration);
    if (const auto* media = dynamic_cast<const MVMediaSource*>(object.GetSource())) {
        writer.file.WriteString(4, media->path);
    }
    writer.file.WriteContainer(5, [&] { WriteEffectList(writer, object.GetEffects()); });
    WriteParameterChunk(writer, 6, object.GetVolume());
}

// Describes everything that changes the object's sound, except for its position in time.
std::string DescribeSound(const MVObject& object, const MVWholeClips& clips) {
    LChunkFile file(0, 0);
    MVModelWriter writer{file};
    DescribeSound(writer, object);
    const auto clip = clips.find(object.Serial());
    if (clip != clips.end() && clip->second.normalized) file.WriteString(8, clip->second.normalized->name);
    const auto* const shown = dynamic_cast<const MVSourceComposition*>(object.GetSource());
    if (!shown) return file.Finish();
    // Inner objects include their origin, since moving one inside its composition changes the mix.
    // The origin of the outer object is left out, so moving it needs no new reading. Inaudible
    // objects are skipped, so a change of audibility changes the description.
    for (const MVSourceComposition* composition : shown->CollectCompositions()) {
        for (const MVObject& inner : composition->Objects()) {
            if (!inner.HasSound() || !composition->IsObjectAudible(inner)) continue;
            file.WriteInt64(7, inner.origin);
            DescribeSound(writer, inner);
        }
    }
    return file.Finish();
}

}  // namespace

// One sound

LWaveformJob::LWaveformJob(const LSoundSource& sound, int64_t start, int64_t length)
    : sound_(sound), start_(start), length_(std::max<int64_t>(length, 0)) {
    // Without any pieces the job counts as done at once, and GetPeak reports silence.
    if (!sound->IsUsable()) return;
    // Rounds up, so that an incomplete peak or piece at the end gets an entry too: 300000 frames
    // make 4688 peaks, 74 coarse peaks and 2 pieces.
    const int64_t peaks = (length_ + kFramesPerPeak - 1) / kFramesPerPeak;
    peaks_.resize(static_cast<size_t>(peaks));
    coarse_.resize(static_cast<size_t>((peaks + kPeaksPerCoarse - 1) / kPeaksPerCoarse));
    isRead_.resize(static_cast<size_t>((peaks + kPeaksPerPiece - 1) / kPeaksPerPiece));
}

void LWaveformJob::SetNext(int64_t frame) {
    const std::scoped_lock guard(lock_);
    next_ = static_cast<size_t>(std::max<int64_t>(frame, 0) / kPieceFrames);
}

// Returns the first missing piece after the one that is visible, else the first of all.
int LWaveformJob::FindPiece() const {
    // The caller must hold `lock_`, which isn't recursive. If `next_` is past the end, the first
    // search finds nothing and the second one starts from the first piece.
    const auto begin = isRead_.begin(), end = isRead_.end();
    auto found = std::find(begin + std::min(std::ssize(isRead_), static_cast<ptrdiff_t>(next_)), end, false);
    if (found == end) found = std::find(begin, end, false);
    return found == end ? -1 : static_cast<int>(found - begin);
}

bool LWaveformJob::IsDone() const {
    const std::scoped_lock guard(lock_);
    return FindPiece() < 0;
}

bool LWaveformJob::ReadPiece(LTaskContext& task) {
    int piece;
    {
        // The lock is released before the peaks are computed, so that GetPeak can go on meanwhile.
        // This needs a single reading thread, since a second one could choose the same piece
        // before it is marked.
        const std::scoped_lock guard(lock_);
        piece = FindPiece();
    }
    if (piece < 0) return false;
    const int64_t first = piece * kPeaksPerPiece, from = first * kFramesPerPeak;
    const int64_t count = std::min(kPeaksPerPiece, std::ssize(peaks_) - first);
    std::vector<LWaveformPeak> peaks(static_cast<size_t>(count));
    if (!ComputeWaveformPeaks(task, sound_, start_ + from, start_ + from + count * kFramesPerPeak, peaks)) return false;

    const std::scoped_lock guard(lock_);
    std::ranges::copy(peaks, peaks_.begin() + first);
    for (int64_t i = 0; i < count; ++i) {
        Add(coarse_[static_cast<size_t>((first + i) / kPeaksPerCoarse)], peaks[static_cast<size_t>(i)]);
    }
    isRead_[static_cast<size_t>(piece)] = true;
    return true;
}

bool LWaveformJob::GetPeak(double from, double to, LWaveformPeak& peak) const {
    const std::scoped_lock guard(lock_);
    // Ranges of more than 16384 frames, about 0.37 seconds at 44100 Hz, use the coarse peaks. They
    // span about four of them or more, so rounding the ends matters little.
    const bool isCoarse = to - from > 4 * kFramesPerPeak * kPeaksPerCoarse;
    const auto& peaks = isCoarse ? coarse_ : peaks_;
    const double length = isCoarse ? kFramesPerPeak * kPeaksPerCoarse : kFramesPerPeak;
    // Both ends are rounded alike, so neighbouring pixels share a border and leave no gap. Frames
    // 1000 to 1100 give first = 16 and last = 17, which is peak 16 alone. Frames 1000 to 1010 give
    // 16 twice, and the limit of the loop still takes peak 16.
    const auto first = std::clamp<int64_t>(std::llround(from / length), 0, std::ssize(peaks));
    const auto last = std::clamp<int64_t>(std::llround(to / length), first, std::ssize(peaks));
    const int64_t inPiece = isCoarse ? kPeaksPerPiece / kPeaksPerCoarse : kPeaksPerPiece;
    peak = {};
    for (int64_t i = first; i < std::max(last, std::min(first + 1, std::ssize(peaks))); ++i) {
        if (!isRead_[static_cast<size_t>(i / inPiece)]) return false;
        Add(peak, peaks[static_cast<size_t>(i)]);
    }
    return true;
}

// All sounds

void MVRowWaveforms::Update(const MVSourceComposition& composition, const std::vector<MVSerial>& objects) {
    std::erase_if(waves_, [&](const auto& wave) { return !std::ranges::count(objects, wave.first); });
    const MVWholeClips clips = FindWholeClips(composition);
    for (const MVSerial serial : objects) {
        const MVObject* const object = composition.FindObject(serial);
        if (!object) continue;
        std::string sound = DescribeSound(*object, clips);
        Wave& wave = waves_[serial];
        if (wave.job && wave.sound == sound) continue;
        // An unfinished job becomes `older` only if there is none yet. In a quick series of
        // changes, the waveform that is shown meanwhile thus stays, instead of giving way to one
        // that has hardly been read.
        if (wave.job && (!wave.older || wave.job->IsDone())) {
            wave.older = std::move(wave.job);
            wave.olderInPoint = wave.inPoint;
        }
        const LSoundSource source = CreateObjectSoundSource(cache_, *object, clips);
        const int64_t rate = source->GetSampleRate(), start = MillisecondsToSamples(object->GetStart(), rate);
        wave.sound = std::move(sound);
        wave.inPoint = object->inPoint;
        wave.job = std::make_shared<LWaveformJob>(source, start, MillisecondsToSamples(object->GetEnd(), rate) - start);
    }
    const std::scoped_lock guard(lock_);
    work_.clear();
    for (const auto& [object, wave] : waves_) work_.push_back(wave.job);
    hasWork_.Set();
    if (!thread_.IsRunning() && !work_.empty()) {
        thread_.StartThread([this](LTaskContext& task) { Read(task); }, LThreadPriority::Background);
    }
}

bool MVRowWaveforms::FindChangedFiles(const std::vector<MVFileLook::File>& files) {
    bool isChanged = false;
    for (const MVFileLook::File& file : files) {
        const auto [known, isNew] = versions_.try_emplace(file.path, file.version);
        // A file that is seen for the first time doesn't count as changed. `|=` evaluates its
        // right side even if the result is already true, so no new version is left unrecorded and
        // reported later.
        isChanged |= !isNew && std::exchange(known->second, file.version) != file.version;
    }
    if (!isChanged) return false;
    for (auto& [object, wave] : waves_) wave.sound.clear();
    return true;
}

std::shared_ptr<LWaveformJob> MVRowWaveforms::FindWork() {
    const std::scoped_lock guard(lock_);
    // Drained under the lock and before the list is examined, so a job that Update adds afterwards
    // sets the signal again and isn't missed.
    hasWork_.Drain();
    std::erase_if(work_, [](const auto& job) { return job->IsDone(); });
    return work_.empty() ? nullptr : work_.front();
}

void MVRowWaveforms::Read(LTaskContext& task) {
    using std::chrono::steady_clock;
    bool hasNews = false;
    for (auto told = steady_clock::now(); !task.ShouldStop();) {
        const std::shared_ptr<LWaveformJob> job = FindWork();
        // When no work is left, the last pieces are reported at once; otherwise they would stay
        // unpainted until the next job.
        if (hasNews && (!job || steady_clock::now() - told > kNewsPause)) {
            news_.Notify();
            told = steady_clock::now();
            hasNews = false;
        }
        if (!job) {
            task.WaitSignal(hasWork_);
        } else if (job->ReadPiece(task)) {
            hasNews = true;
        }
    }
}

void MVRowWaveforms::Paint(LPaintContext& context, const MVObject& object, const MVTimeScale& scale, Rect track,
                           Rect dirty, double pixels) {
    const auto found = waves_.find(object.Serial());
    if (found == waves_.end() || scale.width <= 0) return;
    Wave& wave = found->second;
    const auto toX = [&](int64_t time) { return track.x + scale.ToX(static_cast<double>(time)); };
    const double left = std::max({toX(object.GetStart()), track.x, dirty.x});
    const double right = std::min({toX(object.GetEnd()), track.right(), dirty.right()});
    const auto first = static_cast<int>(std::floor(left * pixels)), last = static_cast<int>(std::ceil(right * pixels));
    const auto height = static_cast<int>(track.h * pixels);
    if (last <= first || height < 3) return;

    // Converts pixels to frames of a job whose object has that `inPoint`.
    const auto toFrame = [&](int x, const LWaveformJob& job, int64_t inPoint) {
        // Subtracting the origin and `inPoint` makes the time count from the first frame of that
        // job. The older job was read with another `inPoint` and needs its own to stay aligned
        // after the start was trimmed.
        const double time = static_cast<double>(scale.start) +
                            (x / pixels - track.x) * scale.GetMillisecondsPerPoint() -
                            static_cast<double>(object.origin + inPoint);
        return time * static_cast<double>(job.GetSampleRate()) / 1000;
    };
    LImageBuffer picture(PixelBGRA32, last - first, height, LAlpha::Premultiplied);
    if (!picture.HasPixels()) return;
    picture.Fill(0);
    const int middle = height / 2;
    bool isMissing = false;
    for (int x = first; x < last; ++x) {
        LWaveformPeak peak;
        if (!wave.job->GetPeak(toFrame(x, *wave.job, wave.inPoint), toFrame(x + 1, *wave.job, wave.inPoint), peak)) {
            isMissing = true;
            if (wave.older) {
                wave.older->GetPeak(toFrame(x, *wave.older, wave.olderInPoint),
                                    toFrame(x + 1, *wave.older, wave.olderInPoint), peak);
            }
        }
        // A peak of 255 fills half the height. With a height of 40, `middle` is 20 and a peak of
        // 128 reaches 10 pixels. A peak of 255 below would end at row 40, hence the limit to row
        // 39. Silence leaves a line of one pixel.
        const int top = middle - peak.above * middle / 255, bottom = middle + peak.below * middle / 255;
        for (int y = top; y <= std::min(bottom, height - 1); ++y) {
            picture.Row<uint32_t>(y)[x - first] = kWave;
        }
    }
    context.DrawPixels(ViewPixels(picture), first / pixels, track.y, (last - first) / pixels, height / pixels);
    if (!isMissing) return;
    wave.job->SetNext(static_cast<int64_t>(toFrame(first, *wave.job, wave.inPoint)));
    const std::scoped_lock guard(lock_);
    const auto place = std::ranges::find(work_, wave.job);
    // The other jobs keep their order. No signal is needed, because the thread waits only if no
    // unfinished job is listed.
    if (place != work_.end()) std::rotate(work_.begin(), place, place + 1);
}
