/*
 * Holds the table that links each destination to its step, menu entry, presets and output path.
 * The functions in a row read the current choice from the settings passed to them, so the table
 * itself is constant and keeps no state. Other code walks the rows in order or looks one up by its
 * number.
 */
#include "export/settings/destinations.h"

#include <algorithm>

#include "export/settings/export_settings.h"
#include "gui/paint/picture_ids.h"

namespace {

using enum MVDestination;
using enum MVExportStep;
using Settings = MVExportSettings;
using Path = const std::string&;

// Returns a reference, as the path member of a row requires. The lambdas below state Path as their
// return type for the same reason: without it they would return a copy and not convert to that
// pointer.
Path UploadPath(const Settings& s) { return s.upload.path; }
Path DiscVideoPath(const Settings& s) { return s.disc.videoPath; }

// Rows with the same step stand together, since FillExportMenu adds a separator wherever the step
// changes. Members left out are null or 0, so callers must test presetList and path before they
// use preset or path.
constexpr MVDestinationInfo kDestinations[] = {
    {Computer, File, "Файл видео", LPicture::VideoFile, kComputerPresets,
     [](const Settings& s) { return s.computer.preset; }, [](const Settings& s) -> Path { return s.computer.path; }},
    {Portable, File, "Видео для устройств", LPicture::PortableDevice, kPortablePresets,
     [](const Settings& s) { return s.portable.preset; }, [](const Settings& s) -> Path { return s.portable.path; }},
    {DvdVideo, Disc, "DVD Диск c Фильмом", LPicture::VideoDisc},
    {DvdData, Disc, "Диск с данными на DVD", LPicture::DataDisc, kDvdDataPresets,
     [](const Settings& s) { return s.disc.dvd.dataPreset; }, DiscVideoPath},
    {BlurayVideo, Disc},
    {BlurayData, Disc, nullptr, 0, kBlurayDataPresets, [](const Settings& s) { return s.disc.bluray.dataPreset; },
     DiscVideoPath},
    {ImageSequence, Pictures, "Последовательность изображений", LPicture::ImageSequence, nullptr, nullptr,
     [](const Settings& s) -> Path { return s.pictures.folder; }},
    {YouTube, Upload, "Youtube", LPicture::YouTube, kComputerPresets,
     [](const Settings& s) { return s.youtube.preset == kCustomPreset ? "Default" : s.youtube.preset; }, UploadPath},
    {Flickr, Upload, "Flickr", LPicture::Flickr, kComputerPresets,
     [](const Settings&) { return std::string("Widescreen TV"); }, UploadPath},
    {Dropbox, Upload, "Dropbox", LPicture::Dropbox, kDropboxPresets, [](const Settings& s) { return s.dropbox.preset; },
     UploadPath},
    {GoogleDrive, Upload, "Google Диск", LPicture::GoogleDrive, kGoogleDrivePresets,
     [](const Settings& s) { return s.googleDrive.preset; }, UploadPath},
    {OneDrive, Upload, "Onedrive...", LPicture::OneDrive, kOneDrivePresets,
     [](const Settings& s) { return s.oneDrive.preset; }, UploadPath},
    {Vimeo, Upload, "Vimeo...", LPicture::Vimeo, kComputerPresets,
     [](const Settings&) { return std::string("Vimeo MP4"); }, UploadPath},
};

}  // namespace

std::span<const MVDestinationInfo> ListDestinations() { return kDestinations; }

const MVDestinationInfo* FindDestination(MVDestination destination) {
    // Searches by value because the numbers have gaps, such as 5 to 9 between YouTube and Flickr,
    // and the rows aren't in their order.
    const auto* const found = std::ranges::find(kDestinations, destination, &MVDestinationInfo::destination);
    return found == std::end(kDestinations) ? nullptr : found;
}
