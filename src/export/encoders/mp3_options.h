#pragma once

class LWindow;
struct LMp3EncoderSettings;

// The settings of MP3 files. False: cancelled, and nothing has changed. Otherwise the settings are also stored.
bool RunMp3OptionsDialog(LWindow* owner, LMp3EncoderSettings& settings);
