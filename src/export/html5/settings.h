// The user's settings for exported web pages.
#pragma once

#include <string>

#include "imaging/files/image_file.h"
#include "media/mp3_writer.h"
#include "media/output/output_settings.h"

struct MVHtml5ExportSettings {
    std::string folder;  // each export creates its own folder there
    LSize canvas = {1024, 576};
    double aspect = 0;  // of the composition for which `canvas` was chosen; 0 if it isn't known
    int loopCount = 0;  // 0 repeats forever

    LImageSaveSettings images;
    LOutputSettings video;
    LMp3EncoderSettings sound;

    bool saveVideo = false;        // if false, videos are omitted, and objects that need one are simplified
    bool cacheUnsafeFonts = true;  // renders texts with fonts that other computers may lack
    bool usePressToPlay = true;    // pages with sound wait for a click

    void Load();
    void Save() const;
};
