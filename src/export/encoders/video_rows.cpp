// The rows for kinds of files with their own settings.
#include <algorithm>

#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "export/encoders/encoder_rows.h"
#include "media/output/output_limits.h"

namespace {

// Offered for DivX and XviD as well as for AAC in 3GP, so a change affects both.
constexpr std::initializer_list<int> kSoundBitrates = {64, 80, 96, 112, 128, 144, 160, 192, 224, 256};

constexpr char kSoundBitrateTip[] = "Это битрейт саундтрека. Низкие значения понизят качество аудио.";
constexpr char kVideoCodecTip[] = "Кодек для кодирования видео.";

// Compares just the first number of each choice, so it suits lists with one number per choice.
// Each choice must have at least one, since `front` on an empty list is undefined.
bool Contains(const std::vector<LSettingsChoice>& choices, int number) {
    return std::ranges::any_of(choices, [&](const auto& choice) { return choice.numbers.front() == number; });
}

// AVI

struct Mp3Rate {
    int sampleRate;
    // These lists don't own their numbers. Their arrays last as long as the table because it is a
    // constant at namespace level; a local copy of this pattern that is returned would leave them
    // dangling.
    std::initializer_list<int> stereoBitrates, monoBitrates;  // kbit/s
};
// Lists the bit rates that are offered for each sample rate, separately for stereo and mono. The
// order here is the order in the dialog.
constexpr Mp3Rate kMp3Rates[] = {
    {48000, {320, 256, 224, 192, 160, 128}, {320, 256, 224, 192, 160, 128, 112, 96, 80, 64}},
    {44100, {320, 256, 224, 192, 160, 128, 112}, {320, 256, 224, 192, 160, 128, 112, 96, 80, 64}},
    {32000, {256, 224, 192, 160, 128, 112, 96, 80}, {256, 224, 192, 160, 128, 112, 96, 80, 64, 56, 48}},
    {24000, {160, 128, 112, 96, 80, 64, 56}, {160, 128, 112, 96, 80, 64, 56, 48, 40}},
    {22050, {160, 128, 112, 96, 80, 64, 56, 48}, {160, 128, 112, 96, 80, 64, 56, 48, 40, 32}},
    {16000, {128, 112, 96, 80, 64, 56, 48, 40, 32}, {128, 112, 96, 80, 64, 56, 48, 40, 32, 24, 16}},
    {12000, {96, 80, 64, 56, 48, 40, 32}, {96, 80, 64, 56, 48, 40, 32, 24, 16}},
    {11025, {80, 64, 56, 48, 40, 32}, {80, 64, 56, 48, 40, 32, 24, 16}},
    {8000, {64, 56, 48, 40, 32, 24, 16, 8}, {64, 56, 48, 40, 32, 24, 16, 8}},
};

// Rates must descend, because the search takes the first row that the sample rate reaches. The
// last row starts at 0 and catches everything lower, so a search with a positive rate always finds
// a row.
constexpr struct {
    int lowestRate, bitrate;
} kDetectedBitrates[] = {{48000, 256}, {44100, 224}, {32000, 192}, {24000, 160}, {22050, 128},
                         {16000, 96},  {11025, 80},  {8000, 64},   {0, 48}};

// Lists combinations of sample rate, channels and bit rate.
std::vector<LSettingsChoice> ListMp3Formats(const LSourceSound& sound) {
    const auto nameOf = [](int channels) { return channels == 1 ? "Моно" : "Стерео"; };
    std::vector<LSettingsChoice> formats;
    // Without a known sample rate and channel count there is no detected entry, and the list
    // starts with the table.
    if (sound.sampleRate > 0 && sound.channels > 0) {
        // More than two channels are offered as stereo: 6 becomes 2.
        const int channels = std::min(sound.channels, 2);
        // 44100 gives 224 and 96000 gives 256. 12000 has no row of its own and falls to the one
        // for 11025, which gives 80. Dereferencing without a test relies on the final row with 0.
        const int bitrate = std::ranges::find_if(kDetectedBitrates, [&](const auto& row) {
                                return sound.sampleRate >= row.lowestRate;
                            })->bitrate;
        // The detected entry comes first and keeps the sample rate of the source, even one that
        // the table lacks. Its numbers are sample rate, channels and bit rate, in the order in
        // which the sound format row of AVI lists its fields; both must change together.
        formats.push_back(
            {FormatString("%d Гц, %d kbps, %s (Авто Обнаружение)", sound.sampleRate, bitrate, nameOf(channels)),
             {sound.sampleRate, channels, bitrate}});
    }
    // Lists all stereo formats before the mono ones, each from the highest sample rate down.
    for (const int channels : {2, 1}) {
        for (const Mp3Rate& rate : kMp3Rates) {
            for (const int bitrate : channels == 2 ? rate.stereoBitrates : rate.monoBitrates) {
                formats.push_back({FormatString("%d Hz, %d kbps, %s", rate.sampleRate, bitrate, nameOf(channels)),
                                   {rate.sampleRate, channels, bitrate}});
            }
        }
    }
    return formats;
}

// Opens a second dialog above the encoder dialog. It has its own copy, so cancelling it leaves
// `video` alone. Confirming it writes only to the settings that the outer dialog edits and saves
// nothing by itself. The interval of key frames is offered for H.264 only.
void EditVideoQuality(LWindow& owner, LVideoQuality& video, bool isH264) {
    LVideoQuality edited = video;
    LSettingsDialog dialog;
    dialog.title = isH264 ? "Настройки кодера H.264" : "Настройки MPEG4";
    dialog.rows = ListVideoQualityRows(edited, isH264);
    dialog.openHelp = [isH264] { OpenKnowledgeBaseArticle(isH264 ? 10251 : 10141); };
    if (dialog.Run(&owner)) video = edited;
}

}  // namespace

LSettingsRows ListAviRows(LOutputSettings& settings, const LSourceSound& sound) {
    LOutputSettings::Avi& s = settings.avi;
    // These are the numbers stored in `videoCodec`. The choices, the button's condition and its
    // handler have to agree on them.
    constexpr int kMpeg4 = 0, kH264 = 2;
    // Each video choice sets two fields at once, `writer` to 0 and the codec. The sound compressor
    // has a single choice and no field, so it only informs. The button and the sound format are
    // enabled only while `writer` is 0.
    return {
        {.caption = "Видео компрессор:",
         .values = {s.writer, s.videoCodec},
         .choices = {{"H264 (встроенный)", {0, kH264}}, {"MPEG4 (встроенный)", {0, kMpeg4}}},
         .toolTip = "Это разрешенный видео кодек для этого файла."},
        {.control = LSettingsRow::Button,
         .caption = "Настройки сжатия...",
         .toolTip = "Это позволяет менять настройки выбранного видеокодека.",
         .isEnabled = [&s] { return s.writer == 0 && (s.videoCodec == kH264 || s.videoCodec == kMpeg4); },
         .changed =
             [&s](LWindow& dialog) {
                 // Read when the button is pressed, so the dialog opens for the codec chosen at
                 // that moment. The two codecs keep separate quality settings.
                 const bool isH264 = s.videoCodec == kH264;
                 EditVideoQuality(dialog, isH264 ? s.h264 : s.mpeg4, isH264);
             }},
        {.caption = "Звуковой компрессор:",
         .choices = {{"MP3 (встроенный)"}},
         .toolTip = "Это аудиокодек, который будет использован для видео."},
        {.caption = "Звуковой формат:",
         .values = {s.sampleRate, s.channels, s.audioBitrate},
         .choices = ListMp3Formats(sound),
         .toolTip = "Изменить настройки выбранного аудиокодека",
         .isEnabled = [&s] { return s.writer == 0; }},
    };
}

// DivX and XviD

LSettingsRows ListDivxRows(LOutputSettings& settings, const LSourceSound&) {
    // DivX and XviD share the rows and differ in the caption and in the part of the settings that
    // is edited.
    const bool isDivx = settings.kind == LOutputKind::Divx;
    auto& s = isDivx ? settings.divx : settings.xvid;
    std::vector<LSettingsChoice> profiles;
    // A scratch object for asking about profiles, so that the search doesn't touch the profile in
    // the edited settings.
    LOutputSettings probe;
    probe.kind = settings.kind;
    for (int i = 0;; ++i) {
        // Sets the profile for both kinds, so the loop needs no distinction; `probe.kind` was set
        // above. The index goes up from 0 until no profile is found, so the profiles must be
        // numbered without gaps, and the lookup must return null at the end or the loop wouldn't
        // stop.
        probe.divx.profile = probe.xvid.profile = i;
        const LDivxXvidProfile* const profile = FindDivxXvidProfile(probe);
        if (!profile) break;
        // The index is also the number stored in `s.profile`, so the choices must keep the order
        // of the lookup.
        profiles.push_back(
            {FormatString("%s (до %d x %d)", profile->name, profile->maxSize.width, profile->maxSize.height), {i}});
    }
    return {
        {.caption = isDivx ? "Профиль:" : "Видеокомпрессор:", .values = {s.profile}, .choices = profiles},
        {.caption = "Звуковой компрессор:", .choices = {{"AC3"}}},
        {.caption = "Звуковой битрейт:", .values = {s.audioBitrate}, .choices = ListNumbers(kSoundBitrates)},
    };
}

// Windows Media, MPEG and DPG

LSettingsRows ListWindowsMediaRows(LOutputSettings& settings, const LSourceSound&) {
    LOutputSettings::WindowsMedia& s = settings.windowsMedia;
    // No limits are given, so `highest` stays 0 and only the two rates are compared: an average of
    // 768 with a maximum of 512 is refused, however high or low the numbers are.
    const LBitrateRows bitrates{s.averageBitrate, s.maxBitrate, {16384, 8192, 4096, 2048, 1024, 768, 512}};
    return {
        {.control = LSettingsRow::Group, .caption = "Видео"},
        AverageBitrateRow(bitrates),
        MaximumBitrateRow(bitrates),
        {.control = LSettingsRow::Group, .caption = "Аудио"},
        {.caption = "Битрейт (килобит в секунду):",
         .values = {s.audioBitrate},
         .choices = ListNumbers({320, 256, 192, 128, 96, 80, 64, 48, 32}),
         .toolTip = kSoundBitrateTip},
    };
}

LSettingsRows ListMpegRows(LOutputSettings& settings, const LSourceSound& sound) {
    LOutputSettings::Mpeg& s = settings.mpeg;
    // The last two numbers are the limits, 24 and 9000, which apply to both rates. The rows take
    // what they need from this object, so it can be local.
    const LBitrateRows bitrates{s.averageBitrate, s.maxBitrate, {9000, 4000, 2520, 1150}, 24, 9000};
    std::vector<LSettingsChoice> sampleRates = ListNumbers({48000, 44100, 32000});
    // An unknown source, with a sample rate of 0, adds no detected entry.
    if (sound.sampleRate > 0) {
        // The entry names the rate of the source but stores one that the list contains. A source
        // with 48000 stores 48000, while one with 22050 is still labelled 22050 and stores 44100.
        const int sampleRate = Contains(sampleRates, sound.sampleRate) ? sound.sampleRate : 44100;
        // Placed at the front, above the fixed rates. For a source with 48000, two choices then
        // have the same number.
        sampleRates.insert(sampleRates.begin(),
                           {FormatString("%d (Авто Обнаружение)", sound.sampleRate), {sampleRate}});
    }
    return {
        {.control = LSettingsRow::Group, .caption = "Видео"},
        {.caption = "Компрессор:",
         .values = {s.videoCodec},
         .choices = {{"MPEG2 (стандартный для DVD)", {LCodec::Mpeg2}},
                     {"MPEG1 (станд. VCD, низк. битр)", {LCodec::Mpeg1}}},
         .toolTip = kVideoCodecTip},
        AverageBitrateRow(bitrates),
        MaximumBitrateRow(bitrates),
        {.control = LSettingsRow::Group, .caption = "Аудио"},
        {.caption = "Частота дискретизации:",
         .values = {s.sampleRate},
         .choices = sampleRates,
         .toolTip =
             "Это частота дискретизации аудио. CD использует частоту 44100, в то время как DVD использует 48000. "
             "Низкие значения понизят размер файла и качество аудио."},
        {.caption = "Битрейт (килобит в секунду):",
         .values = {s.audioBitrate},
         .choices = ListNumbers(kMpegSoundBitrates),
         .toolTip = kSoundBitrateTip},
    };
}

LSettingsRows ListDpgRows(LOutputSettings& settings, const LSourceSound&) {
    // Has no limits either, just a different message for an average above the maximum.
    const LBitrateRows bitrates{.average = settings.dpg.averageBitrate,
                                .maximum = settings.dpg.maxBitrate,
                                .proposals = {1024, 768, 512, 256, 128, 64, 32},
                                .averageError = "Средний битрейт должен быть меньше или равен максимальному битрейту."};
    return {
        {.control = LSettingsRow::Group, .caption = "Видео"},
        AverageBitrateRow(bitrates),
        MaximumBitrateRow(bitrates),
    };
}

// 3GP: each codec has rows of its own.

namespace {

// Creates the rows of both codecs at once. Their `isShown` functions read the current codec, so a
// change of codec swaps the rows without building the list again.
LSettingsRows ListThreeGpVideoRows(LOutputSettings::ThreeGp& s) {
    const auto isMpeg4 = [&s] { return s.videoCodec == LCodec::Mpeg4; };
    // Defined as everything but MPEG4, so exactly one of the two sets is shown even if the stored
    // codec is neither of the choices.
    const auto isH263 = [&s] { return s.videoCodec != LCodec::Mpeg4; };
    LSettingsRows rows = {
        {.control = LSettingsRow::Group, .caption = "Видео"},
        {.caption = "Компрессор:",
         .values = {s.videoCodec},
         .choices = {{"MPEG4", {LCodec::Mpeg4}}, {"H263", {LCodec::H263}}},
         .toolTip = kVideoCodecTip},
    };
    // The shared builder knows nothing of codecs, so the condition is added to each of its rows
    // here. The `false` leaves out the key frame row.
    for (LSettingsRow& row : ListVideoQualityRows(s.mpeg4, false)) {
        row.isShown = isMpeg4;
        rows.push_back(std::move(row));
    }
    // Accepts 24 to 2500 for both rates of H263.
    const LBitrateRows bitrates{s.averageBitrate, s.maxBitrate, {2048, 1024, 768, 512, 256, 128, 64}, 24, 2500};
    rows.push_back({.control = LSettingsRow::Check,
                    .caption = "Пользовательский битрейт",
                    .values = {s.customBitrate},
                    .isShown = isH263});
    // Takes the rows by value because the elements of a braced list are constant and couldn't be
    // changed or moved.
    for (LSettingsRow row : {AverageBitrateRow(bitrates), MaximumBitrateRow(bitrates)}) {
        row.isShown = isH263;
        // These rows are visible for H263 in any case, but editable only with a custom bit rate.
        row.isEnabled = [&s] { return s.customBitrate; };
        rows.push_back(std::move(row));
    }
    // A choice sets width and height together, so the two can't be combined freely.
    rows.push_back({.caption = "Разрешение:",
                    .values = {s.width, s.height},
                    .choices = {{"128 x 96", {128, 96}},
                                {"176 x 144", {176, 144}},
                                {"352 x 288", {352, 288}},
                                {"704 x 576", {704, 576}},
                                {"1408 x 1152", {1408, 1152}}},
                    .toolTip = "Это разрешение итогового видео. Разрешены только определенные значения.",
                    .isShown = isH263});
    return rows;
}

}  // namespace

// Adds the sound rows to the video rows. As with the video codecs, both variants of the bit rate
// row exist and one is shown.
LSettingsRows ListThreeGpRows(LOutputSettings& settings, const LSourceSound&) {
    LOutputSettings::ThreeGp& s = settings.threeGp;
    const auto isAac = [&s] { return s.audioCodec == LCodec::Aac; };
    const auto isAmr = [&s] { return s.audioCodec != LCodec::Aac; };
    // Both lists store into `audioBitsPerSecond`, but in different units: 64 to 256 for AAC and
    // 4750 to 12200 for AMR. The ranges don't overlap, so a number from one list is never valid in
    // the other.
    const std::vector<LSettingsChoice> aacBitrates = ListNumbers(kSoundBitrates);
    const std::vector<LSettingsChoice> amrModes = {{"12.2", {12200}}, {"10.2", {10200}}, {"7.95", {7950}},
                                                   {"7.40", {7400}},  {"6.70", {6700}},  {"5.90", {5900}},
                                                   {"5.15", {5150}},  {"4.75", {4750}}};  // kbit/s
    // Each must occur in its own list, or the row would be set to a number that it doesn't offer.
    constexpr int kUsualAac = 96, kUsualAmr = 7400;

    LSettingsRows rows = ListThreeGpVideoRows(s);
    rows.push_back({.control = LSettingsRow::Group, .caption = "Аудио"});
    rows.push_back({.caption = "Компрессор:",
                    .values = {s.audioCodec},
                    .choices = {{"AAC", {LCodec::Aac}}, {"AMR", {LCodec::AmrNarrow}}},
                    .toolTip = "Аудио кодек для кодирования саундтрека.",
                    .changed = [&s, isAac, aacBitrates, amrModes](LWindow&) {
                        // Runs after the codec has changed. A rate that the new codec offers is
                        // kept; otherwise its usual rate is set. Going from AAC with 128 to AMR,
                        // 128 isn't among the modes, so 7400 is stored. The lists are captured by
                        // copy because the handler outlives this function.
                        if (Contains(isAac() ? aacBitrates : amrModes, s.audioBitsPerSecond)) return;
                        s.audioBitsPerSecond = isAac() ? kUsualAac : kUsualAmr;
                    }});
    LSettingsRow bitrate = {.caption = "Средний битрейт (килобит в секунду):",
                            .values = {s.audioBitsPerSecond},
                            .choices = aacBitrates,
                            .toolTip = kSoundBitrateTip,
                            .isShown = isAac};
    // Adds a copy, so the same row can be given the choices and the condition for AMR and then be
    // added as the second variant.
    rows.push_back(bitrate);
    bitrate.choices = amrModes;
    bitrate.isShown = isAmr;
    rows.push_back(std::move(bitrate));
    return rows;
}

// AMV and GIF

LSettingsRows ListAmvRows(LOutputSettings& settings, const LSourceSound&) {
    // The size is one choice for two fields, so only the listed pairs can be set, and the frame
    // rate is limited to 10, 12 or 16.
    LOutputSettings::Amv& s = settings.amv;
    return {
        {.caption = "Разрешение:",
         .values = {s.width, s.height},
         .choices = {{"128x96", {128, 96}}, {"128x128", {128, 128}}, {"208x176", {208, 176}}}},
        {.caption = "Частота кадров:", .values = {s.frameRate}, .choices = ListNumbers({10, 12, 16})},
    };
}

LSettingsRows ListGifRows(LOutputSettings& settings, const LSourceSound&) {
    // The check box gives its two choices explicit numbers, -1 and 0, in place of the plain flag
    // that the other check boxes edit. The choices are there for their numbers and have no text to
    // show.
    return {{.control = LSettingsRow::Check,
             .caption = "Зацикливание",
             .values = {settings.gifLoops},
             .choices = {{"", {-1}}, {"", {0}}}}};
}
