// A composition prepared for a web page: objects that the browser draws, and objects that become files.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "model/composition.h"

// `type` is the type in the page: a rendered object is an image or a video there.
struct MVHtml5Object {
    int id = 0;  // in the page; also the name of the object's file
    MVNodeType type = MVNodeType::None;
    std::unique_ptr<MVObject> object;              // a copy without the parts that are in a file; null for sounds
    int64_t start = 0, inPoint = 0, duration = 0;  // milliseconds; visible from start + inPoint on
    int parent = 0;                                // the id of a null object; 0 if there is none
    int composition = -1;                          // for nested compositions: the index in MVHtml5Scene::compositions
    std::optional<int64_t> still;                  // for those that are paused: the time at which they stand still

    // The file that has to be made for the object.
    enum File { None, Picture, Video, Sound, FullScreenVideo } file = None;
    std::unique_ptr<MVObject> sound;               // for Sound: the audible object, cut to its time on the page
    std::unique_ptr<MVSourceComposition> content;  // for Picture and Video: a composition with only this object
    int64_t offset = 0;                            // leads from its times to those of the exported composition
    double pixelsPerUnit = 1;                      // high enough for the largest size on the page
    MVMatrix toPage;                               // converts its units to pixels of the page while it rests

    // Set after the file has been made
    std::string fileName;
    std::optional<MVMatrix> toUnits;  // converts pixels of the file to units of the object
    bool isAlphaStacked = false;      // the lower half of the video holds the alpha of the upper one
};

struct MVHtml5Composition {
    const MVSourceComposition* source = nullptr;  // provides the aspect ratio and the background
    int64_t duration = 0;
    bool hasBackgroundImage = false;     // only for the exported composition
    std::vector<MVHtml5Object> objects;  // from the back to the front
};

struct MVHtml5ExportProblem {
    std::string object;
    MVNodeType type = MVNodeType::None;
    bool isSkipped = false;  // true if the object is missing, false if it only looks different
    std::string message;

    bool operator==(const MVHtml5ExportProblem&) const = default;
};

struct MVHtml5Scene {
    std::deque<MVHtml5Composition> compositions;  // the exported composition is the first
    std::vector<MVHtml5ExportProblem> problems;
    bool isDiskFull = false;  // true if a video couldn't be written for that reason
    // Copies with times adapted to the speed of the object that shows them.
    std::vector<std::unique_ptr<MVSourceComposition>> scaled;
    int lastId = 0;
};
