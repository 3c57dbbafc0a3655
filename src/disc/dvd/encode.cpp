/*
 * Encodes the clips of a title and of its menus into VOB files, and keeps the units, chapters and
 * sizes that the IFO files need. EncodeTitleSet handles the title first and then the menus, each
 * with its own VobEncoder. EncodeVobFile joins the clips into one video and reports the start of
 * each through `begins`; Describe then scans the finished files for their units. The menus of a
 * set share one file, so they are encoded as one video and its units are divided among them
 * afterwards.
 */
#include "disc/dvd/encode.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "disc/dvd/menus.h"
#include "media/clips.h"
#include "media/export.h"
#include "media/nav_packs.h"
#include "media/output/output_settings.h"

namespace {

LMediaVideoFormat GetStoredFormat(const LOutputSettings& settings) {
    const LSize shown = GetDvdFrameSize(settings.dvd.pal, settings.dvd.wideScreen);
    const double shape = settings.dvd.wideScreen ? 16 / 9.0 : 4 / 3.0;
    LImageFormat format(PixelYUV420P, kDvdWidth, shown.height);
    // The stored pixels aren't square: 576 lines, stored 720 wide and shown at 4:3, give 4/3 * 576
    // / 720, or about 1.067.
    format.SetPixelAspect(LRational::FromDouble(shape * shown.height / kDvdWidth, 255));
    return LMediaVideoFormat(format, settings.dvd.pal ? 25 : 30000 / 1001.0);
}

// Returns the settings of the profile. The names of the files are also stored there.
LOutputSettings GetSettings(const LVobFiles& files, const std::string& profile) {
    LOutputSettings settings;
    settings.SelectProfile(LOutputKind::Dvd, profile);
    settings.dvd.vobNumber = files.title;
    settings.dvd.vobMask = files.title == 0 ? "VIDEO_TS.VOB" : files.isMenu ? "VTS_%.2d_0.VOB" : "VTS_%.2d_%.1d.VOB";
    settings.SaveToProfile();
    // This and the next value are set after saving, so the changes stay out of the profile.
    settings.dvd.menu = files.isMenu;
    settings.resize = false;
    return settings;
}

// Encodes one video into its VOB files.
class VobEncoder {
public:
    VobEncoder(LDvdPgcBase& video, LVobFiles files, const std::string& profile)
        : video_(video), files_(std::move(files)), settings_(GetSettings(files_, profile)) {
        video_.format = GetStoredFormat(settings_);
        video_.units.clear();
    }

    // Must be set before EncodeVobFile, since it is called without a check. `clip` is an index
    // into the clips of the video, even if some are skipped.
    std::function<void(size_t clip, int64_t start)> begins;  // called for each clip before it is encoded
    bool skipsUnopened = false;                              // see LDvdVtsWriter::skipsUnopened

    LResult EncodeVobFile(LTaskContext& task, const std::string& text, std::string& error);
    LResult Describe(LTaskContext& task);  // finds the units of the encoded files, and fills their navigation packs

private:
    LJoinedClips JoinClips() const;

    LDvdPgcBase& video_;
    // Must stay declared before settings_, whose initializer reads it.
    const LVobFiles files_;
    const LOutputSettings settings_;
};

LJoinedClips VobEncoder::JoinClips() const {
    std::vector<LClipSegment> segments;
    std::vector<size_t> numbers;  // the indices of the clips
    for (size_t i = 0; i < video_.clips.size(); ++i) {
        const LDiscClip& clip = video_.clips[i];
        const bool isOpen = clip.video && !clip.video->IsFailed();
        if (!isOpen && skipsUnopened) continue;
        segments.push_back(isOpen ? LClipSegment{clip.video, clip.sound, ""} : LClipSegment{nullptr, {}, clip.path});
        // If the second of three clips is skipped, this gives {0, 2}, so that the second segment
        // is reported as clip 2.
        numbers.push_back(i);
    }
    constexpr int kSampleRate = 48000, kChannels = 2;
    return ConcatenateClips(std::move(segments), video_.format, kSampleRate, kChannels,
                            [this, numbers](size_t i, int64_t start) { begins(numbers[i], start); });
}

// Needs at least one clip, which both callers check. The session gets pointers to the chapters and
// subtitles, so chapters that `begins` inserts during the encoding are visible to it.
LResult VobEncoder::EncodeVobFile(LTaskContext& task, const std::string& text, std::string& error) {
    video_.chapters = LChapterList();
    video_.subtitles.clear();
    // The file only gets streams for the subtitle tracks of the first clip.
    for (const LSubtitleTrack& track : video_.clips[0].subtitles)
        video_.subtitles.push_back({track.kind, track.language, track.name, track.text, {}});
    const LJoinedClips joined = JoinClips();
    LExportSession session;
    session.video = joined.video;
    session.chapters = &video_.chapters;
    session.subtitles = &video_.subtitles;
    // All menus of a set are in a single file, while a title can be split into several.
    session.fileLimit = files_.isMenu ? 0 : kMostVobBytes;
    if (!BuildAudioConversionChain(task, session, joined.sound, files_.GetPath(1), settings_)) return LResult::Failed;
    constexpr double kShareOfPump = 0.97;
    LRangeTaskContext encoding(task, 0, kShareOfPump);
    const LResult result = EncodePump(encoding, session, text);
    if (result == LResult::Failed) {
        error = session.videoWriter->GetStatus() == LMediaStatus::DiskFull
                    ? "Недостаточно места на диске, чтобы закодировать файл"
                    : "Ошибка при кодировании видео";
    }
    video_.encodedLength = session.writtenLength;
    video_.hasAudio = !session.soundWriter->IsFailed();
    return result;
}

LResult VobEncoder::Describe(LTaskContext& task) {
    LQuietTaskContext quiet(task);  // takes only a few seconds, so it shows no progress text
    const double rate = video_.format.frameRate;
    // The scan comes first, because the navigation packs are updated from the units it finds.
    const LResult result = ScanVobFiles(quiet, files_, rate, video_.units, video_.chapters);
    return result == LResult::Done ? UpdateVobNavPacks(quiet, files_, video_.units, video_.chapters, rate) : result;
}

LResult EncodeTitleVob(LTaskContext& task, LDvdVtsWriter& set, const std::string& folder, const std::string& profile,
                       std::string& error) {
    if (set.clips.empty()) return LResult::Done;
    VobEncoder encoder(set, {folder, set.number}, profile);
    // A title that is already encoded keeps its files, but is still described, because the
    // constructor of VobEncoder has cleared its units.
    if (!set.isEncoded) {
        const bool hasChapters =
            std::ranges::any_of(set.clips, [](const LDiscClip& clip) { return !clip.chapters.IsEmpty(); });
        encoder.skipsUnopened = set.skipsUnopened;
        encoder.begins = [&](size_t clip, int64_t start) {
            // If any clip has chapters, the title also gets one at its very start, so that the
            // part before the first mark belongs to a chapter too.
            if (start == 0 && hasChapters) set.chapters.Insert(0);
            set.NextSegment(clip, start);
        };
        const std::string text =
            set.number == 0 ? "Кодирование корневого заголовка" : FormatString("Кодирование заголовка %d", set.number);
        const LResult result = encoder.EncodeVobFile(task, text, error);
        if (result != LResult::Done) return result;
    }
    const LResult result = encoder.Describe(task);
    set.vobBytes = GetTitleVobSize(folder, set.number);
    return result;
}

// Assigns to each menu its units of the common file.
void DivideUnits(const LVobuTable& units, uint64_t bytes, LDvdVtsWriter& set) {
    int cell = 0;
    for (LDvdMenuPgc& menu : set.menus) {
        menu.units.clear();
        if (menu.clips.empty()) continue;
        ++cell;
        // Cells count from 1, and menus without clips have none: if the second of three menus is
        // empty, the third one owns cell 2. The search needs units that are sorted by cell.
        const auto own = std::ranges::equal_range(units, cell, {}, &LVobUnit::cell);
        menu.units.assign(own.begin(), own.end());
        // A menu reaches up to the first unit of the next cell, and the last one up to the end of
        // the file. If two menus start at 0 and 40960 in a file of 61440 bytes, they get 40960 and
        // 20480 bytes.
        const uint64_t end = own.end() == units.end() ? bytes : own.end()->fileOffset;
        menu.vobBytes = own.empty() ? 0 : end - own.front().fileOffset;
    }
}

LResult EncodeMenuVob(LTaskContext& task, LDvdVtsWriter& set, const std::string& folder, const std::string& profile,
                      std::string& error) {
    LDvdPgcBase all;
    // For each clip, the menu that begins with it; null if the clip continues the previous menu.
    std::vector<LDvdMenuPgc*> menus;
    for (LDvdMenuPgc& menu : set.menus) {
        for (const LDiscClip& clip : menu.clips) {
            // Two clips in menu A and one in menu B give {A, null, B}, parallel to all.clips. The
            // comparison is by address, so the loop must not copy the clips.
            menus.push_back(&clip == &menu.clips.front() ? &menu : nullptr);
            all.clips.push_back(clip);
            // Chapters within a clip would become additional cells, and the cell numbers in
            // DivideUnits would no longer match the menus.
            all.clips.back().chapters = LChapterList();
        }
    }
    if (all.clips.empty()) return LResult::Done;
    VobEncoder encoder(all, {folder, set.number, true}, profile);
    // skipsUnopened stays false here, since a menu whose first clip is skipped would get neither
    // its start nor its cell.
    encoder.begins = [&](size_t clip, int64_t start) {
        all.NextSegment(clip, start);
        if (!menus[clip]) return;
        menus[clip]->start = start;
        all.chapters.Insert(start);  // each menu becomes a cell
    };
    const std::string text = set.number == 0 ? "Кодирование меню корневого заглавия"
                                             : FormatString("Кодирование меню заглавия %d", set.number);
    LResult result = encoder.EncodeVobFile(task, text, error);
    if (result == LResult::Done) result = encoder.Describe(task);
    if (result != LResult::Done) return result;
    // These values describe the common video, so encodedLength is the length of all menus
    // together.
    for (LDvdMenuPgc& menu : set.menus) {
        menu.format = all.format;
        menu.hasAudio = all.hasAudio;
        menu.subtitles = all.subtitles;
        menu.encodedLength = all.encodedLength;
    }
    DivideUnits(all.units, GetMenuVobSize(folder, set.number), set);
    return UpdateMenuVobHighlights(task, folder, set);
}

}  // namespace

LResult EncodeTitleSet(LTaskContext& task, LDvdVtsWriter& set, const std::string& folder, const std::string& profile,
                       std::string& error) {
    const LResult result = EncodeTitleVob(task, set, folder, profile, error);
    return result == LResult::Done ? EncodeMenuVob(task, set, folder, profile, error) : result;
}

uint64_t GetTitleVobSize(const std::string& folder, int number) {
    uint64_t bytes = 0;
    // The files of a title are numbered from 1 without gaps, so the first one that can't be opened
    // ends the sum.
    for (int i = 1; i <= kMostVobFiles; ++i) {
        LFile file;
        if (!file.Open(LVobFiles{folder, number}.GetPath(i), LFile::Read)) break;
        bytes += file.Size();
    }
    return bytes;
}

uint64_t GetMenuVobSize(const std::string& folder, int number) {
    LFile file;
    return file.Open(LVobFiles{folder, number, true}.GetPath(0), LFile::Read) ? file.Size() : 0;
}
