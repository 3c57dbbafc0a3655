// The encoder dialogs, one for each kind of file.
#pragma once

#include "media/output/output_settings.h"

class LWindow;

struct LSourceSound {  // the sound of the exported video, which the dialogs of AVI and MPEG offer as a format
    int sampleRate = 0, channels = 0;
};

// False if the user has cancelled; the settings are unchanged then. Otherwise they are also stored in their profile.
bool ShowEncoderSettingsDialog(LWindow* owner, LOutputSettings& settings, const LSourceSound& sound = {});

// The same for callers that store the choice of lossless copying separately. `lossless` is 0 to copy the video without
// encoding if possible, 1 to copy it always, and 2 to encode it always.
bool EditEncoderSettings(LWindow* owner, LOutputSettings& settings, int& lossless, const LSourceSound& sound = {});
