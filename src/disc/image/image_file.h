// Writes the image of a disc into a file. An existing file is replaced only when the new one is complete.
#pragma once

#include <string>

#include "corelib/files/file.h"
#include "disc/image/block_sink.h"

class LImageFile : public LBlockSink {
public:
    bool Open(const std::string& path) { return file_.Open(path); }

    uint32_t SectorsPerWrite() const override { return 512; }
    LBurnStatus WriteBlocks(LTaskContext& task, uint32_t sector, const void* data, uint32_t sectors) override;
    LBurnStatus ReadBlocks(LTaskContext& task, uint32_t sector, void* data, uint32_t sectors) override;
    LBurnStatus Finish(LTaskContext& task) override;

private:
    LSaveFile file_;
    uint64_t position_ = 0, size_ = 0;
};
