// The sketches of this run, as image files that projects refer to. Those that no saved project shows go at the end.
#pragma once

#include <set>
#include <string>

#include "editor/session.h"

class LWindow;

class MVSketchContainer {
public:
    MVSketchContainer(MVEditorSession& session, LWindow& window);
    ~MVSketchContainer();

    std::vector<MVCommand> ListCommands();  // opens the sketch window

    // Adds the image to the composition; false, and the user knows, when it can't be stored.
    bool AddSketch(const LImageBuffer& image);

private:
    std::string Save(const LImageBuffer& image);  // "": that has failed
    void KeepSaved();
    void Draw();

    MVEditorSession& session_;
    LWindow& window_;
    std::string folder_;           // of this run; made with the first sketch
    int next_ = 1;                 // the number of the next one
    std::set<std::string> files_;  // that no saved project shows
    LConnection saving_;
};
