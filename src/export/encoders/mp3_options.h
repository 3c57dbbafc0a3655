#pragma once

class LWindow;
struct LMp3EncoderSettings;

// How sounds become MP3 files. False: cancelled, and nothing has changed. Otherwise the settings are stored, too.
bool RunMp3OptionsDialog(LWindow* owner, LMp3EncoderSettings& settings);
