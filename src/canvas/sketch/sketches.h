// Stores the sketches of this run as image files, to which projects refer. Files that no saved project uses are deleted
// at the end.
#pragma once

#include <set>
#include <string>

#include "editor/session.h"

class LWindow;

class MVSketchContainer {
public:
    MVSketchContainer(MVEditorSession& session, LWindow& window);
    ~MVSketchContainer();

    std::vector<MVCommand> ListCommands();  // the command that opens the sketch window

    // Adds the image to the composition. If it can't be saved, tells the user and returns false.
    bool AddSketch(const LImageBuffer& image);

    // For a sketch that was being drawn when the last run was cut off. True if the user has added it to the project.
    bool OfferUnfinished();

    void KeepUsed();  // call it when the project was saved elsewhere, so that its sketches aren't deleted at the end

private:
    std::string Save(const LImageBuffer& image);  // "" on failure
    void KeepSaved();
    void MarkSketches();  // of older files, which don't tell them from other images
    void Draw();

    MVEditorSession& session_;
    LWindow& window_;
    std::string folder_;           // the folder of this run; created for the first sketch
    int next_ = 1;                 // number of the next file
    std::set<std::string> files_;  // files that no saved project uses
    LConnection saving_, opening_;
};
