#include "disc/burner/drive_list.h"

#include "platform/optical.h"

std::vector<LDiscDriveRecord> ScanDrives(LTaskContext& task) {
    constexpr size_t kMostDrives = 8;
    task.SetStatusLine("Сканирование доступных дисководов");
    task.SetStatusLine("Пожалуйста, подождите...", 1);
    std::vector<LDiscDriveRecord> records;
    for (const platform::DriveName& name : platform::opticalDrives()) {
        if (records.size() == kMostDrives) break;
        records.push_back({.vendor = name.vendor, .product = name.product});
    }
    return records;
}
