// What users choose for the web page that a composition becomes.
#pragma once

#include <string>

#include "corelib/settings/output_settings.h"
#include "imaging/files/image_file.h"
#include "media/mp3_writer.h"

struct MVHtml5ExportSettings {
    std::string folder;  // in which each export makes one of its own
    LSize canvas = {1024, 576};
    int loopCount = 0;  // 0: for ever

    LImageSaveSettings images;
    LOutputSettings video;
    LMp3EncoderSettings sound;

    bool saveVideo = false;        // else films are left out, and what only a film could show is simplified
    bool cacheUnsafeFonts = true;  // texts in fonts that other computers may lack become pictures
    bool usePressToPlay = true;    // pages with sound wait for a click

    void Load();
    void Save() const;
};
