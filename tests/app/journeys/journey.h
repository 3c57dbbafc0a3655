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
        double x = 0, y = 0;  // without a caption: points from the pane's corner
        std::string time;     // written on the ruler: the place lies below it
    };
    static Place Canvas(double x, double y) { return {kCanvas, x, y}; }
    static Place Ruler(const std::string& time) { return {kRuler, time}; }
    static Place Row(const std::string& name) { return {kRows, name}; }  // of the timeline
    static Place Row(const std::string& name, const std::string& time);  // where it crosses that time
    static Place ListedObject(const std::string& name) { return {kObjectList, name}; }

    void Start(const std::vector<std::string>& arguments = {});
    void Quit();  // by the user; whatever it asks is to be answered before
    void Kill();

    void Press(const Place& place) { Point("click", place); }
    void PressTwice(const Place& place) { Point("double", place); }
    void Drag(const Place& from, const Place& to);
    void DropFile(const Place& place, const std::string& path);
    void Choose(const std::string& item);  // from the menu or list that is open, else from the menu bar: "Файл/Выход"
    void ChooseFile(const std::string& path);  // in the file panel that is open
    void Type(const std::string& text) { Do("type " + text); }
    void Key(const std::string& keys) { Do("key " + keys); }  // "Ctrl+S"
    void LeaveText();                                         // after typing on the canvas
    void Await(const Place& place) { Find(place); }
    bool IsSeen(const std::string& text);

    // In the user's home folder.
    std::string PathOf(const std::string& name) const;

private:
    static constexpr int kCanvas = 100, kRuler = 300, kRows = 320, kObjectList = 1000;

    std::string Do(const std::string& command);
    std::string Find(const Place& place);  // for the driver
    [[noreturn]] void Fail(const std::string& why);
    void Point(const std::string& how, const Place& place) { Do(how + ' ' + Find(place)); }

    const FreshHome home_;
    std::optional<RunningProgram> program_;
    std::string steps_;
};

// Red, green and blue of a picture of a film, from 0 to 4 each: "400" is red. The place is in hundredths of its size.
std::string ColourInFilm(const std::string& film, double seconds, int x, int y);
