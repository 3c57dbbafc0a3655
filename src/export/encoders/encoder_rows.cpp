/*
 * Builds the rows for quality, lossless copying, key frames and bit rates that the dialogs of
 * several kinds of files share. A row holds references or pointers to the fields it edits, so the
 * settings must stay in place as long as the rows are used. Checks are functions that read the
 * current values when called and return an empty string if there is nothing to report. The average
 * and the maximum bit rate are built from the same `LBitrateRows`, which lets the average be
 * checked against the maximum.
 */
#include "export/encoders/encoder_rows.h"

#include "corelib/text/format.h"

namespace {

constexpr char kUnit[] = " kbps";
constexpr int kLowestBitrate = 1, kHighestBitrate = 50000, kLongestInterval = 30000;

constexpr char kHigherMaximum[] = "Высокий максимальный битрейт повысит качество картинки и размер файла";
constexpr char kHigherAverage[] =
    "Высокое значение повышает качество и размер файла, но не может превышать максимальный битрейт.";

// A `highest` of 0 means no limits, and then no bit rate is outside. Otherwise both ends are
// allowed: with 24 and 9000, 24 passes and 23 doesn't.
bool IsOutside(int bitrate, const LBitrateRows& rows) {
    return rows.highest > 0 && (bitrate < rows.lowest || bitrate > rows.highest);
}

// The check keeps a copy of `rows`, since the caller's object is usually a local one. `bitrate` is
// captured by reference and must belong to the settings, not to a temporary.
LSettingsRow BitrateRow(const std::string& caption, int& bitrate, const LBitrateRows& rows, const char* toolTip) {
    return {.control = LSettingsRow::Combo,
            .caption = caption,
            .toolTip = toolTip,
            .number = &bitrate,
            .proposals = rows.proposals,
            .findError = [&bitrate, rows]() -> std::string {
                if (!IsOutside(bitrate, rows)) return "";
                return FormatString(rows.limitsError, rows.lowest, rows.highest);
            }};
}

}  // namespace

// The row edits either a quality or a bit rate. Each named choice sets two numbers, `useQuality`
// to 1 and `quality` to 4 down to 0, while a typed number goes to `bitrate`. `edited` is a copy,
// but its members are references, so `&edited.bitrate` is the address of the field in the settings
// and remains valid after the return.
LSettingsRow QualityRow(const std::string& caption, LQualityOrBitrate edited, std::vector<int> bitrates) {
    return {.control = LSettingsRow::Combo,
            .caption = caption,
            .values = {edited.useQuality, edited.quality},
            .choices = {{"Высокое / Большой размер", {1, 4}},
                        {"Стандартное / Обычный размер", {1, 3}},
                        {"Среднее / Средний размер", {1, 2}},
                        {"Низкое / Маленький размер", {1, 1}},
                        {"Низшее / Наименьший размер", {1, 0}}},
            .number = &edited.bitrate,
            .proposals = std::move(bitrates),
            .unit = kUnit};
}

LSettingsRow LosslessRow(LVideoQuality& video) {
    return {.caption = "Экспорт без потерь:",
            .values = {video.lossless},
            .choices = {{"Автоматическое обнаружение", {0}},
                        {"Экспорт без потери качества", {1}},
                        {"Нет (Перекодировать видео)", {2}}}};
}

// `stored` is the interval at the time the row is built and serves to undo a bad entry.
LSettingsRow KeyFrameRow(LVideoQuality& video) {
    return {.control = LSettingsRow::Number,
            .caption = "Максимальный интервал ключевого кадра (кадры):",
            .number = &video.keyFrameInterval,
            .maximum = kLongestInterval,  // the minimum is 0, so that an empty field doesn't become 1
            .flag = &video.useKeyFrameInterval,
            .findError = [&video, stored = video.keyFrameInterval]() -> std::string {
                // An interval that isn't used is accepted whatever its value.
                if (!video.useKeyFrameInterval || video.keyFrameInterval > 0) return "";
                // The check also changes the settings: `std::exchange` passes the bad number to
                // the message and puts the earlier one back. If 250 was stored and 0 is entered,
                // the message names 0 and the field becomes 250 again.
                return FormatString("Неверный интервал %i ключевого кадра. Он должен быть 1 или выше.",
                                    std::exchange(video.keyFrameInterval, stored));
            }};
}

LSettingsRows ListVideoQualityRows(LVideoQuality& video, bool withKeyFrames) {
    LSettingsRow quality = QualityRow("Качество/Битрейт (Кбит/с):", {video.useQuality, video.quality, video.bitrate},
                                      {40000, 25000, 10000, 5000, 2000, 1000, 500});
    quality.findError = [&video]() -> std::string {
        // The bit rate matters only if no named quality is chosen; then 1 to 50000 is accepted.
        if (video.useQuality || (video.bitrate >= kLowestBitrate && video.bitrate <= kHighestBitrate)) return "";
        return FormatString("Указан неверный битрейт, должен быть от %d до %d", kLowestBitrate, kHighestBitrate);
    };
    LSettingsRows rows = {quality, LosslessRow(video)};
    if (withKeyFrames) rows.push_back(KeyFrameRow(video));
    return rows;
}

LSettingsRow AverageBitrateRow(const LBitrateRows& rows) {
    LSettingsRow row = BitrateRow("Средний битрейт (килобит в секунду):", rows.average, rows, kHigherAverage);
    row.findError = [rows, findOwnError = row.findError]() -> std::string {
        const std::string error = findOwnError();
        // Its own limits come first. If the maximum is itself outside the limits, the comparison
        // is skipped, because the row of the maximum reports that. With limits 24 to 9000, an
        // average of 5000 and a maximum of 4000 give `averageError`; a maximum of 9500 gives
        // nothing here.
        if (!error.empty() || IsOutside(rows.maximum, rows) || rows.average <= rows.maximum) return error;
        return rows.averageError;
    };
    return row;
}

LSettingsRow MaximumBitrateRow(const LBitrateRows& rows) {
    return BitrateRow("Максимальный битрейт (килобит в секунду):", rows.maximum, rows, kHigherMaximum);
}
