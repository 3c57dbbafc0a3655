#include "media/import_sound.h"

#include <algorithm>
#include <string_view>

#include "audio/files/open.h"
#include "audio/files/wave_codecs.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "media/open.h"

namespace {

// Instead of the general messages.
constexpr struct {
    std::string_view extension;
    const char* message;
} kMessages[] = {
    {".mp3",
     "Не удается открыть файл \"%s\". Возможно, он либо поврежден, либо на самом деле это MPEG файл третьего уровня."},
    {".mid", "Не удалось декодировать файл MIDI."},
    {".midi", "Не удалось декодировать файл MIDI."},
    {".smf", "Не удалось декодировать файл MIDI."},
};

constexpr char kNoInstruments[] = "Чтобы открыть файл MIDI, установите синтезатор FluidSynth и звуки General MIDI.";

const char* GeneralMessage(LSoundStatus status) {
    switch (status) {
        case LSoundStatus::CannotOpen:
            return "Не удается открыть файл \"%s\". Убедитесь, что он существует, и что у вас есть доступ на чтение";
        case LSoundStatus::Malformed: return "Не удается открыть файл \"%s\" потому что он поврежден.";
        default: return "Не удается открыть файл \"%s\". Возможно, формат файла не поддерживается Morvane.";
    }
}

void ReportSoundOpenFailure(LTaskContext& task, const std::string& path, LSoundStatus status) {
    const std::string extension = PathExtension(path);
    if (status == LSoundStatus::NoInput) return task.SetStatus(kNoInstruments);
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

}  // namespace

LResult ImportSoundFile(LTaskContext& task, const std::string& path, LSoundSource& sound) {
    if (task.ShouldStop()) return LResult::Cancelled;
    sound = OpenSoundFile(path);
    if (sound->IsUsable()) return LResult::Done;
    if (task.ShouldStop()) return LResult::Cancelled;

    const LSoundSource decoded = OpenMediaSound(path, 0, ReadSettingInt("FFMPEGAUDIO", "SoundStreamIndex", -1));
    if (decoded->IsUsable()) {
        sound = decoded;
        return LResult::Done;
    }
    ReportSoundOpenFailure(task, path, sound->GetStatus());
    return LResult::Failed;
}
