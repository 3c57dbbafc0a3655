// The rows for DVD, Blu-ray and DV.
#include "export/encoders/encoder_rows.h"

namespace {

// The numbers are what `Dvd::quality` holds: 0, 1 or 2. The quality rows below offer them as
// choices and the custom rows compare against `kCustom`, so a new quality belongs at the end;
// inserting one earlier would change what an already stored number means.
enum DvdQuality { kHigh, kMedium, kCustom };

// The rows for the custom quality.
LSettingsRows ListCustomDvdRows(LOutputSettings::Dvd& s) {
    // `average` and `maximum` are references, so the rows built from this local object edit `s`
    // itself and stay valid after it is gone, as long as `s` lives. A `highest` above 0 switches
    // the limit check on: 23 and 9001 are refused, 24 and 9000 are accepted. `limitsError` must
    // keep two %d, which receive the lowest and the highest value in that order.
    const LBitrateRows bitrates{.average = s.averageBitrate,
                                .maximum = s.maxBitrate,
                                .proposals = {9000, 4000, 2520, 1150},
                                .lowest = 24,
                                .highest = 9000,
                                .limitsError = "Указан неверный видео битрейт, должен быть от %d до %d"};
    // Both rows come from the shared builders, which also attach the checks, including the one
    // that the average doesn't exceed the maximum. Only the captions are replaced here.
    LSettingsRow maximum = MaximumBitrateRow(bitrates), average = AverageBitrateRow(bitrates);
    maximum.caption = "Максимальный видео битрейт:";
    average.caption = "Средний видео битрейт:";
    // The caller indents and enables these rows as a block, so they set neither property
    // themselves. A row that needs its own condition for being enabled would lose it there.
    return {maximum,
            average,
            {.caption = "Аудио битрейт:",
             .values = {s.audioBitrate},
             .choices = ListNumbers(kMpegSoundBitrates),
             .toolTip = "Это битрейт саундтрека. Обычно значение 128-192 считается нормальным. Значение ниже вызовет "
                        "заметные последствия, а значение больше будет едва заметно."},
            {.control = LSettingsRow::Check,
             .caption = "Кодирование в два прохода",
             .values = {s.twoPass},
             .toolTip = "Это значит, что при кодировании файл будет просканирован дважды, чтобы распределить средний и "
                        "максимальный битрейт по времени. Это довольно сильно замедляет кодирование, но значительно "
                        "увеличивает качество видео для быстрых сцен."},
            {.control = LSettingsRow::Check,
             .caption = "Видео с построчной разверткой",
             .values = {s.interlaced},
             .toolTip = "Стандартное теле-изображение имеет построчную развертку в то время, как некоторое видео "
                        "высокого качества (и почти все видео из интернета) имеют прогрессивную (то есть, не "
                        "построчную) развертку. Делайте соответствующий выбор."}};
}

}  // namespace

// Builds the rows in display order: TV system, three qualities, then the custom settings. The
// three quality rows edit the same field, `s.quality`, with one number each, which lets each of
// them have its own `changed` handler.
LSettingsRows ListDvdRows(LOutputSettings& settings, const LSourceSound&) {
    LOutputSettings::Dvd& s = settings.dvd;
    // Makes the handler for a preset quality. The two numbers are copied into the returned
    // function because it runs later, when the parameters no longer exist, while `s` is held by
    // reference so that the edited settings change. For instance, `setBitrates(4000, 1150)` gives
    // a handler that stores 4000 as the maximum and 1150 as the average.
    const auto setBitrates = [&s](int maximum, int average) {
        return [&s, maximum, average](LWindow&) {
            s.maxBitrate = maximum;
            s.averageBitrate = average;
        };
    };
    // `s.pal` is chosen by number, 0 for NTSC and 1 for PAL. The custom quality has no handler, so
    // choosing it leaves the bit rates of the last preset in place as a starting point: after the
    // high quality these are 9000 and 4000.
    LSettingsRows rows = {
        {.control = LSettingsRow::Group, .caption = "Теле-система"},
        {.control = LSettingsRow::Radio,
         .values = {s.pal},
         .choices = {{"NTSC",
                      {0},
                      "NTSC это телевизионный стандарт, используемый в США, Японии и некоторых других странах. "
                      "Проверьте, какой формат поддерживает ваш DVD проигрыватель."},
                     {"PAL",
                      {1},
                      "PAL это система, используемая в России, Европе и многих других странах. "
                      "Проверьте, какой формат поддерживает ваш DVD проигрыватель."}}},
        {.control = LSettingsRow::Group, .caption = "Качество"},
        {.control = LSettingsRow::Radio,
         .values = {s.quality},
         .choices = {{"Высокое качество (медленно кодируется и большого размера)",
                      {kHigh},
                      "Этот вариант закодирует ваши фильмы, используя наивысшее качество. Это значит, что время "
                      "кодирования будет дольше, размер файла больше, зато видео лучше. Используйте его для видео, где "
                      "много движения."}},
         .changed = setBitrates(9000, 4000)},
        {.control = LSettingsRow::Radio,
         .values = {s.quality},
         .choices = {{"Среднее качество (быстрее кодируется и умеренного размера)",
                      {kMedium},
                      "Этот вариант использует среднее качество, кодирует быстрее и делает файлы меньшего размера. Он "
                      "подходит для спокойного, планомерного видео."}},
         .changed = setBitrates(4000, 1150)},
        {.control = LSettingsRow::Radio,
         .values = {s.quality},
         .choices =
             {{"Особые настройки (может привести к несовместимому DVD)",
               {kCustom},
               "Здесь вы можете настроить кодирование вашего видео, обратите особое внимание на опцию построчной "
               "развертки, если в вашем видео помехи."}}},
    };
    // The returned list lives until the loop ends, so its rows can be changed and then moved out
    // one by one.
    for (LSettingsRow& row : ListCustomDvdRows(s)) {
        row.isIndented = true;
        // Evaluated whenever it is called, not once here, so the answer follows the quality that
        // is chosen at that moment. It needs `s` by reference for this.
        row.isEnabled = [&s] { return s.quality == kCustom; };
        rows.push_back(std::move(row));
    }
    return rows;
}

// Combines the shared quality rows with a choice of format. All of them refer to fields of
// `settings.m2ts`, so the settings must outlive the rows.
LSettingsRows ListM2tsRows(LOutputSettings& settings, const LSourceSound&) {
    LOutputSettings::M2ts& s = settings.m2ts;
    LSettingsRows rows = {{.control = LSettingsRow::Group, .caption = "Качество видео"}};
    // With `false` the shared list has just the quality and the lossless row, without the interval
    // of key frames.
    for (LSettingsRow& row : ListVideoQualityRows(s.video, false)) rows.push_back(std::move(row));
    rows.push_back({.control = LSettingsRow::Group, .caption = "Формат"});
    // The choices are taken by value so that each can be moved into its row. Their numbers are
    // stored in `frameRateIndex` and aren't positions in this list: 2 is absent, and the third
    // entry stores 4. Keep the numbers when entries are reordered or added.
    for (LSettingsChoice format : std::vector<LSettingsChoice>{
             {"Прогрессивная развертка, 24 кадра в сек",
              {1},
              "23.976 кадров в секунду прогрессивный - лучше всего для фильмов"},
             {"Чересстрочная, 25 кадров в сек",
              {3},
              "25 кадров в секунду (50 полей/с) с чересстрочной развёрткой, может быть лучше для источников с высокой "
              "частотой кадров"},
             {"Чересстрочная, 30 кадров в сек",
              {4},
              "29.97 кадров в секунду (59.94 полей/сек) чересстрочный, может лучше подходить для источников с высокой "
              "частотой кадров"},
             {"Автовыбор", {5}, "Программа автоматически выберет лучшую частоту кадров для сохранения видео"}}) {
        // One row for each format, all bound to the same field, so choosing a format replaces the
        // number of the previous one.
        rows.push_back({.control = LSettingsRow::Radio, .values = {s.frameRateIndex}, .choices = {std::move(format)}});
    }
    return rows;
}

// Here NTSC and PAL are two rows with one choice each, unlike the single row with two choices for
// DVD. Both are bound to `s.pal`, with 0 for NTSC and 1 for PAL, so they still exclude each other
// in the settings.
LSettingsRows ListDvRows(LOutputSettings& settings, const LSourceSound&) {
    auto& s = settings.dv;
    return {
        {.control = LSettingsRow::Group, .caption = "Видео"},
        {.control = LSettingsRow::Radio, .values = {s.pal}, .choices = {{"NTSC (США/Канада)", {0}}}},
        {.control = LSettingsRow::Radio, .values = {s.pal}, .choices = {{"PAL", {1}}}},
        {.control = LSettingsRow::Check, .caption = "Широкоэкранный", .values = {s.wideScreen}},
    };
}
