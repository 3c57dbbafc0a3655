/*
 * Records sound from an input device into a wave file and hands the finished file to the project.
 * Record opens a file when none is in use, and otherwise goes on writing into the paused one.
 * EndRecording completes the file and puts its path aside, and HandOver then sends it on, either
 * after Stop or after the dialog has closed. While a recording lasts, its path is also kept in the
 * settings, so that OfferInterruptedRecording can find the file if the program ended too early.
 */
#include "panels/record/record_audio_dialog.h"

#include <optional>

#include <unistd.h>

#include "audio/files/wave.h"
#include "audio/record/recorder.h"
#include "controls/painted/level_meter.h"
#include "controls/text/db_edit.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "editor/command_ids.h"
#include "editor/messages.h"
#include "editor_dialogs/inline_value_edit.h"
#include "gui/paint/picture_ids.h"
#include "gui/system_services.h"
#include "gui/windows/dialog.h"
#include "platform/desktop.h"
#include "platform/look.h"

namespace {

enum Control {
    kRecord = 7010,
    kPause,
    kStop,
    kTime,
    kMeter,
    kDeviceLabel = 7030,
    kDevice,
    kChannelLabel,
    kChannel,
    kMixer = 7035,
    kGain,
    kNameLabel,
    kName,
    kFolderLabel,
    kFolder,
    kBrowse,
    kFrame,
};
// Enabled only while idle, since the file and the device are settled when a recording begins and
// stay the same when it is resumed.
constexpr int kSettingControls[] = {kDeviceLabel, kDevice, kChannelLabel, kChannel, kMixer, kGain,
                                    kNameLabel,   kName,   kFolderLabel,  kFolder,  kBrowse};

constexpr LWindowControls::ToolTip kToolTips[] = {
    {kPause, "Пауза"},
    {kStop, "Стоп"},
    {kDevice, "Устройство захвата звука"},
    {kChannel, "Входной канал. По умолчанию это Windows Record Mixer"},
    {kMixer, "Настроить параметры звука в Windows Record Mixer"},
    {kGain, "Перетащите серую полосу для настройки громкости. Значение по умолчанию 0dB"},
    {kName, "Имя файла рассказа"},
    {kFolder, "Папка для хранения файлов рассказа"},
    {kBrowse, "Выбрать папку"},
};

constexpr char kDeviceSection[] = "Settings", kDeviceKey[] = "RecordDevice", kChannelKey[] = "RecordDeviceChannel",
               kGainKey[] = "RecordVolume";
constexpr char kFileSection[] = "RecordAudioDialog", kNameKey[] = "AudioFileName", kFolderKey[] = "SaveToFolder";
constexpr char kRunningKey[] = "RunningRecording";  // the path of the file, as long as the recording lasts
constexpr char kUsualName[] = "Мое аудио", kExtension[] = ".wav";

constexpr char kCannotStart[] =
    "Невозможно начать запись. Убедитесь, что микрофон (или другое устройство захвата звука) подключен.";

constexpr int kSampleRate = 44100, kChannels = 2, kBits = 16;
constexpr int kLoudestGain = 127;  // in decibels, in both directions

constexpr double kWidth = 600, kHeight = 518, kMeterHeight = 64, kButtonSize = 48, kRowHeight = platform::look::kHeight;

class MVRecordAudioDialog : public LDialog, private LSoundRecorderNotify {
public:
    using AddRecording = std::function<void(const std::string& path)>;
    explicit MVRecordAudioDialog(AddRecording add) : add_(std::move(add)) {}

    void HandOver();  // adds the finished recording to the project, if there is one

protected:
    void Build() override;
    void TearDown() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    // Confirming does the same as closing: name and folder are stored.
    bool OnOK() override { return CanCancel(); }
    bool CanCancel() override;
    void ShowHelp() override { OpenHelpTopic("content_recordaudio"); }

private:
    enum class State { Idle, Recording, Paused };
    State GetState() const;

    void BuildLayout();
    void FillDeviceList();
    void FillInputChannelList(int selected);
    LSoundRecordDevice ReadRecordDevice() const;
    void KeepDeviceChoice();
    void ApplyGain();

    void SetKeyboard(int button);
    void Record();
    bool CreateFile();
    void EndRecording();
    std::string ChooseFile();  // "" if no file can be created
    bool ChooseName(std::string& name);
    std::string GetChosenFolder() const;
    bool ChooseFolder(std::string& folder);

    void OnRecordingStarted() override { meter_.ResetLevels(); }
    void OnRecordingStopped() override;
    void OnRecordPosition(int64_t milliseconds) override;
    void OnRecordLevels(const LDBMultiChannel& levels) override;

    const AddRecording add_;
    LLevelMeterControl meter_;
    // Writes into the file of the current recording, which may be paused.
    LSoundWriterRef writer_ = MakeNullSoundWriter();
    std::string path_;     // the file of the current recording
    std::string ended_;    // the file of the previous recording, until it is added to the project
    bool isWhole_ = true;  // false if the previous recording is incomplete
    std::optional<platform::KeepAwake> keepAwake_;
    // Declared last, so it is destroyed first, while the writer and the meter it works with still
    // exist.
    LSoundRecorder recorder_{this};
};

// Building

void MVRecordAudioDialog::Build() {
    CreateGroupBox(kFrame, "");
    CreateButton(kRecord, "", {.image = LPicture::StartRecording});
    CreateButton(kPause, "", {.image = LPicture::PauseRecording});
    CreateButton(kStop, "", {.image = LPicture::StopRecording});
    CreateStaticText(kTime, ReadSetting("Settings", "TimeFormat", "0:00:00.0"),
                     {.align = LStaticTextFormat::Right, .valign = LStaticTextFormat::Middle});
    meter_.Attach(*this, kMeter);

    CreateStaticText(kDeviceLabel, "Захват из:");
    CreatePullDownList(kDevice);
    CreateStaticText(kChannelLabel, "Входной канал:");
    CreatePullDownList(kChannel);
    CreateButton(kMixer, "Windows Record Mixer...");
    CreateDBEdit(kGain);
    FindControl<LDBEdit>(kGain)->SetRange(-kLoudestGain, kLoudestGain);
    // The stored number may lie outside the range of the control, so it is clamped: 200 becomes
    // 127.
    SetDBEditValue(kGain, std::clamp(ReadSettingInt(kDeviceSection, kGainKey, 0), -kLoudestGain, kLoudestGain));

    FillDeviceList();

    CreateStaticText(kNameLabel, "Имя аудиофайла:");
    CreateEdit(kName);
    SetControlText(kName, ReadSetting(kFileSection, kNameKey, kUsualName));
    CreateStaticText(kFolderLabel, "Сохранить в:");
    CreateEdit(kFolder);
    SetControlText(kFolder, ReadSetting(kFileSection, kFolderKey, GetUserFolder(LUserFolder::Music)));
    CreateButton(kBrowse, "...");
    CreateCancelButton("Закрыть");
    CreateHelpButton();
    SetToolTips(kToolTips);
    BuildLayout();
    CenterOnParent();
}

void MVRecordAudioDialog::BuildLayout() {
    double labelWidth = 0;
    // The widest label sets the width for all labelled rows, so that their fields begin at the
    // same place.
    for (const int id : {kDeviceLabel, kChannelLabel, kNameLabel, kFolderLabel})
        labelWidth = std::max(labelWidth, GetControlTextWidth(id));
    const LLayoutSize label{labelWidth, kRowHeight, 0, 0}, field{.height = kRowHeight, .verticalWeight = 0},
        button{kButtonSize, kButtonSize, 0, 0};

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddGroupBox(kFrame).AddLayoutItemsWithGaps(
        {{kRecord, button}, {kPause, button}, {kStop, button}, {kTime, {.height = kButtonSize, .verticalWeight = 0}}});
    const auto addGap = [&] { rows.AddSpacer({.height = kRowGap, .verticalWeight = 0}); };
    addGap();
    rows.AddControl(kMeter, {.height = kMeterHeight});
    const auto addRow = [&](std::initializer_list<LGUILayoutTable::ControlCell> cells) {
        addGap();
        rows.AddTable({.verticalWeight = 0}).AddLayoutItemsWithGaps(cells);
    };
    addRow({{kDeviceLabel, label}, {kDevice, field}});
    addRow({{kChannelLabel, label}, {kChannel, field}, {kMixer, {GetButtonWidth(kMixer), kRowHeight, 0, 0}}});
    addRow({{kGain, field}});
    addRow({{kNameLabel, label}, {kName, field}});
    addRow({{kFolderLabel, label}, {kFolder, field}, {kBrowse, {UnitX(5), kRowHeight, 0, 0}}});
    table->AddDialogButtons({.ok = false, .help = true});
    SetLayout(std::move(table));
}

// Selects the stored device, or the default input device if the stored one is not found. Nothing
// is written to the settings here, so the earlier choice comes back once the device is connected
// again. CreateFile calls this a second time when there was no device.
void MVRecordAudioDialog::FillDeviceList() {
    LSoundRecordDevice device =
        ParseRecordDevice(ReadSetting(kDeviceSection, kDeviceKey), ReadSettingInt(kDeviceSection, kChannelKey, 0));
    if (device.device < 0) device = GetDefaultInputDevice();
    ClearPullDownList(kDevice);
    AddPullDownItems(kDevice, EnumerateInputDevices());
    SetPullDownSelection(kDevice, device.device);
    FillInputChannelList(device.channel);
}

// The channels are those of the device selected in the other list, so that selection has to be
// made first.
void MVRecordAudioDialog::FillInputChannelList(int selected) {
    ClearPullDownList(kChannel);
    AddPullDownItems(kChannel, ListInputChannels(GetPullDownSelection(kDevice)));
    SetPullDownSelection(kChannel, selected);
}

// Looks the device up by its text and not by its position in the list. CreateFile takes a negative
// device in the result to mean that there is none.
LSoundRecordDevice MVRecordAudioDialog::ReadRecordDevice() const {
    return ParseRecordDevice(GetPullDownText(kDevice), GetPullDownSelection(kChannel));
}

// Keeps only what the user picks: the list shows another device while the chosen one is unplugged.
void MVRecordAudioDialog::KeepDeviceChoice() {
    WriteSetting(kDeviceSection, kDeviceKey, GetPullDownText(kDevice));
    // Without a selection the index is negative; channel 0 is stored then.
    WriteSettingNumber(kDeviceSection, kChannelKey, std::max(GetPullDownSelection(kChannel), 0));
}

// The gain belongs to one channel of one device. It must be applied again whenever either of them
// changes, which OnCommand and CreateFile do.
void MVRecordAudioDialog::ApplyGain() {
    const LSoundRecordDevice device = ReadRecordDevice();
    SetInputChannelGain(GetInputDeviceUID(device), device.channel, static_cast<LdB>(GetDBEditValue(kGain)));
}

// Closing the dialog during a recording ends it here. The path then waits in ended_ until
// RunRecordAudioDialog calls HandOver.
void MVRecordAudioDialog::TearDown() {
    EndRecording();
    WriteSettingNumber(kDeviceSection, kGainKey, GetDBEditValue(kGain));
}

// Never refuses; it serves to store the name and the folder. An empty name is replaced, so that
// the field is not blank the next time.
bool MVRecordAudioDialog::CanCancel() {
    const std::string name = GetEditText(kName);
    WriteSetting(kFileSection, kFolderKey, GetEditText(kFolder));
    WriteSetting(kFileSection, kNameKey, name.empty() ? kUsualName : name);
    return true;
}

// Commands

MVRecordAudioDialog::State MVRecordAudioDialog::GetState() const {
    if (recorder_.IsRunning()) return State::Recording;
    // A file without a running recorder means a pause. CreateFile sets path_ and EndRecording
    // empties it, so the state needs no variable of its own that could disagree.
    return path_.empty() ? State::Idle : State::Paused;
}

// In a pause both Record and Stop are enabled: the first goes on with the same file, the second
// completes it.
void MVRecordAudioDialog::UpdateControls() {
    const State state = GetState();
    EnableControl(kRecord, state != State::Recording);
    EnableControl(kPause, state == State::Recording);
    EnableControl(kStop, state != State::Idle);
    for (const int id : kSettingControls) EnableControl(id, state == State::Idle);
    SetToolTip(kRecord, state == State::Paused ? "Возобновить запись" : "Запись");
}

// Puts the keyboard focus on the button, so that the space bar pauses and resumes the recording.
void MVRecordAudioDialog::SetKeyboard(int button) { GetNativeWindow()->setFocus(FindControl(button)); }

void MVRecordAudioDialog::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kRecord: return Record();
        // Stops only the recorder. The writer and path_ stay, which makes this a pause, and
        // OnRecordingStopped then updates the buttons.
        case kPause: return recorder_.Stop();
        case kStop:
            EndRecording();
            UpdateControls();
            // Comes last, because it may show an error message, and the buttons should already
            // show the idle state by then.
            return HandOver();
        // Another device has other channels, so the first one is selected. Control then falls
        // through: a new device or channel is stored and gets the gain, while a change of the gain
        // is only applied.
        case kDevice: FillInputChannelList(0); [[fallthrough]];
        case kChannel: KeepDeviceChoice(); [[fallthrough]];
        case kGain: return ApplyGain();
        case kMixer: OpenSoundSettings(); return;
        case kBrowse: {
            std::string folder = GetChosenFolder();
            if (ShowChooseFolderPanel(this, {.title = "Выберите место для сохранения ваших рассказов:"}, folder))
                SetControlText(kFolder, folder);
            return;
        }
        default: return LDialog::OnCommand(id, notifyCode);
    }
}

void MVRecordAudioDialog::Record() {
    const bool isNew = GetState() == State::Idle;
    if (isNew && !CreateFile()) return;
    if (!recorder_.Start(writer_, {})) {
        // Only a recording that was just created is given up, and its file is deleted because it
        // holds no sound. A paused one keeps its file, so that the user can try again.
        if (isNew) EndRecording();
        UpdateControls();
        return ShowMessageBox(kCannotStart, "Morvane Редактор анимации");
    }
    UpdateControls();
    // Follows UpdateControls, which has just enabled the button.
    SetKeyboard(kPause);
}

// Prepares all that a new recording needs, but does not start it. path_ is set only after the
// checks, so each early return leaves the dialog idle.
bool MVRecordAudioDialog::CreateFile() {
    if (ReadRecordDevice().device < 0) FillDeviceList();  // the user may have connected one meanwhile
    if (ReadRecordDevice().device < 0) {
        ShowBubbleTip(kDevice, kCannotStart);
        return false;
    }
    const std::string path = ChooseFile();
    if (!path.empty()) writer_ = CreatePcmFileWriter(path, kSampleRate, kChannels, kBits);
    if (writer_->IsFailed()) {
        ShowMessageBox(
            "Не удалось инициализировать запись. Убедитесь, что вы установили требуемый компонент и проверьте папку "
            "вывода.",
            "Morvane");
        return false;
    }
    path_ = path;
    // Stored before the first sound arrives, so that the path can be found even if the program
    // ends without reaching EndRecording.
    WriteSetting(kFileSection, kRunningKey, path);
    // Needed here as well, because the device may have been selected by FillDeviceList just now,
    // without a command from the user.
    ApplyGain();
    recorder_.device = ReadRecordDevice();
    // Lasts through pauses too, until EndRecording resets it.
    keepAwake_.emplace("Запись аудио");
    return true;
}

// A recording without any sound is deleted.
void MVRecordAudioDialog::EndRecording() {
    // Emptied before the recorder stops. If OnRecordingStopped is called meanwhile, it finds no
    // path and does not end the recording a second time.
    const std::string path = std::exchange(path_, {});
    recorder_.Stop();
    if (path.empty()) return;
    // Must be read before the writer is replaced below.
    const bool isEmpty = writer_->GetFramesWritten() == 0;
    // The recorder has stopped by now, so nothing more is written after the file is finished. The
    // result is kept for HandOver, which reports an incomplete file.
    isWhole_ = writer_->Finish();
    writer_ = MakeNullSoundWriter();
    // From here on the file no longer counts as interrupted, and the next start will not offer it.
    DeleteSetting(kFileSection, kRunningKey);
    keepAwake_.reset();
    if (isEmpty) {
        unlink(path.c_str());
        // ended_ is not set, so HandOver does not add the deleted file.
        return;
    }
    ended_ = path;
}

// Taking the path out of ended_ makes a second call harmless. After Stop the file has been handed
// over, and the call after the dialog has closed finds nothing. An incomplete recording is
// reported, but still added.
void MVRecordAudioDialog::HandOver() {
    const std::string path = std::exchange(ended_, {});
    if (path.empty()) return;
    if (!isWhole_) {
        // Less than one whole megabyte is taken as a full disk, and the message then names that as
        // the cause.
        const bool isFull = GetFreeMegabytes(GetParentFolder(path)) == 0;
        // After the dialog has closed, its window can no longer be the parent of the message.
        ShowError(IsCreated() ? this : nullptr, FormatString("%sЗапись сохранена не полностью: %s",
                                                             isFull ? "На диске не осталось места.\n" : "", path));
    }
    add_(path);
}

// The file of the recording

std::string MVRecordAudioDialog::ChooseFile() {
    std::string name, folder;
    if (!ChooseName(name) || !ChooseFolder(folder)) return {};
    std::string path = JoinPath(folder, name, kExtension);
    // Existing files are not overwritten. If "Talk.wav" exists, "Talk - 0001.wav" is tried, then
    // "Talk - 0002.wav", until a name is free.
    for (int number = 1; FileExists(path); ++number)
        path = JoinPath(folder, FormatString("%s - %04d", name, number), kExtension);
    return path;
}

bool MVRecordAudioDialog::ChooseName(std::string& name) {
    name = SanitizeFileName(TrimSpaces(GetEditText(kName)));
    // ChooseFile appends the extension itself. Without this line, "Talk.WAV" would become
    // "Talk.WAV.wav".
    if (EqualNoCase(PathExtension(name), kExtension)) name = FileTitle(name);
    if (name.empty()) {
        LMessageBox question{.message = "Неверное имя файла",
                             .detail = "Invalid filename specified.\nDo you want to use default name instead?",
                             .buttons = {"Использовать по умолчанию", "Отмена"}};
        // 1 stands for the first button. Any other answer cancels the recording and leads the user
        // back to the field.
        if (question.DoModal(this) != 1) {
            SetDefaultControl(kName);
            return false;
        }
        name = kUsualName;
    }
    // Shows the name in its corrected form, which is also what CanCancel stores later.
    SetControlText(kName, name);
    return true;
}

// Users may type a path within their home folder, or within the folder for music.
std::string MVRecordAudioDialog::GetChosenFolder() const {
    const std::string folder = GetEditText(kFolder);
    // Only the tilde is replaced: "~/Talks" becomes the home folder followed by "/Talks". A name
    // such as "~talks" is not treated this way.
    if (folder == "~" || folder.starts_with("~/")) return GetUserFolder(LUserFolder::Home) + folder.substr(1);
    return ResolveRelativePath(GetUserFolder(LUserFolder::Music), folder);
}

bool MVRecordAudioDialog::ChooseFolder(std::string& folder) {
    folder = GetChosenFolder();
    // A folder that is missing is created without a question; the user is asked only if that fails
    // too.
    if (IsFolderWritable(folder) || CreateFolderTree(folder)) return true;
    LMessageBox question{
        .message = "Неверная папка",
        .detail = FormatString("Не удалось записать в папку:\n%s\nВы хотите использовать папку по умолчанию?", folder),
        .buttons = {"Использовать по умолчанию", "Отмена"}};
    if (question.DoModal(this) != 1) {
        SetDefaultControl(kFolder);
        return false;
    }
    // Used for this recording only. The field keeps the typed text, which CanCancel will store.
    folder = GetUserFolder(LUserFolder::Music);
    return true;
}

// Called by the recorder. It also stops by itself if the device disappears or the disk is full.

void MVRecordAudioDialog::OnRecordingStopped() {
    meter_.ResetLevels();
    // The recorder may also stop when the window is gone, and then there are no controls to
    // update.
    if (!IsCreated()) return;
    // If the writer still works, for example after the device was unplugged, the file stays open
    // and the dialog shows a pause. When EndRecording itself stops the recorder, path_ is already
    // empty and this is false.
    const bool isLost = writer_->IsFailed() && !path_.empty();  // what the user goes on saying would be lost
    if (isLost) EndRecording();
    UpdateControls();
    // Together with the focus on the pause button in Record, this lets the same key switch back
    // and forth.
    SetKeyboard(kRecord);
    // Waits until the controls are up to date, since it may open a message.
    if (isLost) HandOver();
}

void MVRecordAudioDialog::OnRecordPosition(int64_t milliseconds) {
    SetStaticText(kTime, FormatMillisecondsText(milliseconds));
}

void MVRecordAudioDialog::OnRecordLevels(const LDBMultiChannel& levels) {
    meter_.SetLevels({levels.decibels.data(), levels.channels});
}

void RunRecordAudioDialog(MVEditorSession& session, LWindow& window) {
    // The session is captured by reference, which is enough because the dialog lives only within
    // this function.
    MVRecordAudioDialog dialog([&session](const std::string& path) {
        session.requests.Send(editor::AddFiles{.paths = {path}, .areRecorded = true});
    });
    dialog.RunModal(&window, {.width = kWidth, .height = kHeight, .title = kUsualName});
    dialog.HandOver();  // closing the dialog has also ended the recording
}

}  // namespace

// The command keeps a reference to the window, so the window must outlive the returned list.
std::vector<MVCommand> ListRecordingCommands(LWindow& window) {
    return {
        {.id = kCmdRecordSound, .run = [&window](MVEditorSession& session) { RunRecordAudioDialog(session, window); }}};
}

// Returns true only if the file was sent to the project; no stored path, no sound or a refusal
// give false.
bool OfferInterruptedRecording(MVEditorSession& session, LWindow& window) {
    const std::string path = ReadSetting(kFileSection, kRunningKey);
    if (path.empty()) return false;
    // Removed before the question, so that an interrupted recording is offered once at most,
    // whatever the answer. The file itself stays on the disk.
    DeleteSetting(kFileSection, kRunningKey);
    if (OpenWaveReader(path)->GetLength() <= 0) return false;
    LMessageBox question{.message = "Запись звука была прервана",
                         .detail = FormatString("Все, что было записано до этого, сохранено в файле:\n%s\nДобавить его "
                                                "в проект?",
                                                path),
                         .buttons = {"Добавить", "Отменить"}};
    if (question.DoModal(&window) != 1) return false;
    // The same request as after a normal recording, so that the file is treated as a recorded one.
    session.requests.Send(editor::AddFiles{.paths = {path}, .areRecorded = true});
    return true;
}
