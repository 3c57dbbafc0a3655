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
    std::array<std::string, 11> texts;  // about the recording and who made it
    std::string notes;
    std::vector<Attachment> attachments;
    std::vector<std::string> channels;  // each a sound file
};

// Returns "", or an error message for the user. Without a key, an encrypted recording gives only its texts.
std::string LoadDctDocument(LTaskContext& task, const std::string& path, const std::string& key,
                            LDctDocument& document);
