#include "project/media_files.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <set>
#include <thread>
#include <utility>

#include <unistd.h>

#include "audio/core/copy.h"
#include "audio/files/open.h"
#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "corelib/os/memory.h"
#include "corelib/text/strings.h"
#include "corelib/threads/parallel.h"
#include "corelib/threads/thread.h"
#include "imagecodecs/moving_webp.h"
#include "imaging/files/image_file.h"
#include "imaging/ops/premultiplied.h"
#include "imaging/ops/scale.h"
#include "media/file_types.h"
#include "media/import_sound.h"
#include "media/open.h"
#include "project/app_settings.h"
#include "project/project_items.h"
#include "project/thumbnails.h"

namespace {

constexpr int64_t kUsualDuration = 5000;           // of videos without a known duration
constexpr int32_t kHighestRate = 192000;           // of cached sound; studio recordings may have higher rates
constexpr uint64_t kLargeFileBytes = 500'000'000;  // needed to decode a photo of 50 megapixels, or a 4K video
constexpr auto kPause = std::chrono::milliseconds(10);

// Files with unknown extensions are judged by their content, and so are photos that may be animated.
bool MayBeVideo(const std::string& path) {
    if (IsVideoExtension(path) || IsMovingWebp(path)) return true;
    const std::string extension = PathExtension(path);
    const bool mayMove = EqualNoCase(extension, ".png") || EqualNoCase(extension, ".avif");
    const bool isKnown = IsAudioExtension(path) || (FileTypeFromExtension(extension) && !mayMove);
    return !isKnown && HoldsVideoOrSound(path);
}

bool IsPhoto(const std::string& path) { return FileTypeFromExtension(PathExtension(path)) && !IsVideoExtension(path); }

// So few that decoding large files takes at most a quarter of the memory.
size_t CountThreads(size_t files) {
    const uint64_t most = GetPhysicalMemory() / 4 / kLargeFileBytes;
    return std::min<size_t>(files, std::clamp<uint64_t>(most, 1, static_cast<uint64_t>(ParallelThreads())));
}

bool WriteSound(LTaskContext& task, const LSoundSource& sound, const std::string& file) {
    if (!sound->IsUsable() || sound->GetLength() <= 0) return false;
    const LSoundWriterRef writer = CreatePcmFileWriter(file, std::min(sound->GetSampleRate(), kHighestRate), 2, 16);
    return CopySoundToWriter(task, {.source = sound, .writer = writer}) == LResult::Done && writer->Finish();
}

std::vector<LWaveformPeak> MeasurePeaks(LTaskContext& task, const LSoundSource& sound) {
    std::vector<LWaveformPeak> peaks(kThumbnailSize.width);
    if (!sound->IsUsable() || !ComputeWaveformPeaks(task, sound, 0, sound->GetLength(), peaks)) peaks.clear();
    return peaks;
}

// Sounds are cached in stereo. What had a single channel, as most recordings of voices, is the same in both.
uint8_t CountChannels(const LSoundSource& sound) {
    if (sound->GetChannels() != 2) return sound->GetChannels();
    const int64_t end = std::min<int64_t>(sound->GetLength(), 60 * sound->GetSampleRate());
    std::vector<int32_t> samples(2 * kSoundBlock);
    sound->SetPosition(0);
    for (int64_t done = 0; done < end; done += kSoundBlock) {
        const int64_t count = std::min(end - done, kSoundBlock);
        sound->Read(samples.data(), count);
        for (size_t i = 0; i < static_cast<size_t>(2 * count); i += 2) {
            if (samples[i] != samples[i + 1]) return 2;
        }
    }
    return 1;
}

// GIF, PNG and AVIF files may be images or videos.
bool HasSingleFrame(LTaskContext& task, const LMediaInfoRecord& video) {
    // Some GIF files end without their last byte, and seem to have a hundred frames a second.
    const double frames = static_cast<double>(video.duration) * video.format.frameRate / 1000;
    if (frames >= 3 && !FileTypeFromExtension(PathExtension(video.path))) return false;
    const LMediaSourceRef reader = OpenMediaSource(video.path);
    LVideoFrame frame;
    return !reader->ReadFrame(task, frame) || !reader->ReadFrame(task, frame);
}

// Drops the readers' messages, since the report has the reasons.
class MutedTask : public LRangeTaskContext {
public:
    explicit MutedTask(LTaskContext& inner) : LRangeTaskContext(inner, 0, 1) {}
    void SetStatus(const std::string&) override {}
};

LSoundSource OpenVideoSoundTrack(LTaskContext&, const std::string& path) { return OpenMediaSound(path); }

LSoundSource OpenSound(LTaskContext& task, const std::string& path) {
    MutedTask muted(task);
    LSoundSource sound;
    if (ImportSoundFile(muted, path, sound) != LResult::Done) return {};
    return sound;
}

}  // namespace

// Several threads load the files. This one helps with videos and sounds only: most decoders of photos can't be stopped
// and report no progress, so the wait dialog would stand still.
LResult MVManagerMediaFile::LoadFiles(LTaskContext& task, const std::vector<std::string>& paths,
                                      std::vector<std::unique_ptr<MVMediaSource>>& items) {
    ClearReport();
    std::vector<size_t> photos, others;  // places in `paths`
    for (size_t i = 0; i < paths.size(); ++i) (IsPhoto(paths[i]) ? photos : others).push_back(i);

    std::vector<std::unique_ptr<MVMediaSource>> loaded(paths.size());
    std::atomic<size_t> begunPhotos = 0, begunOthers = 0, done = 0;
    const auto load = [&](LTaskContext& thread, const std::vector<size_t>& places, std::atomic<size_t>& begun) {
        for (size_t i; !thread.ShouldStop() && (i = begun++) < places.size(); ++done)
            loaded[places[i]] = LoadFile(thread, paths[places[i]]);
    };
    const auto loadAll = [&](LTaskContext& thread) {
        load(thread, photos, begunPhotos);
        load(thread, others, begunOthers);
    };
    LDetachedThreadsOwner threads;
    const size_t own = others.empty() ? 0 : 1;  // for this thread
    for (size_t i = CountThreads(paths.size() - own); i > 0; --i) threads.StartDetachedThread(loadAll);

    const double share = 1.0 / static_cast<double>(std::max<size_t>(paths.size(), 1));
    const auto showProgress = [&](const std::string& path, size_t before) {
        task.SetStatusLine(FileTitle(path), 0);
        task.SetStatusLine("", 1);
        task.SetStatusLine("", 2);
        task.SetProgress(static_cast<double>(before) * share);
    };
    for (size_t i; !task.ShouldStop() && (i = begunOthers++) < others.size(); ++done) {
        const size_t before = done;
        showProgress(paths[others[i]], before);
        LRangeTaskContext fileTask(task, static_cast<double>(before) * share, share);
        loaded[others[i]] = LoadFile(fileTask, paths[others[i]]);
    }
    while (!threads.IsEmpty() && !task.ShouldStop()) {
        const size_t before = done;
        if (before < paths.size()) showProgress(paths[before], before);
        std::this_thread::sleep_for(kPause);
    }
    loadAll(task);  // only if no thread could be started: else none is left
    if (task.ShouldStop()) return LResult::Cancelled;
    task.SetProgress(1);
    for (auto& item : loaded) {
        if (item) items.push_back(std::move(item));
    }
    return LResult::Done;
}

std::unique_ptr<MVMediaSource> MVManagerMediaFile::LoadFile(LTaskContext& task, const std::string& path) {
    const MVManagerFileCache::Version version = MVManagerFileCache::VersionOf(path);  // first, since it may change now
    const auto refuse = [&](const std::string& reason) {
        const std::lock_guard guard(lock_);
        report_[path] = reason;
        versions_[path] = version;  // so that it is loaded when its disk is back, or when it was repaired
        return nullptr;
    };
    if (version == MVManagerFileCache::Version()) return refuse("Файл не найден.");
    if (EqualNoCase(PathExtension(path), ".apj")) return refuse("Игнорируемый файл проекта.");

    const bool mayBeVideo = MayBeVideo(path);
    std::unique_ptr<MVMediaSource> item;
    if (mayBeVideo) item = LoadVideo(task, path);
    // Some video files have sound only, and ".raw" is a sound or a photo.
    const auto mayBeSound = [&] { return mayBeVideo || IsAudioExtension(path) || FindRawAudioKind(path); };
    if (!item && !task.ShouldStop() && mayBeSound()) item = LoadAudio(task, path);
    if (!item && !task.ShouldStop()) item = LoadImage(task, path, !mayBeVideo);
    if (!item && task.ShouldStop()) return nullptr;
    if (!item) {
        const std::string missing = DescribeMissingPart(path);
        if (!missing.empty()) return refuse(missing);
        const bool isVideoOrSound = IsVideoExtension(path) || IsAudioExtension(path);
        if (isVideoOrSound && !EnsureFFmpegComponent())
            return refuse("Чтобы открыть этот медиафайл, установите библиотеки FFmpeg.");
        return refuse("Не удалось загрузить медиафайл.");
    }
    if (!locker_.Lock(path)) return refuse("Не удалось получить эксклюзивный доступ к медиафайлу.");
    const std::lock_guard guard(lock_);
    versions_[path] = version;
    return item;
}

bool MVManagerMediaFile::HasChanged(const std::string& path, const MVManagerFileCache::Version& now,
                                    const std::vector<std::string>& used) {
    if (now == MVManagerFileCache::Version()) return false;  // a missing file may come back unchanged
    const std::lock_guard guard(lock_);
    const auto [known, isNew] = versions_.try_emplace(path, now);
    if (isNew) {
        const std::string name = "/" + GetFileName(path);
        for (const auto& [other, version] : versions_) {
            if (other.ends_with(name) && !std::ranges::binary_search(used, other)) known->second = version;
        }
    }
    return std::exchange(known->second, now) != now;
}

void MVManagerMediaFile::UnlockUnused(const MVProject& project) {
    std::set<std::string> used;
    for (const MVMediaSource* item : CollectMediaItems(project)) used.insert(item->path);
    locker_.UnlockAllBut(used);
}

void MVManagerMediaFile::Clear() {
    locker_.UnlockAll();
    ClearReport();
    versions_.clear();
}

// Returns the cached stereo samples of a file. If they can't be stored, for example on a full disk, the original sound
// is used. The sound is unusable if the file can't be decoded.
LSoundSource MVManagerMediaFile::CacheSound(LTaskContext& task, const std::string& path, OpenSoundFunction open) {
    const std::string file = cache_.FindOrMake(
        path, MVCacheKind::Sound, [&](const std::string& made) { return WriteSound(task, open(task, path), made); });
    if (!file.empty()) return OpenWaveReader(file);
    LSoundSource sound;
    if (!task.ShouldStop()) sound = open(task, path);
    return sound->GetLength() > 0 ? sound : LSoundSource();
}

std::unique_ptr<MVMediaSource> MVManagerMediaFile::LoadVideo(LTaskContext& task, const std::string& path) {
    if (!EnsureFFmpegComponent()) return nullptr;
    LMediaInfoRecord info;
    const std::string known = cache_.Find(path, MVCacheKind::MediaInfo);
    if (known.empty() || !ReadMediaInfo(known, info)) {
        const std::string made = cache_.MakeCacheFileName(path, MVCacheKind::MediaInfo);
        LOutputSettings settings{.kind = LOutputKind::Mp4};  // not the user's, which may ask for a small video
        settings.SetKindDefaults();
        const LResult result = ProbeOrConvertMedia(task, path, GetConvertedVideoFolder(), settings, info);
        if (result == LResult::Done && WriteMediaInfo(made, info)) {
            cache_.Add(made);
        } else {
            unlink(made.c_str());
        }
        if (result != LResult::Done) return nullptr;
        if (IsMovingWebp(path)) LoadImage(task, path);  // for its thumbnail: in older projects it is a photo
    }
    if (task.ShouldStop()) return nullptr;
    if (info.duration <= 0) info.duration = kUsualDuration;
    if (HasSingleFrame(task, info)) {  // asked before there is a thumbnail, which wouldn't be turned upright
        if (auto image = LoadImage(task, path)) return image;
    }
    info.format.ApplyPixelAspect();  // objects take their proportions from the item

    const LSoundSource sound = CacheSound(task, info.path, OpenVideoSoundTrack);
    if (task.ShouldStop()) return nullptr;
    cache_.FindOrMake(info.path, MVCacheKind::Thumbnail, [&](const std::string& made) {
        const LMediaSourceRef video = OpenMediaSource(info.path);
        const std::vector<LWaveformPeak> peaks = MeasurePeaks(task, sound);
        return SaveThumbnail(peaks.empty() ? MakeVideoThumbnail(task, video) : MakeVideoThumbnail(task, video, peaks),
                             made);
    });
    if (!sound->IsUsable()) return std::make_unique<MVVideoSource>(info.path, info.format, info.duration);
    return std::make_unique<MVVideoSource>(info.path, info.format, info.duration, sound->GetSampleRate(),
                                           sound->GetChannels(), sound->GetLength());
}

std::unique_ptr<MVMediaSource> MVManagerMediaFile::LoadAudio(LTaskContext& task, const std::string& path) {
    const LSoundSource sound = CacheSound(task, path, OpenSound);
    if (!sound->IsUsable()) return nullptr;
    cache_.FindOrMake(path, MVCacheKind::Thumbnail, [&](const std::string& made) {
        const std::vector<LWaveformPeak> peaks = MeasurePeaks(task, sound);
        return !peaks.empty() && SaveThumbnail(MakeSoundThumbnail(peaks), made);
    });
    return std::make_unique<MVAudioSource>(path, sound->GetSampleRate(), CountChannels(sound), sound->GetLength());
}

std::unique_ptr<MVMediaSource> MVManagerMediaFile::LoadImage(LTaskContext& task, const std::string& path,
                                                             bool keepsInfo) {
    // Large photos take half a second to decode, and opening a project loads all of them.
    const std::string known = keepsInfo ? cache_.Find(path, MVCacheKind::MediaInfo) : std::string();
    LMediaInfoRecord info;
    if (!known.empty() && !cache_.Find(path, MVCacheKind::Thumbnail).empty() && ReadMediaInfo(known, info)) {
        return std::make_unique<MVImageSource>(path, info.format);
    }

    LImageBuffer image;
    LSize whole;
    MutedTask muted(task);
    if (LoadSmallerImageFile(muted, image, path, kLargeThumbnailSize, whole) != LResult::Done) return nullptr;
    LImageBuffer reduced;  // for both thumbnails, since scaling a photo takes a while
    ScaleTo(image, reduced, kLargeThumbnailSize, true);
    cache_.FindOrMake(path, MVCacheKind::Thumbnail,
                      [&](const std::string& made) { return SaveThumbnail(MakeImageThumbnail(reduced), made); });
    cache_.FindOrMake(path, MVCacheKind::LargeThumbnail,
                      [&](const std::string& made) { return SaveThumbnail(MakeLargeThumbnail(reduced), made); });
    // Decoded images always have an alpha channel, even if the file has none.
    LImageFormat format = image.GetFormat();
    format.SetSize(whole);
    auto item = std::make_unique<MVImageSource>(path, IsOpaque(image) ? format.WithType(PixelBGR24) : format);
    if (keepsInfo) {
        cache_.FindOrMake(path, MVCacheKind::MediaInfo, [&](const std::string& made) {
            return WriteMediaInfo(made, {.path = path, .format = item->format});
        });
    }
    return item;
}
