// Writes documents of layers, as photo editors open them.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

class LPsdWriter {
public:
    // The lowest one first; each is of the whole document's size. Without a name it gets a number.
    LResult AddLayer(LTaskContext& task, const LImageBuffer& image, std::string_view name = {});

    // `merged`: all layers as they are seen together.
    LResult Write(LTaskContext& task, const LImageBuffer& merged, std::string& file) const;

private:
    std::string records_, channels_;  // of all layers
    LSize size_;                      // of the document
    int count_ = 0;
};
