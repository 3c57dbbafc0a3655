// The base class of video discs that are being created. It has the titles, and the places for the files and the disc
// image.
#pragma once

#include <string>

#include "corelib/threads/task_context.h"
#include "disc/authoring/video_object.h"
#include "disc/image/burn_status.h"
#include "disc/image/compilation.h"
#include "disc/image/disc_types.h"

class LDiscAuthoringProject {
public:
    enum class Mode { Author, Burn, AuthorAndBurn };  // Burn writes the files that an earlier run has authored

    virtual ~LDiscAuthoringProject() = default;

    // Numbers outside of 1 to 99 count as 1. The number after the last title adds a new title.
    virtual MVDiscVideoObject& GetTitle(int number) = 0;
    LResult Run(LTaskContext& task);

    Mode mode = Mode::AuthorAndBurn;
    std::string outputFolder;  // must be a new folder, since its content is deleted
    std::string profile;       // the name of the profile with the encoder's settings
    std::string imagePath;     // "" writes to the disc in the drive
    int drive = 0;

    LDiscCompilation compilation{""};  // the files and the label of the disc

    // Results of Run
    LBurnStatus status;
    std::string error;  // a message for the user; "" if the user has already been told

protected:
    explicit LDiscAuthoringProject(LDiscType type) : type_(type) {}

    // Creates the files and adds them to the compilation. Can set `error` if the status doesn't tell enough.
    virtual LBurnStatus Author(LTaskContext& task) = 0;

private:
    const LDiscType type_;
};
