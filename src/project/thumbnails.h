// Small images of media files and objects, for the media bin, lists and drags.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "audio/core/waveform.h"
#include "media/source.h"
#include "model/object.h"
#include "paint/paint_context.h"

constexpr LSize kThumbnailSize = {64, 48}, kLargeThumbnailSize = {192, 144};

// Thumbnails of files, which are kept on the disk. Empty if there is nothing to show.

LImageBuffer MakeImageThumbnail(const LImageBuffer& image);
LImageBuffer MakeVideoThumbnail(LTaskContext& task, const LMediaSourceRef& video);  // its first frame
// Thumbnails for panes with larger images, sharp on screens of scale 2.
LImageBuffer MakeLargeThumbnail(const LImageBuffer& image);
bool SaveThumbnail(const LImageBuffer& thumbnail, const std::string& file);  // doesn't wait for the disk

// The waveform of a sound: a peak for each column of a thumbnail.
using MVSoundPeaks = std::span<const LWaveformPeak>;
LImageBuffer MakeSoundThumbnail(MVSoundPeaks peaks);
LImageBuffer MakeVideoThumbnail(LTaskContext& task, const LMediaSourceRef& video, MVSoundPeaks peaks);

// Thumbnails of objects.

using MVFindThumbnail = std::function<std::string(const std::string& mediaFile)>;  // "" if there is none

LImageBuffer LoadItemThumbnail(const MVProjectItem& item, const MVFindThumbnail& find);
LImageBuffer MakeObjectPreview(const MVObject& object, const MVFindThumbnail& find);
// The thumbnails of several objects one above the other, with their number.
LImageBuffer MakeObjectsPreview(std::span<const MVObject* const> objects, const MVFindThumbnail& find);
void DrawCountBadge(LPaintContext& context, size_t count, LSize area);  // in the lower right corner
