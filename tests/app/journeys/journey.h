// A user's way through the whole program, starting with an empty home folder:
//   Start();
//   Press("Новый проект");
//   Press("Новый объект");
//   Choose("Прямоугольник");
//   Drag(Canvas(150, 60), Canvas(250, 120));
//   Press(Ruler("01s"));
//
// Places are named by their caption or by a button's tip. Each step waits until its place appears; if it doesn't, the
// journey fails and prints what is on the screen. GALLERY=folder keeps a screenshot.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "tests/app/running_program.h"

class Journey : public testing::Test {
protected:
    struct Place {
        Place(const char* written) : caption(written) {}  // any control with this caption
        Place(int inPane, std::string written) : pane(inPane), caption(std::move(written)) {}
        Place(int inPane, double pointsX, double pointsY) : pane(inPane), x(pointsX), y(pointsY) {}

        int pane = 0;  // the tag of the view
        std::string caption;
        double x = 0, y = 0;  // points from the pane's corner, if neither a caption nor a time gives the place
        std::string time;     // a caption of the ruler; the place is below it
    };
    static Place Canvas(double x, double y) { return {kCanvas, x, y}; }
    static Place Ruler(const std::string& time) { return {kRuler, time}; }
    static Place ListedObject(const std::string& name) { return {kObjectList, name}; }
    static Place Curves(double x, double y) { return {kCurves, x, y}; }
    // A row of the timeline, which is scrolled to it.
    static Place Row(const std::string& name) { return {kRows, name}; }
    static Place Row(const std::string& name, const std::string& time);         // the point of the row at that time
    static Place Triangle(const std::string& name) { return AtRow(name, 12); }  // unfolds the row
    static Place KeyMark(const std::string& name) { return AtRow(name, 41); }
    static Place Value(const std::string& name) { return AtRow(name, 255); }

    void Start();
    void MakeNewProject();                          // begins at the welcome screen; the project lasts 30 seconds
    void SetDuration(const std::string& duration);  // for example "00:00:02.00"
    void Quit();                                    // quits as users do; all questions must have been answered
    void KillAndRecover();                          // kills the program, restarts it, and recovers the unsaved project

    void Press(const Place& place) { Point("click", place); }
    void OpenMenu(const Place& place) { Point("menu", place); }  // opens the context menu
    void Drag(const Place& from, const Place& to);
    void Choose(const std::string& item);  // uses the open menu or list; if there is none, the menu bar: "Файл/Выход"
    void Type(const std::string& text) { Do("type " + text); }
    void Key(const std::string& keys) { Do("key " + keys); }  // for example "Ctrl+S"
    void Enter(const std::string& text);  // replaces the content of a field; also works in file panels
    void LeaveText();                     // ends text input on the canvas
    void Await(const Place& place) { Find(place); }
    void AwaitEndOf(const std::string& text);
    void SignIn();  // signs in on the service's page in the browser

    using Choices = std::vector<std::pair<std::string, std::string>>;  // captions and values of the page's controls
    void StartExport(const std::string& name, const Choices& choices = {});
    void ExportVideo(const std::string& name, const Choices& choices = {});  // exports to the folder "Videos"

    std::string PathOf(const std::string& name) const;  // returns a path in the user's home folder

    bool hasNewFeatures_ = false;  // true if the feature variants are on

private:
    static constexpr int kCanvas = 100, kRuler = 300, kCurves = 304, kRows = 320, kObjectList = 1000;

    static Place AtRow(const std::string& name, double x);
    std::string Do(const std::string& command);
    bool IsSeen(const std::string& text) { return !Look(text.c_str()).empty(); }
    std::string Read(int pane) { return Do("read \"\" " + std::to_string(pane)); }
    std::string Find(const Place& place);  // returns the address of the place for the driver
    std::string Look(const Place& place);
    void Scroll(const std::string& rows);
    [[noreturn]] void Fail(const std::string& why);
    void Point(const std::string& how, const Place& place) { Do(how + ' ' + Find(place)); }

    const FreshHome home_;
    std::optional<RunningProgram> program_;
    std::string steps_, scrolledFrom_;
};

// Red, green and blue of a pixel of the video, each from 0 to 4: "400" is red. The place is in percent of the
// frame's size.
std::string ColorInVideo(const std::string& video, double seconds, int x, int y);

// True if no difference can be seen. Projects store six decimals, so letters may differ by a shade.
bool LookTheSame(const std::string& video, const std::string& other);
