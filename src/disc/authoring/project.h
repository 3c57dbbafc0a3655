// A video disc that is being made: its titles, and where its files and its image go.
#pragma once

#include <string>

#include "corelib/threads/task_context.h"
#include "disc/authoring/video_object.h"
#include "disc/image/burn_status.h"
#include "disc/image/compilation.h"

class LDiscAuthoringProject {
public:
    enum class Mode { Author, Burn, AuthorAndBurn };  // to burn needs what an earlier run has authored

    virtual ~LDiscAuthoringProject() = default;

    // From 1 on; asking for one behind the last adds a title.
    virtual MVDiscVideoObject& GetTitle(int number) = 0;
    virtual LResult Run(LTaskContext& task) = 0;  // the status has the reason of a failure

    Mode mode = Mode::AuthorAndBurn;
    std::string outputFolder;  // a fresh one of our own: its content is deleted
    std::string profile;       // of the encoder's settings
    std::string imagePath;     // "": on the disc in the drive
    int drive = 0;

    LBurnStatus status;
    LDiscCompilation compilation{""};  // the files of the disc, with its label
};
