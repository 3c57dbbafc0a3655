// The dialogs in which users set up how a film is encoded: one for each kind of file.
#pragma once

#include "corelib/settings/output_settings.h"

class LWindow;

struct LSourceSound {  // of what is exported; the dialogs of AVI and MPEG offer it
    int sampleRate = 0, channels = 0;
};

// False: cancelled, and nothing has changed. Otherwise the settings are stored in their profile, too.
bool ShowEncoderSettingsDialog(LWindow* owner, LOutputSettings& settings, const LSourceSound& sound = {});

// The same for callers that remember apart from the settings whether the film's own pictures may be copied: 0 where
// that is possible, 1 always, 2 never.
bool EditEncoderSettings(LWindow* owner, LOutputSettings& settings, int& lossless, const LSourceSound& sound = {});
