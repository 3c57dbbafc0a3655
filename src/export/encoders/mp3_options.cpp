/*
 * Shows the MP3 options and stores them if the user confirms. The rows edit a working copy, and
 * small functions over that copy decide which rows are enabled, whether stereo is possible and
 * whether the variable range is acceptable. Changes to the bit rate or its mode can also change
 * the channel mode. Since rows and handlers refer to the copy, it must live as long as the dialog.
 */
#include "export/encoders/mp3_options.h"

#include "corelib/os/help.h"
#include "dialogs/settings_dialog.h"
#include "media/mp3_writer.h"

namespace {

constexpr int kArticle = 10095;
// The last two belong together: a variable range is refused if it starts below 32 and also ends
// above 160.
constexpr int kLowestStereoBitrate = 24, kWidestMinimum = 32, kWidestMaximum = 160;  // kbit/s

// The end captions are set by position, so the list must stay ordered from 0 to 9 and mustn't be
// empty.
std::vector<LSettingsChoice> ListQualities() {
    std::vector<LSettingsChoice> qualities = ListNumbers({0, 1, 2, 3, 4, 5, 6, 7, 8, 9});
    qualities.front().text = "0 (Самый высокий)";
    qualities.back().text = "9 (Самый низкий)";
    return qualities;
}

// Returns an empty string if the range is fine or isn't used. A minimum of 24 with a maximum of
// 192 is too wide; 24 to 160 and 32 to 320 both pass. A minimum of 128 with a maximum of 64 gets
// the second message.
std::string FindRangeError(const LMp3EncoderSettings& s) {
    if (s.constantBitrate || s.controlMethod == 2) return "";
    if (s.maxBitrate > kWidestMaximum && s.minBitrate < kWidestMinimum) {
        return "Слишком большая разница между вашим минимальным и максимальным переменным битрейтом, что вызовет "
               "проблемы с кодеком. Минимальный битрейт должен быть выше 32, либо максимальный - ниже 160.";
    }
    if (s.maxBitrate < s.minBitrate) {
        return "Ваш максимальный переменный битрейт не может быть меньше минимального битрейта.";
    }
    return "";
}

std::vector<LSettingsRow> ListRows(LMp3EncoderSettings& s) {
    const std::vector<LSettingsChoice> bitrates =
        ListNumbers({8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320});
    const auto isConstant = [&s] { return s.constantBitrate; };
    const auto isVariable = [&s] { return !s.constantBitrate; };
    // Stereo depends on the lowest rate that can occur: the fixed one for a constant bit rate, the
    // minimum for a variable one. At 16 it is refused, at 24 it is allowed.
    const auto canBeStereo = [&s] { return (s.constantBitrate ? s.bitrate : s.minBitrate) >= kLowestStereoBitrate; };
    // Switches to mono as soon as stereo isn't possible, because the row of the channel mode is
    // then disabled and the user couldn't correct it. A higher rate later enables that row again
    // but doesn't bring back the former mode. Attach this to every row whose field `canBeStereo`
    // reads; the maximum isn't one of them.
    const auto fitChannels = [&s, canBeStereo](LWindow&) {
        if (!canBeStereo()) s.channelMode = LMp3EncoderSettings::Mono;
    };
    // The constant and the variable mode are two rows on one field, each followed by the indented
    // rows that it enables. The check of the range sits on the row of the maximum but covers both
    // ends.
    return {
        {.control = LSettingsRow::Group, .caption = "Битрейт"},
        {.control = LSettingsRow::Radio,
         .values = {s.constantBitrate},
         .choices = {{"Постоянный битрейт (CBR)", {1}}},
         .changed = fitChannels},
        {.caption = "Битрейт (Кбит/с):",
         .values = {s.bitrate},
         .choices = bitrates,
         .isIndented = true,
         .isEnabled = isConstant,
         .changed = fitChannels},
        {.control = LSettingsRow::Radio,
         .values = {s.constantBitrate},
         .choices = {{"Переменный битрейт (VBR)", {0}}},
         .changed = fitChannels},
        {.caption = "Минимальный битрейт (Кбит/с):",
         .values = {s.minBitrate},
         .choices = bitrates,
         .isIndented = true,
         .isEnabled = isVariable,
         .changed = fitChannels},
        {.caption = "Максимальный битрейт (Кбит/с):",
         .values = {s.maxBitrate},
         .choices = bitrates,
         .isIndented = true,
         .isEnabled = isVariable,
         .findError = [&s] { return FindRangeError(s); }},
        {.caption = "Качество:",
         .values = {s.variableQuality},
         .choices = ListQualities(),
         .isIndented = true,
         .isEnabled = isVariable},
        {.control = LSettingsRow::Group, .caption = "Другие"},
        {.caption = "Режим кодирования канала:",
         .values = {s.channelMode},
         .choices = {{"Стерео", {LMp3EncoderSettings::Stereo}},
                     {"Совмещенный", {LMp3EncoderSettings::Joint}},
                     {"M/S Стерео", {LMp3EncoderSettings::MidSide}},
                     {"Моно", {LMp3EncoderSettings::Mono}},
                     {"Авто", {LMp3EncoderSettings::Auto}}},
         .isEnabled = canBeStereo},
        {.control = LSettingsRow::Check,
         .caption = "Добавить CRC для обнаружения ошибок",
         .values = {s.errorProtection}},
        {.control = LSettingsRow::Check,
         .caption = "Высокое качество кодирования (медленнее):",
         .values = {s.highQuality},
         .isEnabled = isConstant},
    };
}

// Keeps the settings that the dialog doesn't show.
void RestoreDefaults(LMp3EncoderSettings& settings) {
    // Starts from the defaults and carries over four fields without a row, so that a reset doesn't
    // silently change them. One of them, `controlMethod`, also decides whether `FindRangeError`
    // checks the range. A new setting that the dialog doesn't show has to be added here.
    LMp3EncoderSettings defaults;
    defaults.quality = settings.quality;
    defaults.lowpass = settings.lowpass;
    defaults.averageBitrate = settings.averageBitrate;
    defaults.controlMethod = settings.controlMethod;
    settings = defaults;
}

}  // namespace

bool RunMp3OptionsDialog(LWindow* owner, LMp3EncoderSettings& settings) {
    LMp3EncoderSettings edited = settings;
    LSettingsDialog dialog;
    dialog.title = "Параметры кодека MP3";
    dialog.errorTitle = "Morvane";
    dialog.rows = ListRows(edited);
    dialog.restoreDefaults = [&edited] { RestoreDefaults(edited); };
    dialog.openHelp = [] { OpenKnowledgeBaseArticle(kArticle); };
    if (!dialog.Run(owner)) return false;
    // Reached only after confirmation. The caller's settings are updated first, and they are what
    // gets stored.
    settings = edited;
    WriteMp3EncoderSettings(settings);
    return true;
}
