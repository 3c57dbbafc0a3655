#include "tests/app/journeys/journey.h"

#include <chrono>
#include <sstream>
#include <stdexcept>
#include <thread>

#include <signal.h>
#include <stdlib.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "tests/support/scratch.h"

namespace {

constexpr auto kPatience = std::chrono::seconds(60);  // on a machine that has much else to do
constexpr auto kBetweenLooks = std::chrono::milliseconds(10), kLongestPause = std::chrono::milliseconds(200);

// Of a small notebook: the desktop without a screen offers less.
constexpr char kScreen[] =
    R"({"screens": [{"name": "", "x": 0, "y": 0, "width": 1366, "height": 768, "dpr": 1,
                     "logicalDpi": 96, "logicalBaseDpi": 96}]})";

struct Written {
    std::string text, x, y, state;
};

std::vector<Written> ReadCaptions(const std::string& answer) {
    std::vector<Written> captions;
    std::istringstream lines(answer);
    for (Written next; lines >> next.x >> next.y >> next.state && std::getline(lines.ignore(), next.text);)
        captions.push_back(next);
    return captions;
}

// Behind the words, buttons have their keys or their state: "Проиграть (Пробел)".
const Written* FindCaption(const std::vector<Written>& captions, const std::string& text) {
    const auto isIt = [&](const Written& written) {
        const std::string_view rest = std::string_view(written.text).substr(std::min(text.size(), written.text.size()));
        return written.text.starts_with(text) && (rest.empty() || rest.starts_with(" (") || rest.starts_with(" ["));
    };
    const auto found = std::ranges::find_if(captions, isIt);
    return found == captions.end() ? nullptr : &*found;
}

}  // namespace

Journey::Place Journey::Row(const std::string& name, const std::string& time) {
    Place place = Row(name);
    place.time = time;
    return place;
}

void Journey::Start(const std::vector<std::string>& arguments) {
    const std::string usual = getenv("QT_QPA_PLATFORM"), screen = JoinPath(ScratchFolder(), "screen.json");
    EXPECT_TRUE(WriteWholeFile(screen, kScreen));
    if (usual == "offscreen") setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + screen).c_str(), 1);
    program_.emplace(arguments);
    setenv("QT_QPA_PLATFORM", usual.c_str(), 1);
}

void Journey::Quit() {
    program_->Tell("key Ctrl+Q");
    EXPECT_EQ(program_->Wait(), 0);
}

void Journey::Kill() {
    kill(program_->Id(), SIGKILL);
    program_->Wait();
}

void Journey::Drag(const Place& from, const Place& to) {
    const std::string start = Find(from);
    Do("drag " + start + ' ' + Find(to));
}

void Journey::DropFile(const Place& place, const std::string& path) {
    Do(FormatString("drop \"\" %d \"%s\"", place.pane, path));
}

void Journey::Choose(const std::string& item) { Do("pick " + item); }

void Journey::ChooseFile(const std::string& path) {
    Key("Ctrl+A");
    Type(path);
    Key("Return");
}

// The editor stays open for half a second, whatever is pressed.
void Journey::LeaveText() {
    const auto end = std::chrono::steady_clock::now() + kPatience;
    while (!IsSeen("Добавить текст") && std::chrono::steady_clock::now() < end) {
        Key("Escape");
        std::this_thread::sleep_for(kBetweenLooks);
    }
}

bool Journey::IsSeen(const std::string& text) { return FindCaption(ReadCaptions(Do("read \"\" 0")), text); }

std::string Journey::PathOf(const std::string& name) const { return JoinPath(home_.folder, name); }

std::string Journey::Do(const std::string& command) {
    if (!command.starts_with("read")) steps_ += "\n  " + command;
    const std::string answer = program_->Do(command);
    if (!answer.ends_with("ok\n")) Fail(answer);
    return answer;
}

void Journey::Fail(const std::string& why) {
    program_->Do("shot " + GalleryPath("journey"));
    throw std::runtime_error(why + "\nThe way there:" + steps_);
}

std::string Journey::Find(const Place& place) {
    if (place.caption.empty()) return FormatString("\"\" %d %g %g", place.pane, place.x, place.y);
    const auto end = std::chrono::steady_clock::now() + kPatience;
    std::string before;          // it may be on the move: bars come and go
    auto pause = kBetweenLooks;  // longer and longer: the program has work to do
    for (;; std::this_thread::sleep_for(pause), pause = std::min(pause * 3 / 2, kLongestPause)) {
        const auto look = [&](int pane) { return ReadCaptions(Do(FormatString("read \"\" %d", pane))); };
        const std::vector<Written> captions = look(place.pane);
        const std::vector<Written> times = place.time.empty() ? std::vector<Written>() : look(kRuler);
        const Written* const found = FindCaption(captions, place.caption);
        const Written* const above = place.time.empty() ? found : FindCaption(times, place.time);
        const std::string now = found && above && found->state == "on" ? "\"\" 0 " + above->x + ' ' + found->y : "";
        if (!now.empty() && now == before) return now;
        before = now;
        if (std::chrono::steady_clock::now() < end) continue;
        std::string seen;
        for (const Written& caption : captions) seen += "\n  " + caption.text;
        Fail("\"" + place.caption + "\" doesn't come. There is:" + seen);
    }
}

std::string ColourInFilm(const std::string& film, double seconds, int x, int y) {
    const std::string pixel =
        RunTool(FormatString("ffmpeg -v error -ss %g -i '%s' -frames:v 1 -vf 'crop=2:2:iw*%d/100:ih*%d/100,scale=1:1' "
                             "-f rawvideo -pix_fmt rgb24 -",
                             seconds, film, x, y));
    std::string levels;
    for (const char part : pixel) levels += static_cast<char>('0' + (static_cast<uint8_t>(part) * 4 + 127) / 255);
    return levels;
}
