// Makes video discs: the video goes into a title, the disc is authored, then written as often as there are copies.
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

    const std::unique_ptr<LDiscAuthoringProject> project;  // null: no video disc is of this type
};

LResult AuthorDisc(LTaskContext& task, const LDiscAuthoringRequest& request);

void AddClipToTitle(MVDiscVideoObject& title, const std::string& name, LDiscClip clip);
