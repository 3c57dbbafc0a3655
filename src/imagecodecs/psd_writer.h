// Writes documents with layers for photo editors.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

class LPsdWriter {
public:
    // Adds layers from the lowest to the highest, all of the same size. Without a name a layer gets a number.
    LResult AddLayer(LTaskContext& task, const LImageBuffer& image, std::string_view name = {});

    // `merged`: all layers blended together.
    LResult Write(LTaskContext& task, const LImageBuffer& merged, std::string& file) const;

private:
    std::string records_, channels_;  // of all layers
    LSize size_;                      // of the document
    int count_ = 0;
};
