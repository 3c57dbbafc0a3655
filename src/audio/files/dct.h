// Dictations (".dct"): speech in one or several channels, with notes and attachments.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "corelib/text/dates.h"
#include "corelib/threads/task_context.h"

struct LDctDocument {
    enum class Cipher { Plain, NoKey, Open, WrongKey };
    struct Attachment {
        std::string name, data;
    };

    int version = 0;
    Cipher cipher = Cipher::Plain;
    LDateTime time = 0;
    std::array<std::string, 11> texts;  // descriptions of the recording and its author
    std::string notes;
    std::vector<Attachment> attachments;
    std::vector<std::string> channels;  // each channel is a complete sound file
};

// Returns "" or an error message for the user. Without the key of an encrypted recording, only the texts are loaded.
std::string LoadDctDocument(LTaskContext& task, const std::string& path, const std::string& key,
                            LDctDocument& document);
