/*
 * Reads and writes the user's choices for the web page export. Simple values share one section of
 * the settings, while the encoders' settings go through functions of their own. A field added to
 * one method needs its counterpart in the other.
 */
#include "export/html5/settings.h"

#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "project/app_settings.h"

namespace {

constexpr char kSection[] = "HTML5Export";

}  // namespace

void MVHtml5ExportSettings::Load() {
    folder = ReadSetting(kSection, "OutputFolder", GetUserFolder(LUserFolder::Documents));
    canvas = {ReadSettingInt(kSection, "CanvasWidth", 1024), ReadSettingInt(kSection, "CanvasHeight", 576)};
    aspect = ReadSettingDouble(kSection, "CompositionAspect", 0);
    loopCount = ReadSettingInt(kSection, "LoopCount", 0);
    images = LoadHtml5ImageSettings();
    video.SelectProfile(LOutputKind::Mp4, "HTML5VideoSettings");
    sound.Load();
    // A missing value counts as off here, but as on for the two flags below, which are off only if
    // the text starts with 0.
    const std::string saved = ReadSetting(kSection, "SaveVideo");
    saveVideo = !saved.empty() && !saved.starts_with('0');
    cacheUnsafeFonts = !ReadSetting(kSection, "CacheUnsafeFonts").starts_with('0');
    usePressToPlay = !ReadSetting(kSection, "UsePressToPlay").starts_with('0');
}

void MVHtml5ExportSettings::Save() const {
    LParamMap values;
    values.Set("OutputFolder", folder);
    // Four decimals turn 16:9 into 1.7778. The settings dialog compares ratios with a tolerance
    // that is wider than this rounding.
    values.Set("CompositionAspect", FormatString("%.4f", aspect));
    values.SetInt("LoopCount", loopCount);
    values.SetInt("SaveVideo", saveVideo);
    values.SetInt("CacheUnsafeFonts", cacheUnsafeFonts);
    values.SetInt("UsePressToPlay", usePressToPlay);
    WriteSettings(kSection, values);
    // The canvas isn't among `values`: it is stored by this call.
    SetHtml5CanvasSize(canvas);
    images.Write("HTML5ImageSettings");
    video.SaveToProfile();
    WriteMp3EncoderSettings(sound);
}
