/*
 * Lists the file types for choosing media, and takes JPEG 2000 out of them unless a split variant
 * is on.
 */
#include "editor_dialogs/media_file_types.h"

#include "corelib/settings/variants.h"
#include "media/file_types.h"

std::vector<LFileTypes> GetMediaFileTypes() {
    std::vector<LFileTypes> types{
        {"Медиафайлы", ListFilePatterns(LFileGroup::OfferedMedia)},
        {"Видео файлы", ListFilePatterns(LFileGroup::OfferedVideos)},
        {"Файлы изображений", ListFilePatterns(LFileGroup::OfferedPhotos)},
        {"Аудио файлы", ListFilePatterns(LFileGroup::Sounds)},
        {"Все файлы (*.*)", "*.*"},
    };
    if (IsSplitVariantOn("CORVEXtest2kon", "CORVEXtest2koff")) return types;
    constexpr std::string_view kJpeg2000 = "*.jp2;";
    for (LFileTypes& type : types) {
        // The pattern includes its semicolon, so the rest stays well separated:
        // "*.jpg;*.jp2;*.png" becomes "*.jpg;*.png".
        const size_t at = type.patterns.find(kJpeg2000);
        if (at != std::string::npos) type.patterns.erase(at, kJpeg2000.size());
    }
    return types;
}
