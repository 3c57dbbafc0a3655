/*
 * Turns a sound file into a source by trying several decoders in turn. A few formats are
 * converted, the others go to OpenSoundFile. FFmpeg follows if the result is unusable or has
 * unknown speakers, and DecodeWithComponent if there is still nothing usable. The lengths that
 * these attempts claim are checked against the size of the file. If all of them fail,
 * ReportSoundOpenFailure chooses a message by the extension and the status of the first attempt.
 */
#include "media/import_sound.h"

#include <algorithm>
#include <string_view>

#include "audio/files/dss.h"
#include "audio/files/imports.h"
#include "audio/files/open.h"
#include "audio/files/wave_codecs.h"
#include "audio/midi/midi_player.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "media/dart.h"
#include "media/open.h"

namespace {

// kMessages takes the first three by their index, so new extensions belong at the end.
constexpr std::string_view kMidiExtensions[] = {".mid", ".midi", ".smf", ".kar", ".rmi"};
constexpr char kMidiMessage[] = "Не удалось декодировать файл MIDI.";

// Messages for certain formats, which replace the general ones.
constexpr struct {
    std::string_view extension;
    // FormatString gets the path as its only argument, so a message can hold one "%s" or none.
    const char* message;
} kMessages[] = {
    {".mp3",
     "Не удается открыть файл \"%s\". Возможно, он либо поврежден, либо на самом деле это MPEG файл третьего уровня."},
    {kMidiExtensions[0], kMidiMessage},
    {kMidiExtensions[1], kMidiMessage},
    {kMidiExtensions[2], kMidiMessage},
};

const char* GeneralMessage(LSoundStatus status) {
    switch (status) {
        case LSoundStatus::CannotOpen:
            return "Не удается открыть файл \"%s\". Убедитесь, что он существует, и что у вас есть доступ на чтение";
        case LSoundStatus::Enciphered: return "Не удается открыть файл \"%s\" потому что он зашифрован.";
        case LSoundStatus::Malformed: return "Не удается открыть файл \"%s\" потому что он поврежден.";
        default: return "Не удается открыть файл \"%s\". Возможно, формат файла не поддерживается Morvane.";
    }
}

// The most specific message wins: first the component to install, then the codec of a WAV file,
// then the row of kMessages. A file that can't be opened at all gets the general text even if its
// extension has a row, because the format isn't to blame.
void ReportSoundOpenFailure(LTaskContext& task, const std::string& path, LSoundStatus status) {
    const std::string extension = PathExtension(path);
    const std::string missing = status == LSoundStatus::NoInput ? DescribeMissingPart(path) : "";
    if (!missing.empty()) return task.SetStatus(missing);
    if (status == LSoundStatus::UnknownEncoding && EqualNoCase(extension, ".wav")) {
        return task.SetStatus(
            FormatString("Не удается открыть файл \"%s\" так как нужный кодек (\"%s\") не установлен.", path,
                         GetWaveCodecName(path)));
    }
    const auto* const own =
        std::ranges::find_if(kMessages, [&](const auto& row) { return EqualNoCase(row.extension, extension); });
    const bool isMissing = status == LSoundStatus::CannotOpen;
    task.SetStatus(FormatString(own == std::end(kMessages) || isMissing ? GeneralMessage(status) : own->message, path));
}

// Formats that must be converted first.
constexpr struct {
    std::string_view extension;
    LSoundSource (*open)(LTaskContext& task, const std::string& path);
    bool tellsWhatIsWrong;  // true if `open` itself reports why a file is damaged
} kConverted[] = {
    {".aup", ImportMultitrackProject, false},
    {".dct", OpenDctFile, true},
    {".dart", OpenDartFile, false},
};

// Our mixer knows the speakers of two, six and eight channels. For others, such as 5.0, only FFmpeg finds them.
bool HasUnknownSpeakers(const LSoundSourceBase& sound) {
    const int channels = sound.GetChannels();
    // Mono passes too, while 3, 4, 5, 7 or more than 8 channels count as unknown.
    return channels > 2 && channels != 6 && channels != 8;
}

// A few bytes can claim to be hours of silence, which would fill the disk when the sound is stored. Real sounds have
// more than a byte for each second.
void RefuseIfLongerThanItsFile(const std::string& path, LSoundSource& sound) {
    constexpr int64_t hour = 3600;
    const int64_t seconds = sound->GetLength() / sound->GetSampleRate();
    LFile file;
    // The first hour is free, and each further second needs a byte: a file of 10,000 bytes may
    // last up to 13,600 seconds. Shorter sounds don't need the file opened; for a longer one,
    // failing to open it counts as damage.
    if (seconds > hour && (!file.Open(path, LFile::Read) || seconds - hour > static_cast<int64_t>(file.Size())))
        sound = MakeFailedSoundSource(LSoundStatus::Malformed);
}

}  // namespace

std::string DescribeMissingPart(const std::string& path) {
    const std::string extension = PathExtension(path);
    const bool isSong = std::ranges::any_of(kMidiExtensions, [&](auto one) { return EqualNoCase(one, extension); });
    if (isSong && !HasMidiInstruments())
        return "Чтобы открыть файл MIDI, установите синтезатор FluidSynth и звуки General MIDI.";
    if (EqualNoCase(extension, ".ds2") && !FileExists(GetDssTablesPath()))
        return FormatString("Чтобы открыть диктовку DS2, нужны таблицы её кодека: %s", GetDssTablesPath());
    return "";
}

LResult ImportSoundFile(LTaskContext& task, const std::string& path, LSoundSource& sound) {
    if (task.ShouldStop()) return LResult::Cancelled;
    const auto* const converted = std::ranges::find_if(
        kConverted, [&](const auto& row) { return EqualNoCase(row.extension, PathExtension(path)); });
    const bool isConverted = converted != std::end(kConverted);
    sound = isConverted ? converted->open(task, path) : OpenSoundFile(path);
    RefuseIfLongerThanItsFile(path, sound);
    // Without this check, a stopped conversion could pass for a failure, start the next decoder
    // and end in an error message.
    if (task.ShouldStop()) return LResult::Cancelled;
    // A converted sound is accepted with any number of channels. One from OpenSoundFile with 5
    // channels goes on to FFmpeg, but stays in `sound` as a fallback.
    if (sound->IsUsable() && (isConverted || !HasUnknownSpeakers(*sound))) return LResult::Done;
    // Returns without ReportSoundOpenFailure, which would replace the converter's own message.
    if (isConverted && converted->tellsWhatIsWrong && sound->GetStatus() == LSoundStatus::Malformed)
        return LResult::Failed;

    LSoundSource decoded = OpenMediaSound(path, ReadSettingInt("FFMPEGAUDIO", "SoundStreamIndex", -1));
    if (!decoded->IsUsable() && !sound->IsUsable() && FileExists(path)) decoded = DecodeWithComponent(task, path);
    if (task.ShouldStop()) return LResult::Cancelled;
    RefuseIfLongerThanItsFile(path, decoded);
    // If FFmpeg brings nothing usable, `sound` stays as it was: either playable with unknown
    // speakers, or failed with the status that decides on the message.
    if (decoded->IsUsable()) sound = decoded;
    if (sound->IsUsable()) return LResult::Done;
    ReportSoundOpenFailure(task, path, sound->GetStatus());
    return LResult::Failed;
}
