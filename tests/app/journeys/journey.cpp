/*
 * Drives the running program with text commands and turns captions on the screen into addresses
 * for them. A step such as Press goes through Find, which repeats Look until the place is there,
 * enabled and standing still; then Do sends the command with that address. Do notes the command in
 * steps_ and passes an answer without a closing "ok" to Fail, which takes a screenshot and throws
 * with the steps so far. Start has to come before such steps, since it creates program_. The
 * functions at the end judge exported videos with ffmpeg.
 */
#include "tests/app/journeys/journey.h"

#include <chrono>
#include <functional>
#include <sstream>
#include <stdexcept>
#include <thread>

#include <stdlib.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/param_map.h"
#include "tests/support/scratch.h"

namespace {

constexpr auto kPatience = std::chrono::seconds(120);  // even on a busy machine
constexpr auto kBetweenLooks = std::chrono::milliseconds(10), kLongestPause = std::chrono::milliseconds(200);
constexpr auto kUntilStored = std::chrono::seconds(2);  // a thread stores the last edit

// The screen of a small notebook. The offscreen platform's own one is smaller.
constexpr char kScreen[] =
    R"({"screens": [{"name": "", "x": 0, "y": 0, "width": 1366, "height": 768, "dpr": 1,
                     "logicalDpi": 96, "logicalBaseDpi": 96}]})";

struct Written {
    std::string text, x, y, state;
};

// A line holds x, y, the state and the caption, which comes last because it may contain spaces;
// ignore() skips the one space before it. The closing "ok" ends the loop: it is read as x, and
// nothing is left for y.
std::vector<Written> ReadCaptions(const std::string& answer) {
    std::vector<Written> captions;
    std::istringstream lines(answer);
    for (Written next; lines >> next.x >> next.y >> next.state && std::getline(lines.ignore(), next.text);)
        captions.push_back(next);
    return captions;
}

// Finds a caption. Buttons add their shortcut or state to it: "Проиграть (Пробел)".
const Written* FindCaption(const std::vector<Written>& captions, const std::string& text) {
    const auto isIt = [&](const Written& written) {
        // min() keeps substr from throwing when the caption is shorter than the text. The rest
        // decides: "Файл" matches "Файл (Ctrl+F)" but not "Файлы".
        const std::string_view rest = std::string_view(written.text).substr(std::min(text.size(), written.text.size()));
        return written.text.starts_with(text) && (rest.empty() || rest.starts_with(" (") || rest.starts_with(" ["));
    };
    const auto found = std::ranges::find_if(captions, isIt);
    // The pointer leads into the caller's vector, so it is valid only as long as that is.
    return found == captions.end() ? nullptr : &*found;
}

// Sets an environment variable, and restores it in the destructor.
class Variable {
public:
    // The old value is copied before setenv replaces it, as getenv's result may not survive that.
    // Only the pointer to the name is kept, so the name must outlive the object, as a literal
    // does.
    Variable(const char* name, const std::string& value) : name_(name), usual_(getenv(name)) {
        setenv(name, value.c_str(), 1);
    }
    ~Variable() { setenv(name_, usual_.c_str(), 1); }
    Variable(const Variable&) = delete;
    Variable& operator=(const Variable&) = delete;

private:
    const char* const name_;
    const std::string usual_;
};

// Repeats the step until it succeeds. Returns false after the time limit.
bool Try(const std::function<bool()>& step) {
    const auto end = std::chrono::steady_clock::now() + kPatience;
    auto pause = kBetweenLooks;  // grows, so that the program gets on with its work
    while (!step()) {
        // Checked after a failed step, so the step runs at least once, and a slow one isn't cut
        // short.
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(pause);
        // In whole milliseconds: 10, 15, 22, 33, 49, 73, 109, 163, then 200 for good.
        pause = std::min(pause * 3 / 2, kLongestPause);
    }
    return true;
}

}  // namespace

// The caption gives the height and the time gives the horizontal position; Look puts them
// together.
Journey::Place Journey::Row(const std::string& name, const std::string& time) {
    Place place = Row(name);
    place.time = time;
    return place;
}

Journey::Place Journey::AtRow(const std::string& name, double x) {
    Place place = Row(name);
    place.x = x;
    return place;
}

void Journey::Start() {
    // The usual platform is read anew on each start. KillAndRecover calls this again, and the
    // comparison below works then because Variable has restored the plain name.
    const std::string screen = JoinPath(ScratchFolder(), "screen.json"), usual = getenv("QT_QPA_PLATFORM");
    EXPECT_TRUE(WriteWholeFile(screen, kScreen));
    const Variable platform("QT_QPA_PLATFORM", usual == "offscreen" ? "offscreen:configfile=" + screen : usual);
    const Variable variants("SPLIT_VARIANTS", hasNewFeatures_ ? "on" : "off");
    // Must stay in the scope of both variables, which get their old values back on return.
    program_.emplace();
}

void Journey::MakeNewProject() {
    Await("Показывать этот диалог при запуске");
    Press("Новый проект");
    Await("Композиция 1");
}

void Journey::SetDuration(const std::string& duration) {
    Press("Изменить продолжительность композиции");
    // The field is found by its present value, so this works only while the composition still has
    // the 30 seconds of a new project.
    Press("00:00:30.00");
    Enter(duration);
}

void Journey::Quit() {
    // Not sent through Do, which would insist on an "ok" from a program that is going away.
    program_->Tell("key Ctrl+Q");
    EXPECT_EQ(program_->Wait(), 0);
}

void Journey::KillAndRecover() {
    // Without this wait the last edit might not be stored yet, and the recovered project would
    // lack it.
    std::this_thread::sleep_for(kUntilStored);
    program_.reset();  // kills the program
    // Noted by hand, since the kill doesn't pass through Do.
    steps_ += "\n  kill";
    Start();
    Press("Загрузить");
    Press("Что-то другое");
    Await("Настройки композиции");  // enabled as soon as the project exists
}

void Journey::Drag(const Place& from, const Place& to) {
    // Has its own statement because the operands of + may be evaluated in either order, and Find
    // can scroll the timeline.
    const std::string start = Find(from);
    Do("drag " + start + ' ' + Find(to));
}

void Journey::Choose(const std::string& item) { Do("pick " + item); }

void Journey::Enter(const std::string& text) {
    Key("Ctrl+A");
    Type(text);
    Key("Return");
}

// For half a second after it has opened, the text editor ignores keys that would close it.
void Journey::LeaveText() {
    // Sends Escape again in each round, since an early one has no effect. The enabled "Добавить
    // текст" shows that the editor is closed.
    Try([&] {
        Key("Escape");
        return IsSeen("Добавить текст");
    });
}

void Journey::AwaitEndOf(const std::string& text) {
    // Look treats a disabled caption like a missing one, so the wait also ends when the control is
    // disabled.
    if (!Try([&] { return !IsSeen(text); })) Fail("\"" + text + "\" stays");
}

void Journey::SignIn() {
    LParamMap page;
    const auto isOpen = [&] {
        const std::string answer = Do("opened"), address = answer.substr(0, answer.find('\n'));
        // Without a "?" find gives npos, and npos + 1 is 0: the whole answer is parsed, has no
        // redirect_uri, and Try asks again.
        page = LParamMap(address.substr(address.find('?') + 1));
        return page.Has("redirect_uri");
    };
    if (!Try(isOpen)) Fail("No service has asked to sign in");
    // The state goes back unchanged, as OAuth demands, so that the program can match the reply to
    // its request.
    const std::string token = "#access_token=good&state=" + page.GetString("state");
    // Plays the browser's part: a second instance gets the redirect address as its argument and
    // must exit with 0.
    EXPECT_EQ(RunningProgram({page.GetString("redirect_uri") + token}).Wait(), 0);
}

void Journey::StartExport(const std::string& name, const Choices& choices) {
    Choose("Файл/Сохранить видео...");
    Press("Файл");
    Press("Видео файл...");
    Await("Имя файла:");
    Type(name);
    for (const auto& [shown, wanted] : choices) {
        Press(shown.c_str());
        Choose(wanted);
    }
    Press("Создать");
}

void Journey::ExportVideo(const std::string& name, const Choices& choices) {
    StartExport(name, choices);
    Await("Видео сохранено");
    Press("Закрыть");
}

std::string Journey::PathOf(const std::string& name) const { return JoinPath(home_.folder, name); }

std::string Journey::Do(const std::string& command) {
    // Reads are left out because Look repeats them while it waits, which would bury the real
    // steps.
    if (!command.starts_with("read")) steps_ += "\n  " + command;
    const std::string answer = program_->Do(command);
    if (!answer.ends_with("ok\n")) Fail(answer);
    return answer;
}

void Journey::Fail(const std::string& why) {
    // Calls the program directly: Journey::Do would come back here if the screenshot failed, too.
    program_->Do("shot " + GalleryPath("journey"));
    throw std::runtime_error(why + "\nThe way there:" + steps_);
}

std::string Journey::Find(const Place& place) {
    // A bare point needs no search or waiting: Canvas(150, 60) becomes "" 100 150 60.
    if (place.caption.empty()) return FormatString("\"\" %d %g %g", place.pane, place.x, place.y);
    std::string before, now;
    const auto standsStill = [&] {  // true if the place no longer moves; it does while bars appear or disappear
        // Keeps the previous look in before and the new one in now. It takes two equal looks in a
        // row, so the first one never suffices.
        before = std::exchange(now, Look(place));
        return !now.empty() && now == before;
    };
    if (!Try(standsStill)) Fail("\"" + place.caption + "\" doesn't come. There is:\n" + Read(place.pane));
    return now;
}

// Returns the place's address for the driver; "" if it isn't there or is disabled.
std::string Journey::Look(const Place& place) {
    const std::string written = Read(place.pane), ruler = place.time.empty() ? "" : Read(kRuler);
    const std::vector<Written> captions = ReadCaptions(written), times = ReadCaptions(ruler);
    const Written* const found = FindCaption(captions, place.caption);
    const Written* const above = place.time.empty() ? found : FindCaption(times, place.time);
    // Scrolls one page per look, so the repeated looks of Find search the whole timeline.
    if (!found && !captions.empty() && place.pane == kRows) Scroll(written);
    if (!found || !above || found->state != "on") return "";
    // A fixed x comes first, then that of the time, then the caption's own. With a row at height
    // 240, KeyMark gives "" 0 41 240, and a time whose caption is at 520 gives "" 0 520 240.
    return "\"\" 0 " + (place.x > 0 ? FormatString("%g", place.x) : above->x) + ' ' + found->y;
}

// Scrolls down a page; from the end back to the start.
void Journey::Scroll(const std::string& rows) {
    // If the rows are the same as before the last scrolling, that moved nothing, so the end is
    // reached.
    const bool isAtEnd = std::exchange(scrolledFrom_, rows) == rows;
    // There is no answer if a dialog has opened.
    program_->Do(FormatString("wheel \"\" %d %d", kRows, isAtEnd ? 1000 : -1));
}

std::string ColorInVideo(const std::string& video, double seconds, int x, int y) {
    // Takes a square of two by two pixels and shrinks it to a single one, which arrives as three
    // bytes. The high frame rate repeats frames, so that one lies close to the wanted time.
    const std::string pixel =
        RunTool(FormatString("ffmpeg -v error -i '%s' -ss %g -frames:v 1 "
                             "-vf 'fps=100,crop=2:2:iw*%d/100:ih*%d/100,scale=1:1' -f rawvideo -pix_fmt rgb24 -",
                             video, seconds, x, y));
    std::string levels;
    // Rounds to the nearest of five levels: 255 gives 1147 / 255 = 4, 128 gives 639 / 255 = 2, and
    // 31 still gives 0. This absorbs the small errors of compression. The cast matters where char
    // is signed.
    for (const char part : pixel) levels += static_cast<char>('0' + (static_cast<uint8_t>(part) * 4 + 127) / 255);
    return levels;
}

bool LookTheSame(const std::string& video, const std::string& other) {
    constexpr double kInvisible = 50;  // decibels; the least signal-to-noise ratio of any frame
    const std::string report = RunTool("ffmpeg -i '" + video + "' -i '" + other + "' -lavfi psnr -f null - 2>&1");
    // ffmpeg prints its summary last, hence rfind. From "min:52.31 max:60" the number 52.31 is cut
    // out, which passes; equal videos give "inf", and an unreadable number counts as 0 and fails.
    const std::string_view worst = std::string_view(report).substr(report.rfind("min:") + 4);
    return worst.starts_with("inf") || ParseNumber(worst.substr(0, worst.find(' '))).value_or(0) > kInvisible;
}
