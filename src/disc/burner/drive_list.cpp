/*
 * Builds one record per drive, going from its name to its abilities and then to its disc; where
 * the disc can't be examined, the remaining fields keep their defaults.
 */
#include "disc/burner/drive_list.h"

#include <algorithm>

#include "disc/burner/drive_media.h"

std::vector<LDiscDriveRecord> ScanDrives(LTaskContext& task) {
    constexpr size_t kMostDrives = 8;
    task.SetStatusLine("Сканирование доступных дисководов");
    task.SetStatusLine("Пожалуйста, подождите...", 1);
    std::vector<platform::DriveName> names = platform::opticalDrives();
    names.resize(std::min(names.size(), kMostDrives));
    std::vector<LDiscDriveRecord> records;
    for (const platform::DriveName& name : names) {
        LDiscDriveRecord& record = records.emplace_back();
        record.number = name.number;
        record.vendor = name.vendor;
        record.product = name.product;
        LDiscDrive drive;
        // After a stop the loop still runs on, so that the remaining drives are listed by name and
        // number only.
        if (task.ShouldStop() || !drive.OpenToAsk(name.number)) continue;
        (void)GetDriveCaps(task, drive, record.caps);  // if the abilities can't be read, they remain unset
        LDiscInfo disc;
        // The first answer may still refer to the previous disc.
        const bool isThere = drive.IsReady(task) || drive.IsReady(task);
        if (!isThere || !GetMediaKind(task, drive, record.media).IsDone()) continue;
        // IsMediaBlank and GetFreeBlocks choose their method by the kind stored here.
        drive.SetMedia(record.media);
        if (!drive.ReadDiscInformation(task, disc).IsDone()) continue;
        record.isBlank = IsMediaBlank(task, drive, disc);
        // A failing GetFreeBlocks may already have stored a value, such as UINT32_MAX.
        if (!GetFreeBlocks(task, drive, disc, record.freeSectors).IsDone()) record.freeSectors = 0;
    }
    return records;
}
