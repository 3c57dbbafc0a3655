// Draws the layers of PSD documents that were saved without the merged image.
#pragma once

#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imagecodecs/packets.h"
#include "imaging/core/image_buffer.h"

LPacket ReadPackBits(LByteReader& in, size_t pixelBytes);  // for LPacketReader

// `section` is the layer section of a document with 8 bits a channel, without its length. `image` has the size of the
// document. Effects and adjustments are left out. Fails if the section is damaged or has no layers.
LResult DrawPsdLayers(LTaskContext& task, std::string_view section, bool isGrey, LImageBuffer& image);
