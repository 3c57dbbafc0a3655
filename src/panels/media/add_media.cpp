/*
 * Brings files into the project as objects and replaces the files of existing ones. Chosen files
 * and requests from elsewhere meet in AddFiles, which sends drawings to ImportSvg and the rest
 * through AddFileList, where Load reads them, TellWhatFailed reports problems and
 * InsertLoadedMedia places the objects. Loading is finished before an MVEdit is opened, so a
 * failed load leaves no edit behind. FindMissingFiles works without an MVEdit: it changes the
 * project directly and registers the same change for undo.
 */
#include "panels/media/add_media.h"

#include <algorithm>
#include <cmath>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/usage.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/conditions.h"
#include "editor/edit.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_scenes.h"
#include "editor/slides/slides.h"
#include "editor_dialogs/file_source.h"
#include "editor_dialogs/media_file_types.h"
#include "editor_dialogs/missing_files.h"
#include "editor_dialogs/raw_sound_options.h"
#include "panels/media/passing_files.h"
#include "project/project_items.h"
#include "svg/import.h"

namespace {

// Keys of the settings
constexpr char kOffersSound[] = "EnablePlaybackModeDialog";
constexpr char kFolder[] = "AddFilesToProjectDefaultFolder";

std::string GetFilesFolder() { return ReadSetting("Settings", kFolder, GetUserFolder(LUserFolder::Pictures)); }

constexpr char kChooseFiles[] = "Выберите файлы для добавления в проект";
constexpr int64_t kLeastDuration = 5000;  // in milliseconds, for a composition that is created for the files

int64_t GetLongest(const std::vector<std::unique_ptr<MVMediaSource>>& items) {
    // Starts from the least duration: a single file of 3000 ms gives 5000, while one of 8000 gives
    // 8000.
    int64_t longest = kLeastDuration;
    for (const auto& item : items) longest = std::max(longest, item->duration);
    return longest;
}

bool IsVideoOrSound(const MVObject& object) {
    return object.Type() == MVNodeType::VideoObject || object.Type() == MVNodeType::SoundObject;
}

// Pictures are one unit wide. Those that don't fit into the composition, such as upright photos, become smaller.
void ShowWhole(MVObject& object, double aspect) {
    const MVRectangle bounds = object.GetBoundsAtTime(0);
    // The composition is one unit high and aspect units wide. At 16:9, a picture of 1 x 2 units
    // gets min(1, 1.78, 0.5) = 0.5. The leading 1.0 keeps small pictures from being enlarged.
    const double scale = std::min({1.0, aspect / bounds.width(), 1 / bounds.height()});
    object.GetTransform().GetScale().constant = {scale, scale};
}

bool IsSmallPicture(const MVObject& object) {
    const LSize size = object.GetSourceFormat().GetSize();
    // Both limits must hold, so an upright picture of 720 x 1280 doesn't count as small.
    return object.Type() == MVNodeType::ImageObject && size.width <= 1280 && size.height <= 720;
}

// Small pictures that are added together keep their proportions to each other: they may be the parts of a figure.
void ChooseSizes(const std::vector<std::unique_ptr<MVObject>>& objects, double aspect) {
    // The width of one source pixel in the composition. A picture 400 pixels wide that fills one
    // unit at scale 1 gives 0.0025.
    const auto getPixelSize = [](const MVObject& object) {
        const double scale = object.GetTransform().GetScale().constant.x;
        return object.GetBoundsAtTime(0).width() * scale / object.GetSourceFormat().GetSize().width;
    };
    // The smallest pixel must be known before a scale is changed, hence two loops. Large pictures
    // and other objects are merely fitted and don't take part.
    double smallest = HUGE_VAL;
    for (const auto& object : objects) {
        ShowWhole(*object, aspect);
        if (IsSmallPicture(*object)) smallest = std::min(smallest, getPixelSize(*object));
    }
    for (const auto& object : objects) {
        if (!IsSmallPicture(*object)) continue;
        MVPoint& scale = object->GetTransform().GetScale().constant;
        // The factor is at most 1, so the pictures still fit. Widths of 1000 and 200 pixels, both
        // shown one unit wide, have pixels of 0.001 and 0.005; the second picture is scaled by 0.2
        // and becomes a fifth as wide as the first.
        scale = scale * (smallest / getPixelSize(*object));
    }
}

}  // namespace

std::string MakeFreeObjectName(const MVSourceComposition& composition, const std::string& name) {
    const auto isTaken = [&](const std::string& wanted) {
        return std::ranges::any_of(composition.Objects(),
                                   [&](const MVObject& object) { return object.GetName() == wanted; });
    };
    std::string found = name;
    // The number is appended to the original name: with "a" and "a(1)" taken, the result is
    // "a(2)". The name isn't reserved, so the object must be inserted before a name is made for
    // the next one.
    for (int number = 1; isTaken(found); ++number) found = FormatString("%s(%d)", name, number);
    return found;
}

std::vector<MVCommand> MVAddMedia::ListCommands() {
    // The commands keep this, so they mustn't outlive the object.
    const auto choose = [this](MVEditorSession&) { ChooseFiles(); };
    return {
        {.id = kCmdLoadMedia, .run = choose},
        {.id = kCmdAddMediaObject, .run = choose},
        {.id = kCmdImportDrawing, .isEnabled = HasComposition, .run = [this](MVEditorSession&) { ChooseDrawing(); }}};
}

void MVAddMedia::ChooseFiles() {
    LFilePanel panel{.title = kChooseFiles, .folder = GetFilesFolder(), .types = GetMediaFileTypes()};
    // Adds drawings to the first type of the list. AddFiles sorts them out again by their
    // extension.
    panel.types[0].patterns += ";*.svg";
    std::vector<std::string> paths;
    if (!ShowOpenPanel(&window_, panel, paths)) return;
    WriteSetting("Settings", kFolder, panel.folder);
    for (const std::string& path : paths) {
        if (EqualNoCase(PathExtension(path), ".jp2")) IncrementUsageCounter("jploadfile");
    }
    AddFiles({paths});
}

void MVAddMedia::ChooseDrawing() {
    LFilePanel panel{.title = kChooseFiles,
                     .folder = GetFilesFolder(),
                     .types = {{"Scalable Vector Graphics Image(*.svg)", "*.svg"}},
                     .extension = "svg"};
    std::string path;
    if (!ShowOpenFileDialog(&window_, panel, path)) return;
    WriteSetting("Settings", kFolder, panel.folder);
    ImportSvg(path);
}

void MVAddMedia::AddFiles(const editor::AddFiles& files) {
    // A copy, so that the slide and the flags go along with the media. The drawings are imported
    // afterwards, one edit for each, so the order between media and drawings isn't kept.
    editor::AddFiles media = files;
    const auto isDrawing = [](const std::string& path) { return EqualNoCase(PathExtension(path), ".svg"); };
    std::erase_if(media.paths, isDrawing);
    if (!media.paths.empty()) AddFileList(std::move(media));
    for (const std::string& path : files.paths) {
        if (isDrawing(path)) ImportSvg(path);
    }
}

void MVAddMedia::AddFileList(editor::AddFiles files) {
    CopyPassingFiles(session_, window_, files.paths);
    const Items items = Load(files.paths, "Добавление файлов в проект");
    // Comes before the check for an empty list, so that the reasons are also shown if nothing
    // could be loaded.
    TellWhatFailed();
    if (items.empty()) return;
    const auto isPicture = [](const auto& item) { return item->Type() != MVNodeType::AudioItem; };
    // Must be found before files.slide is filled in below: a photo takes the place of a deleted
    // one only if the caller named no slide and at least one file isn't a sound.
    const bool mayExchange = !files.slide && std::ranges::any_of(items, isPicture);
    const auto deleted = mayExchange ? FindDeletedPhoto(session_) : nullptr;
    if (!files.slide) files.slide = FindPlaceOfDeleted(session_);
    MVEdit edit(session_, "Добавить файл в проект");
    if (showBin) {
        // The bin gets the files in a step of its own and is shown before InsertLoadedMedia, which
        // may still ask questions.
        AddToBin(edit, items);
        edit.Step();
        showBin();
    }
    InsertLoadedMedia(edit, items, files, deleted.get());
}

void MVAddMedia::ReplaceObjectSource(MVSerial serial) {
    // The object is looked up by its serial each time, because it may disappear while a dialog or
    // the loading is waiting. A pointer from before that could be dangling.
    const auto find = [&] { return session_.FindObject(serial); };
    const auto* const source = find() ? dynamic_cast<const MVMediaSource*>(find()->GetSource()) : nullptr;
    const auto path = source ? RunFileSourceDialog(&window_, find()->GetName(), *source) : std::nullopt;
    if (!path) return;
    std::vector<std::string> paths = {*path};
    CopyPassingFiles(session_, window_, paths);
    const Items items = Load(paths, "Добавление файла в проект");
    TellWhatFailed();
    MVObject* const object = find();
    if (items.empty() || !object) return;
    // Sounds can replace only sounds, and pictures or videos only objects that aren't sounds. The
    // message appears if just one of the two sides is a sound.
    if ((items[0]->Type() == MVNodeType::AudioItem) != (object->Type() == MVNodeType::SoundObject)) {
        return ShowMessage(&window_, "Несоответствие типа файла.");
    }
    MVEdit edit(session_, "Заменить источник файла объекта");
    AddToBin(edit, items);
    edit.KeepOnSlide(*object);
    ReplaceFile(session_, edit, *object, *items[0]);
}

void MVAddMedia::FindMissingFiles() {
    MVProject& project = session_.GetProject();
    // Asks again for as long as files are missing, so one pass may find a part of them. It ends
    // when nothing is missing, the user gives no answer, or none of the given files can be loaded.
    for (;;) {
        const std::vector<std::string> missing = ListMissingMedia(project);
        const auto found = missing.empty() ? std::nullopt : RunMissingFilesDialog(&window_, missing);
        if (!found || found->empty()) return;
        std::vector<std::string> paths;
        for (const auto& [before, now] : *found) paths.push_back(now);
        Items items = Load(paths, "Загрузка файлов");
        TellWhatFailed();
        if (items.empty()) return;
        // Shared, because the functions kept for undo below still need the files after this pass.
        const std::vector<std::shared_ptr<MVMediaSource>> files(std::make_move_iterator(items.begin()),
                                                                std::make_move_iterator(items.end()));
        bool fits = true;
        for (const auto& [before, now] : *found) {
            // Load has removed the failed paths, so paths and files have matching indices. If x
            // loads and y fails, paths is {x}: y isn't found, its place is 1, and the check
            // against the size of 1 skips it.
            const auto place = static_cast<size_t>(std::ranges::find(paths, now) - paths.begin());
            if (place >= files.size()) continue;
            // Holds copies of the path and the file, as it is called again after the loop has
            // ended.
            const auto replace = [path = before, file = files[place]](MVProject& state) {
                return ReplaceMediaFile(state, path, *file);
            };
            // With &= the replacement runs even after an earlier one didn't fit; && would skip it.
            fits &= replace(project);
            session_.KeepThroughUndo([replace, path = before](MVProject& state) {
                if (!FileExists(path)) replace(state);  // else it is back, and other objects may show it now
            });
        }
        session_.SetModified(true);
        session_.KeepForRecovery();
        session_.Notify({MVChange::Structure});
        if (!fits) ShowMessage(&window_, "Несоответствие типа файла.");
    }
}

MVAddMedia::Items MVAddMedia::Load(std::vector<std::string>& paths, const char* title) {
    Items items;
    MVManagerMediaFile& files = session_.GetMediaFiles();
    // Asks about the encoding before the task starts. A file whose question is cancelled is
    // dropped without an error, and one with a new answer is forgotten by the manager, so that
    // what it held before isn't used again.
    std::erase_if(paths, [&](const std::string& path) {
        const LRawSoundAnswer answer = AskHowSoundIsEncoded(&window_, path);
        if (answer == LRawSoundAnswer::Chosen) files.Forget(path);
        return answer == LRawSoundAnswer::Cancelled;
    });
    // The report is shared by the whole session. Clearing it here limits TellWhatFailed to this
    // load, so call that before the next Load.
    files.ClearReport();
    const LResult result = RunTask(&window_, {.title = title, .delay = kWaitDelay},
                                   [&](LTaskContext& task) { return files.LoadFiles(task, paths, items); });
    // A load that was stopped or failed gives nothing, even if some files had been read.
    if (result != LResult::Done) items.clear();
    // Keeps the paths in step with the items, which FindMissingFiles relies on.
    std::erase_if(paths, [&](const std::string& path) { return files.GetReport().contains(path); });
    return items;
}

void MVAddMedia::TellWhatFailed() {
    std::string text;
    for (const auto& [path, reason] : session_.GetMediaFiles().GetReport())
        text += GetFileName(path) + ": " + reason + "\n";
    if (!text.empty()) ShowError(&window_, text);
}

void MVAddMedia::AddToBin(MVEdit& edit, const Items& items) {
    for (const auto& item : items) edit.ChangeProject().mediaBin.Add(item->path);
}

std::vector<std::unique_ptr<MVObject>> MVAddMedia::CreateObjects(const Items& items, int64_t& duration) {
    std::vector<std::unique_ptr<MVObject>> objects;
    const bool isSlideShow = session_.showsStoryboard;  // which is as long as its slides
    std::optional<Answer> forAll;
    for (const auto& item : items) {
        std::unique_ptr<MVObject> object = item->CreateObject();
        // Slide shows are exempt from the question. The duration is both input and output: it
        // grows when the user lengthens the composition, and later files are compared with the new
        // value.
        if (!isSlideShow && IsVideoOrSound(*object) && object->duration > duration) {
            const Answer answer = forAll ? *forAll : AskAboutLongMedia(object->GetName(), forAll);
            if (answer == Answer::Cancel) break;  // the files before it are still added
            if (answer == Answer::MakeCompositionLonger) duration = object->duration;
            // Cuts the object, or changes nothing if the duration was just raised to it. With 10 s
            // and videos of 12 s and 20 s, lengthening for both gives 12 s and then 20 s, while
            // cutting makes both 10 s.
            object->duration = duration;
        }
        objects.push_back(std::move(object));
    }
    for (const auto& object : objects) {  // images last as long as the composition, also if a later file made it longer
        if (!isSlideShow && !IsVideoOrSound(*object)) object->duration = duration;
    }
    return objects;
}

void MVAddMedia::InsertLoadedMedia(MVEdit& edit, const Items& items, const editor::AddFiles& files,
                                   const MVDeletedPhoto* deleted) {
    const bool isSlideShow = session_.showsStoryboard;
    // Without a composition, the one created below is made long enough for the longest file from
    // the start.
    int64_t duration = session_.GetComposition() ? session_.GetComposition()->duration : GetLongest(items);
    std::vector<std::unique_ptr<MVObject>> objects = CreateObjects(items, duration);  // before anything changes
    if (objects.empty()) return;
    AddToBin(edit, items);
    // Must be determined now, since the objects are moved away below and leave null pointers.
    const bool hasSound = std::ranges::any_of(objects, [](const auto& object) { return object->HasSound(); });
    if (!session_.GetComposition()) {
        const std::string name = FormatString("%s Композиция", objects.front()->GetName());
        AddActiveComposition(edit.ChangeProject(),
                             std::make_unique<MVSourceComposition>(name, LAspectRatio{16, 9}, duration));
    }
    MVSourceComposition& composition = edit.ChangeComposition();
    if (!isSlideShow && duration > composition.duration)
        SetCompositionDuration(session_.GetProject(), composition, duration);
    if (!isSlideShow) ChooseSizes(objects, composition.GetAspect());
    composition.ClearSelection();
    std::optional<double> firstSlide;  // the start of the first new one, which is shown
    std::optional<size_t> next = files.slide;
    std::span<std::unique_ptr<MVObject>> added = objects;
    for (auto& object : objects) object->selected = !isSlideShow;  // selects only what is visible; most slides aren't
    if (deleted) {
        // Moves the pictures before the sounds, each kind in its old order, so that a picture
        // comes first and takes the deleted photo's place.
        std::ranges::stable_partition(objects, [](const auto& object) { return !IsSound(*object); });
        objects[0]->SetName(MakeFreeObjectName(composition, objects[0]->GetName()));
        firstSlide = GetSlideStart(ExchangePhoto(session_, edit, *deleted, std::move(objects[0])));
        // The first object is already in the composition and its pointer is empty, so the rest of
        // the method works with those behind it.
        added = added.subspan(1);
        // Listed after the exchange, because the slides may have changed with it. The remaining
        // files go behind the group of the exchanged photo; no value for next means that no slide
        // follows.
        const std::vector<MVSlide> slides = ListSlides(composition);
        const size_t own = FindSlideAtTime(slides, *firstSlide);
        const size_t behind = GroupSlides(ListPages(composition, slides))[own].last;  // a fade is a slide, too
        next = behind < slides.size() ? std::optional(behind) : std::nullopt;
    }
    const auto isVoice = [](const auto& object) { return IsSound(*object) && IsTold(*object); };
    // Recorded sounds count as words, and so do files put on a slide if they are voices
    // throughout. An empty list passes this test too, but then nothing is left to place.
    const bool areWords = files.areRecorded || (files.isOnSlide && std::ranges::all_of(added, isVoice));
    if (isSlideShow && !deleted) edit.KeepMedia(added, next, areWords);
    const size_t place =
        isSlideShow && !added.empty() ? PlaceOnSlides(session_.GetProject(), composition, added, next, areWords) : 0;
    const auto picture = std::ranges::find_if_not(added, [](const auto& object) { return IsSound(*object); });
    // Read before the loop below moves the objects out.
    if (isSlideShow && !firstSlide && picture != added.end()) firstSlide = GetSlideStart(**picture);
    for (auto& object : added) {
        // Named right before it is inserted, so that the next search sees it: two files called "a"
        // become "a" and "a(1)". The index stays the same, so outside a slide show files a, b, c
        // end up as children in the order c, b, a.
        object->SetName(MakeFreeObjectName(composition, object->GetName()));
        composition.InsertChild(place, std::move(object));
    }
    // Ends the edit before the current time and the selection are set, and before the question
    // about sound is opened.
    edit.End();
    if (firstSlide) {
        session_.SetCurrentTime(FindSeenTime(composition, *firstSlide));
        KeepSelected(session_);  // in the storyboard, Delete takes the new slide
    }
    if (hasSound) OfferToHearSound();
}

void MVAddMedia::OfferToHearSound() {
    MVPlayback& playback = session_.GetPlayback();
    const bool isHeard = playback.mode == MVPlaybackMode::RealTime || playback.mode == MVPlaybackMode::FromMemory;
    // Says nothing if the mode already plays sound, or if the user has turned the question off.
    if (isHeard || !ReadSettingBool("Settings", kOffersSound, true)) return;
    LMessageBox question{
        .message = "Добавлены звуковые объекты",
        .detail =
            "Некоторые из добавленных объектов имеют звук. Чтобы слышать звук во время предварительного "
            "просмотра, необходимо переключить режим воспроизведения в режим реального времени. Вы хотите сделать "
            "это сейчас?",
        .buttons = {"Включить режим воспроизведения в реальном времени", "Сохранить режим покадрового воспроизведения"},
        .checkText = "Больше не показывать этот диалог"};
    const bool isWanted = question.DoModal(&window_) == 1;
    // Kept with whichever button was pressed, so declining once with the check mark set also ends
    // the questions.
    if (question.checked) WriteSetting("Settings", kOffersSound, "0");
    if (!isWanted) return;
    // Playback is stopped before its mode changes, and listeners are told after the new mode is
    // set.
    playback.Stop();
    playback.mode = MVPlaybackMode::RealTime;
    playback.stateChanged.Notify();
}

void MVAddMedia::ImportSvg(const std::string& path) {
    // It stays outside the project until the edit below, so a failed import leaves the project
    // without a new composition.
    std::unique_ptr<MVSourceComposition> made;  // used if the project has no composition
    if (!session_.GetComposition()) made = MakeComposition(session_.GetProject());
    std::vector<std::unique_ptr<MVObject>> objects;
    const LResult result =
        RunTask(&window_, {.title = "Загрузка svg файла", .delay = kWaitDelay}, [&](LTaskContext& task) {
            task.SetStatusLine("Добавление SVG объектов");
            const LResult imported = ImportSvgDrawing(task, path, made ? *made : *session_.GetComposition(), objects);
            if (imported != LResult::Done) return imported;
            for (const auto& object : objects) {  // shows the drawing's file as the thumbnail of its objects
                const auto* picture = As<MVMediaSource>(object->GetSource());
                // The result isn't checked: without a thumbnail the drawing is still imported.
                if (picture) session_.GetMediaFiles().LoadFile(task, picture->path);
            }
            return imported;
        });
    if (result == LResult::Failed) ShowError(&window_, FormatString("Не удалось загрузить рисунок: %s", path));
    if (result == LResult::Done && objects.empty()) {
        ShowError(&window_, FormatString("В рисунке нет ничего видимого: %s", path));
    }
    // The last condition covers a composition that was there at the start but has gone by the end
    // of the task.
    if (objects.empty() || result != LResult::Done || !(made || session_.GetComposition())) return;

    MVEdit edit(session_, "SVG объекты добавлены");
    if (made) AddActiveComposition(edit.ChangeProject(), std::move(made));
    MVSourceComposition& composition = edit.ChangeComposition();
    composition.ClearSelection();
    // Plain pointers for PutOnSlide, which needs the objects before the composition takes them
    // over in the loop below.
    std::vector<MVObject*> added;
    for (const auto& object : objects) added.push_back(object.get());
    PutOnSlide(session_, added);
    for (auto& object : objects) composition.InsertChild(0, std::move(object));
}

MVAddMedia::Answer MVAddMedia::AskAboutLongMedia(const std::string& name, std::optional<Answer>& forAll) {
    LMessageBox question{.message = "Длинный медиафайл",
                         .detail = FormatString("\"%s\"\nМедиа длиннее, чем продолжительность композиции. Вы хотите "
                                                "увеличить продолжительность композиции или обрезать медиа-объект?",
                                                name),
                         .buttons = {"Сделать композицию длиннее", "Отмена", "Обрезать объект"},
                         .checkText = "Применить ко всем"};
    const int button = question.DoModal(&window_);
    // Buttons count from 1 in the order of the list above. Anything but the first and the third
    // means Cancel, so a new button must be added here as well.
    const Answer answer = button == 1   ? Answer::MakeCompositionLonger
                          : button == 3 ? Answer::CutObject
                                        : Answer::Cancel;
    // CreateObjects then uses this answer for the remaining files without asking.
    if (question.checked) forAll = answer;
    return answer;
}
