/*
 * Encodes the clips into numbered streams in one flat folder, adds playlists, a list of titles,
 * the template's files and the menu's background, and then assigns the files to the folders of the
 * disc by their extensions. The order of the steps is fixed: the playlists need the durations and
 * formats that encoding stores in the clips and titles, and ListFiles can only list what is
 * already there. It sorts the files just in the compilation and doesn't move them.
 */
#include "disc/bluray/authoring.h"

#include <algorithm>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "disc/bluray/playlist.h"
#include "media/bluray_clip_info.h"
#include "media/export.h"
#include "media/open.h"

namespace {

constexpr LSize kWide{1920, 1080}, kNarrow{1440, 1080};
constexpr double kCinemaRate = 24000 / 1001.0, kRateTolerance = 0.01;

// The formats of videos on a disc. The settings store these numbers.
enum Format { Cinema = 1, Pal = 3, Ntsc = 4, BySource = 5 };

// Looks at the frame rate only if the stored choice is BySource: 23.976 gives Cinema, 25 gives Pal
// and 29.97 gives Ntsc. The tolerance keeps rounded rates such as 23.98 in the same group.
int ChooseFormat(int chosen, double frameRate) {
    if (chosen != BySource) return chosen;
    if (frameRate > 25 + kRateTolerance) return Ntsc;
    return frameRate > kCinemaRate + kRateTolerance ? Pal : Cinema;
}

// The folders for each kind of file on the disc.
struct FilePlace {
    std::string_view extension;
    // An empty second name means that the disc has no backup of these files; ListFiles skips it.
    std::string_view folders[2];
};
constexpr FilePlace kPlaces[] = {
    {".bdmv", {"BDMV", "BDMV/BACKUP"}},
    {".clpi", {"BDMV/CLIPINF", "BDMV/BACKUP/CLIPINF"}},
    {".mpls", {"BDMV/PLAYLIST", "BDMV/BACKUP/PLAYLIST"}},
    {".m2ts", {"BDMV/STREAM"}},
    {".jar", {"BDMV/JAR", "BDMV/BACKUP/JAR"}},
    {".bdjo", {"BDMV/BDJO", "BDMV/BACKUP/BDJO"}},
    {".crt", {"CERTIFICATE", "CERTIFICATE/BACKUP"}},
    {".jpg", {"BDMV/AUXDATA"}},
    {".txt", {"BDMV/AUXDATA"}},
    {".ttf", {"BDMV/AUXDATA"}},
    {".fontindex", {"BDMV/AUXDATA"}},
};
// Players expect these folders even if they are empty.
constexpr std::string_view kFolders[] = {
    "BDMV/AUXDATA", "BDMV/BACKUP/JAR",   "BDMV/BACKUP/BDJO", "BDMV/BACKUP/CLIPINF", "BDMV/BACKUP/PLAYLIST",
    "BDMV/BDJO",    "BDMV/CLIPINF",      "BDMV/JAR",         "BDMV/META",           "BDMV/PLAYLIST",
    "BDMV/STREAM",  "CERTIFICATE/BACKUP"};

// Goes down the path name by name and adds what is missing, so "BDMV/BACKUP/JAR" finds or creates
// three nested folders.
LDiscFileNode& FindOrAddFolder(LDiscFileNode& root, std::string_view path) {
    LDiscFileNode* folder = &root;
    while (!path.empty()) {
        const std::string_view name = TakeUntil(path, "/");
        path.remove_prefix(std::min<size_t>(path.size(), 1));
        const auto found = folder->children.find(name);
        folder = found == folder->children.end() ? folder->AddFolder(name) : found->get();
    }
    return *folder;
}

}  // namespace

MVDiscVideoObject& LBlurayAuthoringJob::GetTitle(int number) {
    constexpr int kMost = 99;
    // A number past the end adds just one title: if there are two, 7 gives the third. The deque
    // keeps references to earlier titles valid.
    const auto index = static_cast<size_t>(number < 1 || number > kMost ? 0 : number - 1);
    return index < titles_.size() ? titles_[index] : titles_.emplace_back();
}

void LBlurayAuthoringJob::CopyTitlesFrom(const LBlurayAuthoringJob& other) {
    // The copies are complete before titles_ is replaced, so a job can even copy from itself.
    // References from GetTitle become invalid.
    std::deque<LBlurayTitle> copies;
    for (const LBlurayTitle& title : other.titles_) {
        LBlurayTitle& copy = copies.emplace_back();
        copy.name = title.name;
        copy.format = title.format;
        copy.encodedLength = title.encodedLength;
    }
    titles_ = std::move(copies);
    menu = LBlurayTitle();
}

LBurnStatus LBlurayAuthoringJob::Author(LTaskContext& task) {
    switch (AuthorBluRayDisc(task)) {
        case LResult::Done: return {};
        case LResult::Cancelled: return {LBurnCode::Cancelled};
        default: return {LBurnCode::BlurayAuthoringFailed};
    }
}

LResult LBlurayAuthoringJob::AuthorBluRayDisc(LTaskContext& task) {
    task.SetStatusLine("Авторизация видео Blu-ray");
    // Has to come before the deletion. The folder must start empty, since ListFiles goes through
    // whatever it finds there.
    if (outputFolder.empty()) return LResult::Failed;
    DeleteFolderTree(outputFolder);
    CreateFolderTree(outputFolder, 0700);
    LResult result = EncodeTitles(task);
    // Returns here so that the message from encoding isn't replaced by the general one below.
    if (result != LResult::Done) return result;

    task.SetStatusLine("Сбор файловой системы Blu-ray");
    result = WriteBluRayFileSet() ? RenderMenu(task) : LResult::Failed;
    if (result == LResult::Done && !ListFiles()) result = LResult::Failed;
    if (result == LResult::Failed) error = "Не удалось создать Blu-ray файлы";
    return result;
}

// The encoder's settings keep the name and the start time of the last stream.
LResult LBlurayAuthoringJob::EncodeTitles(LTaskContext& task) {
    LOutputSettings settings;
    settings.SelectProfile(LOutputKind::M2ts, profile);
    settings.m2ts.ptsOffset = 0;
    int stream = 0;
    for (LBlurayTitle& title : titles_) {
        title.encodedLength = 0;
        for (LDiscClip& clip : title.clips) {
            // The numbers run on across titles, because the playlist names streams by their
            // position among all clips: after a title with two clips, the next one starts with
            // 00003.m2ts.
            settings.m2ts.path = JoinPath(outputFolder, FormatString("%05d", ++stream), ".m2ts");
            settings.SaveToProfile();
            clip.start = title.encodedLength;
            const LResult result = EncodeBluRayClip(task, title, clip, settings);
            if (result != LResult::Done) return result;
            title.encodedLength += clip.duration;
            // This offset runs on across titles, while encodedLength starts at 0 in each. If the
            // first title lasts 5000 ms, the first clip of the second has the offset 5000 and the
            // start 0.
            settings.m2ts.ptsOffset += clip.duration;
        }
    }
    settings.SaveToProfile();
    return LResult::Done;
}

// Gets a copy of the settings, so that the frame rate chosen for one title doesn't replace
// BySource for the next. Needs clip.start, and sets clip.duration, which EncodeTitles adds up.
LResult LBlurayAuthoringJob::EncodeBluRayClip(LTaskContext& task, LBlurayTitle& title, LDiscClip& clip,
                                              LOutputSettings settings) {
    LExportSession session;
    LSoundSource sound = clip.sound;
    if (clip.video) {
        session.video = clip.video;
    } else {
        OpenClipMediaFile(clip.path, session.video, sound);
    }
    // Players expect a sound stream, so it is silent.
    if (!sound->IsUsable()) sound = MakeFailedSoundSource(LSoundStatus::Working);
    // All clips of a title have the format of the first one.
    const LMediaVideoFormat& shown = clip.start == 0 ? session.video->GetFormat() : title.format;
    settings.m2ts.frameRateIndex = ChooseFormat(settings.m2ts.frameRateIndex, shown.frameRate);
    settings.m2ts.bdav = true;
    settings.m2ts.audioCodec = LCodec::BlurayPcm;  // the playlist expects this codec
    settings.resize = settings.changeFrameRate = true;
    settings.resizeType = 0;
    const LSize size = settings.m2ts.wideScreen ? kWide : kNarrow;
    settings.width = size.width;
    settings.height = size.height;

    const std::string& path = settings.m2ts.path;
    if (!BuildAudioConversionChain(task, session, sound, path, settings)) return LResult::Failed;
    // The writer has the format of the encoded video, not that of the source. Later clips of the
    // title and the playlists rely on it.
    title.format = session.videoWriter->GetFormat();
    session.chapters = &clip.chapters;
    const LResult result =
        EncodePump(task, session, "Кодирование " + (clip.path.empty() ? title.name : FileTitle(clip.path)));
    if (result == LResult::Failed) {
        error = session.videoWriter->GetStatus() == LMediaStatus::DiskFull
                    ? "Недостаточно места на диске, чтобы закодировать файл"
                    : "Ошибка при кодировании видео";
    }
    if (result != LResult::Done) return result;
    // The length that was really written, since the start of the next clip and the playlist times
    // are derived from it.
    clip.duration = session.writtenLength;
    return WriteClipInformation(task, path, title.format.frameRate, ChangeFileExtension(path, ".clpi"));
}

// The menu has a separate playlist. The first playlist is always needed, since the objects of the template play it.
bool LBlurayAuthoringJob::WriteBluRayFileSet() const {
    std::vector<LPlaylistClip> clips;
    // The first line of titles.txt is the number of titles, and a line with each name follows, so
    // line breaks in names become spaces. Titles without clips count, too.
    std::string names = std::to_string(titles_.size()) + '\n';
    for (const LBlurayTitle& title : titles_) {
        names += ReplaceChar(title.name, '\n', ' ') + '\n';
        for (const LDiscClip& clip : title.clips)
            clips.push_back({clip.duration, title.format.frameRate, clip.chapters.GetTimes()});
    }
    const bool hasMenu = !menu.GetPages().empty();
    // WriteMoviePlaylist refuses an empty list, so a disc without clips fails here.
    if (!WriteWholeFile(JoinPath(outputFolder, "titles.txt"), names) ||
        !WriteMoviePlaylist(clips, JoinPath(outputFolder, "00000.mpls")) ||
        (hasMenu && !WriteMoviePlaylist(clips, JoinPath(outputFolder, "01000.mpls")))) {
        return false;
    }
    const std::string resources = JoinPath(GetResourcesFolder(), "bdmv");
    const auto hasFile = [&](const char* name) { return FileExists(JoinPath(resources, name)); };
    // Both files are checked by name, since copying the folder wouldn't show that one is missing.
    return hasFile("index.bdmv") && hasFile("MovieObject.bdmv") && CopyFolderTree(resources, outputFolder);
}

// All pages are written into the same file, so the last one becomes the background of the menu.
LResult LBlurayAuthoringJob::RenderMenu(LTaskContext& task) const {
    const std::deque<MVBluRayMenuPage>& pages = menu.GetPages();
    if (!pages.empty()) task.SetStatusLine("Создание системы меню...");
    for (size_t i = 0; i < pages.size(); ++i) {
        if (task.ShouldStop()) return LResult::Cancelled;
        task.SetStatusLine(FormatString("Страница %d из %d", i + 1, pages.size()), 1);
        if (!pages[i].RenderToFile(JoinPath(outputFolder, "Background.jpg"))) return LResult::Failed;
    }
    // Asks again, since a stop during the last page would otherwise go unnoticed.
    return task.ShouldStop() ? LResult::Cancelled : LResult::Done;
}

bool LBlurayAuthoringJob::ListFiles() {
    // Starts afresh, so that a second run doesn't list the files twice.
    compilation.ResetTree();
    for (const std::string_view folder : kFolders) FindOrAddFolder(compilation.Root(), folder);
    for (LDirectoryIterator entry(outputFolder); entry.Next();) {
        const std::string& name = entry.Name();
        // id.bdmv belongs to the certificates, so it is treated like a .crt file and not like the
        // other .bdmv files.
        const std::string extension = name == "id.bdmv" ? ".crt" : MakeLowerCase(PathExtension(name));
        const auto* const place = std::ranges::find(kPlaces, extension, &FilePlace::extension);
        if (entry.IsFolder() || place == std::end(kPlaces)) continue;
        for (const std::string_view folder : place->folders) {
            // Both folders get the file from the same path, so 00001.clpi is on the disc twice: in
            // CLIPINF and in its backup.
            if (!folder.empty() && !FindOrAddFolder(compilation.Root(), folder).AddFile(entry.Path())) return false;
        }
    }
    return true;
}
