/*
 * Asks how a sound file without a header is encoded and stores the answer for its path.
 * AskHowSoundIsEncoded first looks for the raw kind of the file and asks nothing if there is none.
 * It then holds one settings object that the dialog's rows edit and that the defaults button
 * overwrites. Only a confirmed dialog writes the settings back.
 */
#include "editor_dialogs/raw_sound_options.h"

#include "audio/files/headerless.h"
#include "audio/files/open.h"
#include "corelib/os/help.h"
#include "dialogs/settings_dialog.h"

namespace {

constexpr int kArticle = 10259;
constexpr int kLeastRate = 6000, kMostRate = 196000;
constexpr char kAsInSource[] = "Как в оригинале";

// `s` must outlive the rows, which keep its address for the sample rate and its check. A channel
// choice carries two values, the match flag and the count: 5.1 is {0, 6}.
std::vector<LSettingsRow> ListRows(LRawAudioSettings& s) {
    std::vector<LSettingsChoice> codecs;
    // The value of a choice is its index, taken as the list's size before the entry is added: 0
    // for the first name, 1 for the second. The names must therefore stay in the order of the
    // codec numbers.
    for (const std::string_view name : kRawAudioCodecNames)
        codecs.push_back({std::string(name), {static_cast<int>(codecs.size())}});
    return {
        {.caption = "Формат:", .values = {s.codec}, .choices = codecs},
        {.control = LSettingsRow::Combo,
         .caption = "Частота дискретизации:",
         .values = {s.matchSourceSampleRate},
         .choices = {{kAsInSource, {1}}},
         .number = &s.sampleRate,
         .proposals = {6000, 8000, 11025, 16000, 22050, 24000, 32000, 44100, 48000, 64000, 88200, 96000, 176400,
                       192000},
         .unit = " Hz",
         .findError =
             [&s] {
                 // 0 passes because AskHowSoundIsEncoded later turns it into the match flag.
                 // Otherwise 6000 and 196000 are still valid, while 5999 is refused.
                 const bool isRight = s.matchSourceSampleRate || s.sampleRate == 0 ||
                                      (s.sampleRate >= kLeastRate && s.sampleRate <= kMostRate);
                 return isRight ? "" : "Пожалуйста, выберите частоту дискретизации между 6000 и 196000.";
             }},
        {.caption = "Каналы:",
         .values = {s.matchSourceChannels, s.channels},
         .choices = {{kAsInSource, {1}}, {"Моно", {0, 1}}, {"Стерео", {0, 2}}, {"5.1", {0, 6}}, {"7.1", {0, 8}}}},
    };
}

LRawAudioSettings GetDefaults(LRawAudioKind kind) {
    if (kind == LRawAudioKind::Vox)
        return {.sampleRate = 8000,
                .channels = 2,
                .codec = LRawAudioSettings::DialogicAdpcm,
                .matchSourceSampleRate = true};
    return {.matchSourceChannels = true, .matchSourceSampleRate = true};
}

}  // namespace

LRawSoundAnswer AskHowSoundIsEncoded(LWindow* owner, const std::string& path) {
    const std::optional<LRawAudioKind> kind = FindRawAudioKind(path);
    if (!kind) return LRawSoundAnswer::NotNeeded;
    LRawAudioSettings settings = ReadRawAudioSettings(*kind, path);
    LSettingsDialog dialog;
    dialog.title = *kind == LRawAudioKind::Vox ? "Опции кодера VOX" : "Параметры кодека Raw";
    dialog.rows = ListRows(settings);
    // Assigns to the existing object instead of replacing it, so the addresses held by the rows
    // stay valid.
    dialog.restoreDefaults = [&] { settings = GetDefaults(*kind); };
    dialog.openHelp = [] { OpenKnowledgeBaseArticle(kArticle); };
    if (!dialog.Run(owner)) return LRawSoundAnswer::Cancelled;
    if (settings.sampleRate == 0) {  // typing "0" means "as in the source"
        settings.matchSourceSampleRate = true;
        // The typed 0 isn't stored as a rate. The rate read for this file before takes its place.
        settings.sampleRate = ReadRawAudioSettings(*kind, path).sampleRate;
    }
    WriteRawAudioSettings(*kind, path, settings);
    return LRawSoundAnswer::Chosen;
}
