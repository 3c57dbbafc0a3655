/*
 * Parses texts into LJsonValue and checks values, lookups, fault messages and cancelling. Parse
 * wants a whole valid document and reports faults through the task's status, while ParseQuietly
 * picks the document out of surrounding text. Write turns a value back into text, so that Python
 * can compare documents and damaged input can be walked through to its last value.
 */
#include "corelib/parsers/json.h"

#include <fstream>
#include <random>

#include <gtest/gtest.h>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"

namespace {

using Type = LJsonValue::Type;

// Keeps the last status, which after a failed parse is the fault message.
struct Messages : LPlainTaskContext {
    void SetStatus(const std::string& text) override { last = text; }
    std::string last;
};

LJsonValue Parse(const std::string& text) {
    Messages task;
    LJsonValue value;
    EXPECT_EQ(value.Parse(task, text), LResult::Done) << text.substr(0, 200) << "\n" << task.last;
    return value;
}

// Calls itself for each inner value. Names and texts are escaped again by %J; numbers are copied
// as the text they were read from, so no digit is lost in a conversion.
void Write(const LJsonValue& value, std::string& to) {
    const bool isObject = value.GetType() == Type::Object;
    if (isObject || value.GetType() == Type::Array) {
        to += isObject ? '{' : '[';
        const char* comma = "";
        for (const LJsonValue& inner : value) {
            to += comma;
            if (isObject) AppendFormat(to, "\"%J\":", inner.Name());
            Write(inner, to);
            comma = ",";
        }
        to += isObject ? '}' : ']';
    } else if (value.GetType() == Type::Text) {
        AppendFormat(to, "\"%J\"", value.Text());
    } else {
        to += value.GetType() == Type::Null ? "null" : value.Text();
    }
}

}  // namespace

TEST(Json, Reply) {
    const LJsonValue reply = Parse(
        R"({"a": 1, "b": [true, null, "x\u00e9"], "items": [{"id": 1}, {"id": 2, "name": "\uD83D\uDE00\/\\"}], "a": 5})");
    EXPECT_EQ(reply["a"].Integer(), 5) << "the last one of a name";
    EXPECT_EQ(reply["b"].Size(), 3u);
    EXPECT_TRUE(reply["b"][0].Boolean());
    EXPECT_EQ(reply["b"][1].GetType(), Type::Null);
    EXPECT_EQ(reply["b"][2].Text(), "xé");
    EXPECT_EQ(reply["items"][1]["name"].Text(), "😀/\\");
    std::string ids;
    for (const LJsonValue& item : reply["items"]) ids += item["id"].Text();
    EXPECT_EQ(ids, "12");

    // Index 7 doesn't exist, and each further lookup on a missing value gives a missing one again.
    // Callers can therefore follow a long path and check once at the end.
    const LJsonValue missing = reply["items"][7]["id"][0];
    EXPECT_FALSE(missing.Exists());
    EXPECT_EQ(missing.Text() + missing.Name(), "");
    EXPECT_EQ(missing.Number(), 0);
    for (const LJsonValue& item : missing) ADD_FAILURE() << item.Text();
}

TEST(Json, FindsTextsInWhateverStandsAround) {
    LJsonValue reply;
    // The brace inside the text "}\"x" must not count as the end of the object.
    reply.ParseQuietly(R"(HTTP: {"a":{"b":[{"c":1},{"c":"}\"x"}]}} and more {)");
    EXPECT_EQ(reply.Find("a/b[1]/c").Text(), "}\"x");
    // In turn: a name that isn't at the root, an index past the two elements, a negative index,
    // and a name with a level left out.
    for (const char* path : {"b", "a/b[2]/c", "a/b[-1]/c", "a/c"}) EXPECT_FALSE(reply.Find(path).Exists()) << path;
    for (const char* text : {"", "no reply", "{\"a\"", "}{"}) {
        reply.ParseQuietly(text);
        EXPECT_FALSE(reply.Exists()) << text;
    }
}

TEST(Json, Numbers) {
    // This locale has a decimal comma; "0.5" must be read with a point all the same.
    const RussianLocale comma;
    const struct {
        const char* text;
        Type type;
        double number;
        int64_t integer;
    } cases[] = {
        {"3", Type::Integer, 3, 3},
        {"-3", Type::Real, -3, -3},
        {"0.5", Type::Real, 0.5, 0},
        {"-1.5e3", Type::Real, -1500, -1500},
        {"99999999999999999999", Type::Integer, 9223372036854775807., INT64_MAX},
        {"1e999", Type::Real, HUGE_VAL, 9200000000000000000},
        {"1e-999", Type::Real, 0, 0},
    };
    // Only digits without a sign make an Integer, so "-3" is Real. Too many digits stop at
    // INT64_MAX, whereas the infinite 1e999 gives 9200000000000000000 as an integer.
    for (const auto& c : cases) {
        const LJsonValue value = Parse(c.text);
        EXPECT_EQ(value.GetType(), c.type) << c.text;
        EXPECT_EQ(value.Number(), c.number) << c.text;
        EXPECT_EQ(value.Integer(), c.integer) << c.text;
    }
}

TEST(Json, SaysWhereTheFaultIs) {
    const struct {
        const char *text, *message;
    } cases[] = {
        {"[1,2][3,4]", "Error near(1:10): Должно быть точно одно значение корня."},
        {"", "Error near(1:0): Должно быть точно одно значение корня."},
        {"\"text\"", "Error near(1:6): Должно быть точно одно значение корня."},
        {"{\r\n\"a\":1,\r\"b\": \"open}\n", "Error near(3:5): Строка не лимитирована двойными кавычками."},
        {"[\"\\\"]", "Error near(1:1): Строка не лимитирована двойными кавычками."},
        {"[\"\\u00g0\"]", "Error near(1:9): Символ за пределами [0; F]"},
        {"[12x]", "Error near(1:4): Не удалось интерпретировать значение."},
        {"{\"a\":[1,2", "Error near(1:9): Не удалось интерпретировать значение."},
        {"{a:1}", "Error near(1:1): Текст не окружен двойными кавычками."},
    };
    // Positions are line:column, with the line counted from 1 and the column as the number of
    // characters before the place. In the fourth case "\r\n" and the lone "\r" are one line break
    // each, and the open text starts after the five characters "b": and a blank, hence 3:5.
    for (const auto& c : cases) {
        Messages task;
        LJsonValue value;
        EXPECT_EQ(value.Parse(task, c.text), LResult::Failed) << c.text;
        EXPECT_EQ(task.last, c.message) << c.text;
        EXPECT_FALSE(value.Exists());
    }
}

TEST(Json, AnyDepth) {
    const size_t depth = 1000000;
    // Parsing with a function call for each level would need a million nested calls and overflow
    // the stack.
    LJsonValue value = Parse(std::string(depth, '[') + std::string(depth, ']'));
    // Each step replaces the value by a part of itself, so that part must outlive the old whole.
    // After depth - 1 steps the innermost, empty array is left.
    for (size_t i = 1; i < depth; ++i) value = value[0];
    EXPECT_EQ(value.Size(), 0u);
}

TEST(Json, StopsWhenToldTo) {
    StoppedTask task(2);
    LJsonValue value;
    // About 20 million blanks are passed over without the stop being noticed; the same amount of
    // numbers below is cancelled.
    EXPECT_EQ(value.Parse(task, "[" + std::string(20 << 20, ' ') + "]"), LResult::Done) << "blanks are no work";
    std::string numbers = "[0";
    while (numbers.size() < 20 << 20) numbers += ",1";
    EXPECT_EQ(value.Parse(task, numbers + "]"), LResult::Cancelled);
    // The value held an empty array from the first call, so a cancelled parse also clears what was
    // there before.
    EXPECT_FALSE(value.Exists());
}

// Documents that Python made are read and written again; Python judges whether they still say the same.
TEST(Json, AgreesWithPython) {
    const std::string folder = ScratchFolder();
    std::ofstream(folder + "/make.py") << R"(
import json, random, sys
random.seed(7)
letters = 'aя"\\/\n\t\b\x01 {}[]:,é😀'
def text(): return ''.join(random.choices(letters, k=random.randrange(12)))
def value(depth):
    kind = random.randrange(8 if depth < 6 else 6)
    if kind == 0: return random.choice([True, False, None])
    if kind == 1: return random.randrange(-2**53, 2**63)
    if kind == 2: return random.gauss(0, 1) * 10 ** random.randrange(-300, 300)
    if kind < 6: return text()
    if kind == 6: return [value(depth + 1) for i in range(random.randrange(8))]
    return {text(): value(depth + 1) for i in range(random.randrange(8))}
for i in range(300):
    print(json.dumps([value(0) for i in range(9)], ensure_ascii=i % 2 == 0, separators=random.choice([',:', ['\t, ', ' : ']])))
)";
    // The strict zip raises an error if the numbers of lines differ, so a lost document can't go
    // unnoticed.
    std::ofstream(folder + "/judge.py") << R"(
import json, sys
same = [json.loads(a) == json.loads(b) for a, b in zip(open(sys.argv[1]), open(sys.argv[2]), strict=True)]
print(same.count(True), same.count(False))
)";
    RunTool("python3 " + folder + "/make.py >" + folder + "/made");
    std::ifstream made(folder + "/made");
    std::ofstream written(folder + "/written");
    for (std::string line; std::getline(made, line);) {
        std::string again;
        Write(Parse(line), again);
        written << again << "\n";
    }
    // Flushes the file before Python opens it.
    written.close();
    EXPECT_EQ(RunTool("python3 " + folder + "/judge.py " + folder + "/made " + folder + "/written"), "300 0\n");
}

TEST(Json, DamagedTextsDoNoHarm) {
    const std::string good = R"({"a":[1,-2.5e3,"x\u00e9\uD83D\uDE00",{"b":null,"c":{}}],"d":"\\\"","e":[[],true]})";
    std::mt19937 random(5);
    for (int i = 0; i < 20000; ++i) {
        // Keeps at least one character, as the changes below take a remainder by the text's size.
        std::string text = good.substr(0, 1 + random() % good.size());
        for (int changes = static_cast<int>(random() % 4); changes > 0; --changes) {
            // The 13 characters are ones that matter to the syntax, which makes damage more likely
            // to reach unusual paths of the parser.
            text[random() % text.size()] = "{}[]\",:\\u0e-\n"[random() % 13];
        }
        Messages task;
        LJsonValue value;
        const LResult result = value.Parse(task, text);
        // Damage may leave a valid document, so either result will do, but value, message and
        // result must agree.
        EXPECT_EQ(value.Exists(), result == LResult::Done);
        EXPECT_EQ(task.last.empty(), result == LResult::Done);
        std::string again;
        // Visits all that was built, so a broken inner value would show up here.
        Write(value, again);
    }
}
