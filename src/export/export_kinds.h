// What users see of each kind of exported video: its place in the list of formats, its texts, the dialog for its
// encoder. How a kind is written is in media/output/video_kinds.h.
#pragma once

#include <span>

#include "export/encoders/encoder_rows.h"

struct MVExportKind {
    LOutputKind kind = LOutputKind::None;
    const char* extension = nullptr;                 // in the list of formats, if it isn't the usual one of the kind
    bool isOffered = true;                           // in that list, which has the order of the rows
    const char* counter = nullptr;                   // counts how often users export it
    const char* encoderText = "Опции вывода видео";  // shown if the encoder isn't set to a quality

    struct Dialog {
        const char* title = "Опции вывода видео";
        LSettingsRows (*listRows)(LOutputSettings& settings, const LSourceSound& sound) = ListContainerRows;
        int article = 10289;       // in the help; 0 if there is none
        bool hasDefaults = false;  // true if it has the button "По умолчанию"
    } dialog = {};

    // Estimates the size of files whose bit rate isn't set.
    struct Size {
        double bytesPerPixel = 0;
        int codec = 0;  // 0 for all codecs
    };
    Size sizes[3] = {};

    int highestBitrate = 0;  // in kbit/s; 0 if the kind doesn't take over the bit rates of the one chosen before
    bool hasConstantRateOnly = false;
    bool canCopy = false;  // true if videos can be copied into such files without encoding
};

std::span<const MVExportKind> ListExportKinds();
const MVExportKind& FindExportKind(LOutputKind kind);
