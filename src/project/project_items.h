// What commands do with the items of a whole project: its compositions, and the files that their objects show.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "model/project.h"

std::string MakeDefaultCompositionName(const MVProject& project);  // "Композиция 3"
MVSourceComposition& AddActiveComposition(MVProject& project, std::unique_ptr<MVSourceComposition> composition);

// Of every object that shows or plays a file, composition by composition.
std::vector<MVMediaSource*> CollectMediaItems(const MVProject& project);

std::vector<std::string> ListMissingMedia(const MVProject& project);  // their paths, each once

void SetMediaPath(MVMediaSource& item, const std::string& path);  // also of a film's own sound

int CountCompositionsUsingItem(const MVProject& project, const MVProjectItem& item);
// With all objects that show it. A composition is deleted, too.
void RemoveItemFromProject(MVProject& project, const MVProjectItem& item);

// No object in it lasts longer, nor do those that show it.
void SetCompositionDuration(MVProject& project, MVSourceComposition& composition, int64_t duration);

// The object shows another file from now on: there is a new one in its place, with its times, its place and parent, its
// masks, effects and volume. Null, and nothing has changed, when only one of the two files is a sound.
MVObject* ReplaceSourceKeepingProperties(MVSourceComposition& composition, MVObject& object, MVMediaSource& file);
// Likewise for all objects that show the file at `path`. False: there was none that could.
bool ReplaceMediaFile(MVProject& project, const std::string& path, MVMediaSource& file);
