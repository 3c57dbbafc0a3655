#pragma once

class LWindow;
struct LMp3EncoderSettings;

// Edits the settings of MP3 files. False if the user has cancelled; the settings are unchanged then. Otherwise they are
// also stored.
bool RunMp3OptionsDialog(LWindow* owner, LMp3EncoderSettings& settings);
