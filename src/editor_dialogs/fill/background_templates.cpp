/*
 * Keeps a fixed list of background images and loads one by its position. Names are returned in
 * table order, so a position in that vector is the index for loading. Images that come with the
 * program are read from its resources. The others are read from a folder of stored files, and a
 * task fetches them from the library if the stored file is missing or unreadable.
 */
#include "editor_dialogs/fill/background_templates.h"

#include <iterator>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/library_files.h"
#include "dialogs/wait_dialog.h"
#include "imaging/files/image_file.h"

namespace {

struct BackgroundTemplate {
    const char* name;  // the name in the list, and of the stored file
    const char* file;  // the file in the library; null for images that come with the program
    int picture = 0;
};
// The order is the index that callers pass. A changed name also changes the name of the stored
// file, so that image is fetched again.
constexpr BackgroundTemplate kTemplates[] = {
    {"Синий боке", "bokeh_blue.jpg"},
    {"Зеленый боке", "bokeh_green.jpg"},
    {"Красный боке", "bokeh_red.jpg"},
    {"Облака", "clouds.jpg"},
    {"Голубые точки", "dots_blue.jpg"},
    {"Зеленые точки", "dots_green.jpg"},
    {"Пурпурные точки", "dots_purple.jpg"},
    {"Цветы", "flowers.jpg"},
    {"Листья", "leaves.jpg"},
    {"Обивка", "padded.jpg"},
    {"Узор", "pattern.jpg"},
    {"Зеленый зигзаг", "saws_lime.jpg"},
    {"Голубой зигзаг", "saws_sky.jpg"},
    {"Пурпур зигзаг", "saws_violet.jpg"},
    {"Полосатый", "striped.jpg"},
    {"Синие стрелы", "tri_band_blue.jpg"},
    {"Оранж стрелы", "tri_band_orange.jpg"},
    {"Желтые стрелы", "tri_band_yellow.jpg"},
    {"Вода", "water.jpg"},
    {"Клюква", nullptr, 400},
    {"Железные ворота", nullptr, 401},
    {"Тыквенный пик", nullptr, 402},
    {"Мягкая сетка", nullptr, 403},
    {"Уборщик", nullptr, 404},
};
constexpr char kLibraryFolder[] = "/components/compositionbackgrounds/";

}  // namespace

std::vector<std::string> GetBackgroundTemplateNames() {
    std::vector<std::string> names;
    for (const BackgroundTemplate& each : kTemplates) names.emplace_back(each.name);
    return names;
}

bool LoadBackgroundTemplate(LWindow* owner, int index, LImageBuffer& image) {
    // With the 24 entries above, 0 to 23 are accepted, and -1 or 24 returns false before the table
    // is read.
    if (index < 0 || index >= std::ssize(kTemplates)) return false;
    const BackgroundTemplate& chosen = kTemplates[index];
    if (!chosen.file) return LoadResourceImage(image, chosen.picture, "gif");

    // The stored file is named after the list entry, not after the library file: clouds.jpg is
    // kept as "Облака.jpg".
    const std::string path = JoinPath(MakeAppDataSubfolder("Backgrounds"), chosen.name, ".jpg");
    if (!FileExists(path) || !LoadImageFile(image, path)) {  // damaged files are downloaded again
        const auto fetch = [&](LTaskContext& task) {
            task.SetStatusLine("Загрузка фонового шаблона");
            // The last argument reads the file into image, which is why nothing is loaded after
            // the task. The lambdas refer to local variables, so the task must not outlive this
            // call.
            return FetchLibraryFile(task, std::string(kLibraryFolder) + chosen.file, path,
                                    [&](const std::string& file) { return LoadImageFile(image, file); });
        };
        if (RunTask(owner, {.title = "Закачка", .delay = kWaitDelay}, fetch) != LResult::Done) return false;
    }
    return true;
}
