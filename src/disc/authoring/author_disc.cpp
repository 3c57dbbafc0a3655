/*
 * Picks the project class for a disc type and leaves the work to that project's Run; a type
 * without a class gives a null project, which AuthorDisc reports as a failure.
 */
#include "disc/authoring/author_disc.h"

#include <utility>

#include "disc/bluray/authoring.h"
#include "disc/dvd/authoring.h"

namespace {

std::unique_ptr<LDiscAuthoringProject> MakeProject(LDiscType type) {
    switch (type) {
        case LDiscType::DvdVideo: return std::make_unique<LDvdVmgWriter>();
        case LDiscType::BlurayVideo: return std::make_unique<LBlurayAuthoringJob>();
        default: return nullptr;
    }
}

}  // namespace

LDiscAuthoringRequest::LDiscAuthoringRequest(LDiscType type) : project(MakeProject(type)) {}

LResult AuthorDisc(LTaskContext& task, const LDiscAuthoringRequest& request) {
    return request.project ? request.project->Run(task) : LResult::Failed;
}

void AddClipToTitle(MVDiscVideoObject& title, const std::string& name, LDiscClip clip) {
    // Each call sets the name again, so a title with several clips keeps the last one.
    title.name = name;
    title.clips.push_back(std::move(clip));
}
