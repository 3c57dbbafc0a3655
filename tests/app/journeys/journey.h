// Somebody's way through the whole program, from an empty home folder on. It reads as they would tell it:
//
//   Start();
//   Press("Новый проект");
//   Press("Новый объект");
//   Choose("Прямоугольник");
//   Drag(Canvas(150, 60), Canvas(250, 120));
//   Press(Ruler("01s"));
//
// Places are named by what is written there, or by the tip of a button. Each step waits for its place; when it
// doesn't come the journey ends and tells what is on the screen. GALLERY=folder keeps a picture of it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "tests/app/running_program.h"

class Journey : public testing::Test {
protected:
    struct Place {
        Place(const char* written) : caption(written) {}  // wherever it is
        Place(int inPane, std::string written) : pane(inPane), caption(std::move(written)) {}
        Place(int inPane, double pointsX, double pointsY) : pane(inPane), x(pointsX), y(pointsY) {}

        int pane = 0;  // the view's id
        std::string caption;
        double x = 0, y = 0;  // points from the pane's corner, where no caption or time tells
        std::string time;     // written on the ruler: the place lies below it
    };
    static Place Canvas(double x, double y) { return {kCanvas, x, y}; }
    static Place Ruler(const std::string& time) { return {kRuler, time}; }
    static Place ListedObject(const std::string& name) { return {kObjectList, name}; }
    static Place Curves(double x, double y) { return {kCurves, x, y}; }
    // Of the timeline, which is scrolled as needed.
    static Place Row(const std::string& name) { return {kRows, name}; }
    static Place Row(const std::string& name, const std::string& time);         // where it crosses that time
    static Place Triangle(const std::string& name) { return AtRow(name, 12); }  // unfolds the row
    static Place KeyMark(const std::string& name) { return AtRow(name, 41); }
    static Place Value(const std::string& name) { return AtRow(name, 255); }

    void Start();
    void MakeNewProject();                          // from the welcome on; of 30 seconds
    void SetDuration(const std::string& duration);  // of the composition: "00:00:02.00"
    void Quit();                                    // by the user; whatever it asks is to be answered before
    void KillAndRecover();                          // what wasn't saved is there again

    void Press(const Place& place) { Point("click", place); }
    void OpenMenu(const Place& place) { Point("menu", place); }  // of what is there
    void Drag(const Place& from, const Place& to);
    void Choose(const std::string& item);  // from the menu or list that is open, else from the menu bar: "Файл/Выход"
    void Type(const std::string& text) { Do("type " + text); }
    void Key(const std::string& keys) { Do("key " + keys); }  // "Ctrl+S"
    void Enter(const std::string& text);                      // in place of what a field holds: a file panel, too
    void LeaveText();                                         // after typing on the canvas
    void Await(const Place& place) { Find(place); }
    void AwaitEndOf(const std::string& text);
    void SignIn();  // on the page of a service, which the browser shows

    using Choices = std::vector<std::pair<std::string, std::string>>;  // what the page shows, and what is wanted
    void StartExport(const std::string& name, const Choices& choices = {});
    void ExportVideo(const std::string& name, const Choices& choices = {});  // into the folder "Videos"

    std::string PathOf(const std::string& name) const;  // in the user's home folder

    bool hasNewFeatures_ = false;  // those that come in two forms are new or usual ones, all of them

private:
    static constexpr int kCanvas = 100, kRuler = 300, kCurves = 304, kRows = 320, kObjectList = 1000;

    static Place AtRow(const std::string& name, double x);
    std::string Do(const std::string& command);
    bool IsSeen(const std::string& text) { return !Look(text.c_str()).empty(); }
    std::string Read(int pane) { return Do("read \"\" " + std::to_string(pane)); }
    std::string Find(const Place& place);  // for the driver
    std::string Look(const Place& place);
    void Scroll(const std::string& rows);
    [[noreturn]] void Fail(const std::string& why);
    void Point(const std::string& how, const Place& place) { Do(how + ' ' + Find(place)); }

    const FreshHome home_;
    std::optional<RunningProgram> program_;
    std::string steps_, scrolledFrom_;
};

// Red, green and blue of a picture of a video, from 0 to 4 each: "400" is red. The place is in hundredths of its size.
std::string ColorInVideo(const std::string& video, double seconds, int x, int y);

// Whether people see no difference. Projects keep six decimals, so that letters may differ by a shade.
bool LookTheSame(const std::string& video, const std::string& other);
