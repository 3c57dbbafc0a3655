// The encoder dialogs, one for each kind of file.
#pragma once

#include "corelib/settings/output_settings.h"

class LWindow;

struct LSourceSound {  // the sound of the exported video, which the dialogs of AVI and MPEG offer as a format
    int sampleRate = 0, channels = 0;
};

// False: cancelled, and nothing has changed. Otherwise the settings are stored in their profile, too.
bool ShowEncoderSettingsDialog(LWindow* owner, LOutputSettings& settings, const LSourceSound& sound = {});

// The same for callers that store separately whether the video may be copied without encoding: 0 if possible, 1 always,
// 2 never.
bool EditEncoderSettings(LWindow* owner, LOutputSettings& settings, int& lossless, const LSourceSound& sound = {});
