/*
 * Puts three pages into a property sheet and runs it as a modal dialog. The first two are tables
 * of LOption rows, which LOptionsPage turns into controls and writes back; the third has a class
 * of its own for its folders and its button. Pages and sheet are local variables, which is enough
 * because they are needed only until DoModal returns.
 */
#include "app/options/options_dialog.h"

#include "app/options/disk_page.h"
#include "app/options/options_page.h"
#include "project/app_settings.h"

namespace {

constexpr char kSettings[] = "Settings", kRecorder[] = "CDRecorder";
constexpr int kMostMegabytes = 1'000'000, kMegabyteStep = 100;

// The numbers after the key are the default, the maximum, the step and the minimum, in this order.
// The cell size, for example, starts at 50 and goes from 1 to 100 in steps of 5. A row belongs to
// the nearest Group above it.
constexpr LOption kGeneralOptions[] = {
    {LOption::Group, 25601, "Память для кэша и предварительного просмотра"},
    {LOption::Number, 25604, "Максимальный объем ОЗУ для предварительного просмотра (МБ):", kSettings,
     "PreviewRAMLimit", kUsualCacheMegabytes, kMostMegabytes, kMegabyteStep, 0, SetPreviewRAMLimit},
    {LOption::Number, 25608, "Максимальный объем ОЗУ для кэша (МБ):", kSettings, "CacheRAMLimit", kUsualCacheMegabytes,
     kMostMegabytes, kMegabyteStep, 0, SetCacheRAMLimit},
    {LOption::Group, 25611, "Плавное масштабирование растрового изображения"},
    {LOption::Check, 25613, "Предварительный просмотр", kSettings, "InterpolationModePreview", false},
    {LOption::Check, 25614, "Экспорт видео", kSettings, "InterpolationModeExport", true},
    {LOption::Group, 25616, "Сетка предварительного просмотра"},
    {LOption::Number, 25618, "Размер ячейки:", kSettings, "SnappingGridCellSize", 50, 100, 5, 1},
    {LOption::Group, 25620, "Диалоги"},
    {LOption::Check, 25621, "Показывать приветственное окно при запуске Morvane", kSettings, "EnableWelcomeDialog",
     true},
    {LOption::Check, 25622, "Предлагать выбрать режим воспроизведения при добавлении объекта со звуком", kSettings,
     "EnablePlaybackModeDialog", true},
};

// Options for discs.
constexpr LOption kExportOptions[] = {
    {LOption::Group, 26601, "Запись"},
    {LOption::Check, 26602, "Когда выбранный диск уже имеет данные, стереть и заменить их моим видео", kRecorder,
     "EraseCDRW", false},
    {LOption::Check, 26603, "Проверка данных после записи", kRecorder, "VerifyBurn", true},
    {LOption::Check, 26604, "Извлечь диск после завершения записи", kRecorder, "CDLoadEject", true},
};

}  // namespace

bool ShowOptionsDialog(LWindow& owner, const std::function<int()>& clearCache) {
    constexpr double kWidth = 652;
    // The pages keep only a span of these tables, which have static storage and so outlive them.
    LOptionsPage general(kGeneralOptions, "general"), exporting(kExportOptions, "export");
    LOptionsDiskPage disk;
    // This has to be set before the sheet runs, because the page calls the function without
    // testing whether it is empty.
    disk.clearCache = clearCache;
    LPropertySheet sheet;
    sheet.AddPage(general, {.width = kWidth, .title = "Общие"});
    sheet.AddPage(exporting, {.width = kWidth, .title = "Экспорт"});
    sheet.AddPage(disk, {.width = kWidth, .title = "Диск"});
    return sheet.DoModal(&owner, "Morvane Настройки");
}
