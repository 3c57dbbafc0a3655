// A composition as a web page plays it: what a browser draws by itself, and the files made of everything else.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "model/composition.h"

// The type is what the page takes the object for: one that was rendered is an image or a video there.
struct MVHtml5Object {
    int id = 0;  // in the page; it names the object's file, too
    MVNodeType type = MVNodeType::None;
    std::unique_ptr<MVObject> object;  // a copy, of which the page shows what no file does. A sound has none
    int64_t start = 0, inPoint = 0, duration = 0;  // milliseconds: seen from start + inPoint on
    int parent = 0;                                // the id of a null object; 0: none
    int composition = -1;                          // the one that it shows, in MVHtml5Scene::compositions

    // What has to be made before the page can show or play it.
    enum File { None, Picture, Video, Sound, FullScreenVideo } file = None;
    std::unique_ptr<MVObject> sound;               // of a Sound: the object that is heard, cut to its time on the page
    std::unique_ptr<MVSourceComposition> content;  // of a Picture or Video: a scene with the object alone
    int64_t contentStart = 0;                      // the time of the first picture in that scene
    double pixelsPerUnit = 1;                      // as large as the page ever shows it

    // Once that is done
    std::string fileName;
    std::optional<MVMatrix> toUnits;  // from the pixels of the file
    bool isAlphaStacked = false;      // the lower half of the video holds the alpha of the upper one
};

struct MVHtml5Composition {
    const MVSourceComposition* source = nullptr;  // for its shape and background
    int64_t duration = 0;
    bool hasBackgroundImage = false;     // only the exported one
    std::vector<MVHtml5Object> objects;  // from the back to the front
};

struct MVHtml5ExportProblem {
    std::string object;
    MVNodeType type = MVNodeType::None;
    bool isSkipped = false;  // else it looks different
    std::string message;

    bool operator==(const MVHtml5ExportProblem&) const = default;
};

struct MVHtml5Scene {
    std::deque<MVHtml5Composition> compositions;  // the exported one first
    std::vector<MVHtml5ExportProblem> problems;
    std::vector<std::unique_ptr<MVSourceComposition>> scaled;  // copies that play at the speed of their object
    int lastId = 0;
};
