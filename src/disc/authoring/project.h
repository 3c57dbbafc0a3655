// A video disc that is being made: its titles, and where its files and its image go. Each kind of disc derives its own
// from it.
#pragma once

#include <string>

#include "corelib/threads/task_context.h"
#include "disc/authoring/video_object.h"
#include "disc/image/burn_status.h"
#include "disc/image/compilation.h"
#include "disc/image/disc_types.h"

class LDiscAuthoringProject {
public:
    enum class Mode { Author, Burn, AuthorAndBurn };  // Burn writes what an earlier run has authored

    virtual ~LDiscAuthoringProject() = default;

    // From 1 to 99, others count as 1; asking for one behind the last adds a title.
    virtual MVDiscVideoObject& GetTitle(int number) = 0;
    LResult Run(LTaskContext& task);

    Mode mode = Mode::AuthorAndBurn;
    std::string outputFolder;  // a fresh one of our own: its content is deleted
    std::string profile;       // of the encoder's settings
    std::string imagePath;     // "": on the disc in the drive
    int drive = 0;

    LDiscCompilation compilation{""};  // the files of the disc, with its label

    // After the run
    LBurnStatus status;
    std::string error;  // why it failed, for the user's eyes; "" when the user has been told already

protected:
    explicit LDiscAuthoringProject(LDiscType type) : type_(type) {}

    // Makes the files and lists them in the compilation. It may set `error`, where the status says too little.
    virtual LBurnStatus Author(LTaskContext& task) = 0;

private:
    const LDiscType type_;
};
