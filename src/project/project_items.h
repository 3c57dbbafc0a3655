// Operations on the items of a project: its compositions, and the media files of their objects.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "model/project.h"

std::string MakeDefaultCompositionName(const MVProject& project);  // "Композиция 3"
MVSourceComposition& AddActiveComposition(MVProject& project, std::unique_ptr<MVSourceComposition> composition);

// The items of all objects with a media file, composition by composition.
std::vector<MVMediaSource*> CollectMediaItems(const MVProject& project);

std::vector<std::string> ListMissingMedia(const MVProject& project);  // the paths, without duplicates

void SetMediaPath(MVMediaSource& item, const std::string& path);  // also of a video's own sound
// For media files that have moved: changes the paths of all items, and in the media bin.
void MapMediaPaths(MVProject& project, const std::function<std::string(const std::string& path)>& map);

int CountCompositionsUsingItem(const MVProject& project, const MVProjectItem& item);
// Removes all objects that show the item. If it is a composition, it is deleted, too.
void RemoveItemFromProject(MVProject& project, const MVProjectItem& item);

// Objects that are named after the composition get its new name, too.
void RenameComposition(MVProject& project, MVSourceComposition& composition, const std::string& name);

// Objects in the composition, and those that show it, are cut to the new duration. The current time stays within it.
void SetCompositionDuration(MVProject& project, MVSourceComposition& composition, int64_t duration);

// Changes the shape of the composition. Its content stays in place where other compositions show it. If all of it was
// scaled and then moved, to fit into the new shape, `scale` and `moved` tell how far.
void SetCompositionAspect(MVProject& project, MVSourceComposition& composition, LAspectRatio aspect, double scale = 1,
                          MVPoint moved = {});

// Puts keys and the starts and ends of objects on frames of the new rate, so that parts that follow each other still do
// so when one of them is moved. The composition keeps its length, but for half a frame.
void SetCompositionFrameRate(MVProject& project, MVSourceComposition& composition, double frameRate);

// Replaces the object by a new one that shows another file, and keeps times, transform, parent, masks, effects,
// volume and what was erased. Null, without any change, if only one of the two files is a sound.
MVObject* ReplaceSourceKeepingProperties(MVSourceComposition& composition, MVObject& object, MVMediaSource& file);
// The same for all objects that show the file at `path`, and in the media bin. False: an object can't show the new one.
bool ReplaceMediaFile(MVProject& project, const std::string& path, MVMediaSource& file);
// Another program may have saved the file: objects that show it learn its length and format. They keep their size if
// only the resolution is new, and that of their pixels if a picture was turned, cropped or extended.
void UpdateMediaFile(const MVProject& project, const MVMediaSource& file);
