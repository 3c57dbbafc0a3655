// Small pictures of media files and objects, for the media bin, lists and drags.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "audio/core/waveform.h"
#include "media/source.h"
#include "model/object.h"
#include "paint/paint_context.h"

constexpr LSize kThumbnailSize = {64, 48};

// Of files: they are kept on the disk. Empty when there is nothing to show.

LImageBuffer MakeImageThumbnail(const LImageBuffer& image);
LImageBuffer MakeVideoThumbnail(LTaskContext& task, const LMediaSourceRef& film);  // its first frame
// For panes that show pictures larger than lists do: sharp on screens with two pixels a point, too.
LImageBuffer MakeLargeThumbnail(const LImageBuffer& image);

// Of a sound: a peak for each column, as many as a thumbnail is wide.
using MVSoundPeaks = std::span<const LWaveformPeak>;
LImageBuffer MakeSoundThumbnail(MVSoundPeaks peaks);
LImageBuffer MakeVideoThumbnail(LTaskContext& task, const LMediaSourceRef& film, MVSoundPeaks peaks);

// Of what stands in the project.

using MVFindThumbnail = std::function<std::string(const std::string& mediaFile)>;  // "" when it has none

LImageBuffer LoadItemThumbnail(const MVProjectItem& item, const MVFindThumbnail& find);
LImageBuffer MakeObjectPreview(const MVObject& object, const MVFindThumbnail& find);
// One above the other, and how many there are.
LImageBuffer MakeObjectsPreview(std::span<const MVObject* const> objects, const MVFindThumbnail& find);
void DrawCountBadge(LPaintContext& context, size_t count, LSize area);  // in the lower right corner
