// Creates video discs: adds the video to a title, authors the disc, and writes all copies.
//
//   LDiscAuthoringRequest disc(LDiscType::BlurayVideo);
//   AddClipToTitle(disc.project->GetTitle(1), "Отпуск", {.video = video, .sound = sound});
//   disc.project->mode = LDiscAuthoringProject::Mode::Author;
//   if (AuthorDisc(task, disc) == LResult::Failed) ShowError(window, disc.project->error);
#pragma once

#include <memory>

#include "disc/authoring/project.h"

struct LDiscAuthoringRequest {
    explicit LDiscAuthoringRequest(LDiscType type);

    const std::unique_ptr<LDiscAuthoringProject> project;  // null if the type isn't that of a video disc
};

LResult AuthorDisc(LTaskContext& task, const LDiscAuthoringRequest& request);

void AddClipToTitle(MVDiscVideoObject& title, const std::string& name, LDiscClip clip);
