// The editor's choices of aspect ratios and preview qualities.
#pragma once

#include <vector>

#include "imaging/core/image_format.h"

struct AspectRatioPreset {
    LAspectRatio ratio;
    const char* text;
    const char* shortText;
};
constexpr AspectRatioPreset AspectRatioPresets[] = {
    {{16, 9}, "16 : 9 широкоэкранное ТВ", "16 : 9"},
    {{4, 3}, "4 : 3 стандартное ТВ", "4 : 3"},
    {{1, 1}, "1 : 1 квадрат", "1 : 1"},
    {{9, 16}, "9 : 16 Портрет", "9 : 16"},
    {{21, 9}, "21 : 9 Кино", "21 : 9"},
    {{4, 5}, "4 : 5 по вертикали", "4 : 5"},
};

struct PreviewQualityPreset {
    double scale;  // of the resolution
    const char* name;
};
constexpr PreviewQualityPreset PreviewQualityPresets[] = {
    {1, "Полный"}, {0.5, "Половина"}, {1.0 / 3, "Третий"}, {0.25, "Четверть"}};

bool IsSameRatio(LAspectRatio a, LAspectRatio b);  // 32:18 equals 16:9; a ratio with a zero equals none

// The ratios that the user has typed, the latest first. Stored in the settings.
class RecentAspectRatioList {
public:
    void Load();
    void Add(LAspectRatio ratio);
    const std::vector<LAspectRatio>& GetRatios() const { return ratios_; }

private:
    void Save() const;

    std::vector<LAspectRatio> ratios_;
};
