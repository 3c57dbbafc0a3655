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

constexpr auto kPatience = std::chrono::seconds(120);  // on a machine that has much else to do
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

// Of the environment, as long as this lives.
class Variable {
public:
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

// Again and again, for two minutes at most: whether it worked.
bool Try(const std::function<bool()>& step) {
    const auto end = std::chrono::steady_clock::now() + kPatience;
    auto pause = kBetweenLooks;  // longer and longer: the program has work to do
    while (!step()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(pause);
        pause = std::min(pause * 3 / 2, kLongestPause);
    }
    return true;
}

}  // namespace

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
    const std::string screen = JoinPath(ScratchFolder(), "screen.json"), usual = getenv("QT_QPA_PLATFORM");
    EXPECT_TRUE(WriteWholeFile(screen, kScreen));
    const Variable platform("QT_QPA_PLATFORM", usual == "offscreen" ? "offscreen:configfile=" + screen : usual);
    const Variable variants("SPLIT_VARIANTS", hasNewFeatures_ ? "on" : "off");
    program_.emplace();
}

void Journey::MakeNewProject() {
    Await("Показывать этот диалог при запуске");
    Press("Новый проект");
    Await("Композиция 1");
}

void Journey::SetDuration(const std::string& duration) {
    Press("Изменить продолжительность композиции");
    Press("00:00:30.00");
    Enter(duration);
    Press("OK");
}

void Journey::Quit() {
    program_->Tell("key Ctrl+Q");
    EXPECT_EQ(program_->Wait(), 0);
}

void Journey::KillAndRecover() {
    program_.reset();  // kills it
    steps_ += "\n  kill";
    Start();
    Press("Что-то другое");
    Press("Загрузить");
    Await("Настройки композиции");  // can be used once the project is there
}

void Journey::Drag(const Place& from, const Place& to) {
    const std::string start = Find(from);
    Do("drag " + start + ' ' + Find(to));
}

void Journey::Choose(const std::string& item) { Do("pick " + item); }

void Journey::Enter(const std::string& text) {
    Key("Ctrl+A");
    Type(text);
    Key("Return");
}

// The editor stays open for half a second, whatever is pressed.
void Journey::LeaveText() {
    Try([&] {
        Key("Escape");
        return IsSeen("Добавить текст");
    });
}

void Journey::AwaitEndOf(const std::string& text) {
    if (!Try([&] { return !IsSeen(text); })) Fail("\"" + text + "\" stays");
}

void Journey::SignIn() {
    LParamMap page;
    const auto isOpen = [&] {
        const std::string answer = Do("opened"), address = answer.substr(0, answer.find('\n'));
        page = LParamMap(address.substr(address.find('?') + 1));
        return page.Has("redirect_uri");
    };
    if (!Try(isOpen)) Fail("No service has asked to sign in");
    const std::string token = "#access_token=good&state=" + page.GetString("state");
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
    std::string before, now;
    const auto standsStill = [&] {  // bars that come and go move it
        before = std::exchange(now, Look(place));
        return !now.empty() && now == before;
    };
    if (!Try(standsStill)) Fail("\"" + place.caption + "\" doesn't come. There is:\n" + Read(place.pane));
    return now;
}

// Empty: it isn't there, or can't be used yet.
std::string Journey::Look(const Place& place) {
    const std::string written = Read(place.pane), ruler = place.time.empty() ? "" : Read(kRuler);
    const std::vector<Written> captions = ReadCaptions(written), times = ReadCaptions(ruler);
    const Written* const found = FindCaption(captions, place.caption);
    const Written* const above = place.time.empty() ? found : FindCaption(times, place.time);
    if (!found && !captions.empty() && place.pane == kRows) Scroll(written);
    if (!found || !above || found->state != "on") return "";
    return "\"\" 0 " + (place.x > 0 ? FormatString("%g", place.x) : above->x) + ' ' + found->y;
}

// On to the next rows; behind the last ones come the first.
void Journey::Scroll(const std::string& rows) {
    const bool isAtEnd = std::exchange(scrolledFrom_, rows) == rows;
    program_->Do(FormatString("wheel \"\" %d %d", kRows, isAtEnd ? 1000 : -1));  // a dialog may have come
}

std::string ColorInVideo(const std::string& video, double seconds, int x, int y) {
    const std::string pixel =
        RunTool(FormatString("ffmpeg -v error -ss %g -i '%s' -frames:v 1 -vf 'crop=2:2:iw*%d/100:ih*%d/100,scale=1:1' "
                             "-f rawvideo -pix_fmt rgb24 -",
                             seconds, video, x, y));
    std::string levels;
    for (const char part : pixel) levels += static_cast<char>('0' + (static_cast<uint8_t>(part) * 4 + 127) / 255);
    return levels;
}

bool LookTheSame(const std::string& video, const std::string& other) {
    constexpr double kInvisible = 50;  // decibels between the signal and the noise, in the worst picture
    const std::string report = RunTool("ffmpeg -i '" + video + "' -i '" + other + "' -lavfi psnr -f null - 2>&1");
    const std::string_view worst = std::string_view(report).substr(report.rfind("min:") + 4);
    return worst.starts_with("inf") || ParseNumber(worst.substr(0, worst.find(' '))).value_or(0) > kInvisible;
}
