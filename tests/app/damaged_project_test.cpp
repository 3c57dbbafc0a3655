// Projects with random damage are opened, played, edited, saved and exported.
//   DAMAGE="7 3600" build/asan/app_tests --gtest_filter="Damaged*"     begins with seed 7 and runs for an hour
#include <random>
#include <thread>

#include "corelib/files/chunk_file.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "editor/command_ids.h"
#include "export/run/export_job.h"
#include "tests/app/editor.h"
#include "tests/app/full_project.h"

using platform::Driver;

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::seconds;

constexpr uint32_t kDocumentKind = 25;
constexpr uint16_t kChecksum = 201;
constexpr int kProjects = 3, kEdits = 5;
constexpr auto kPatience = seconds(60);  // the sanitizers on a loaded machine need most of it

// A task that is cancelled after a moment, for exports.
struct ShortTask : LPlainTaskContext {
    bool ShouldStop() override { return Clock::now() > end; }
    // With 200 ms left, a wait of 50 ms is passed on unchanged. One of 300 ms, or a negative one
    // without limit, lasts 200 ms and then reports Stopped instead of TimedOut. Past the end, the
    // rest is held at 0, as a negative number would wait forever.
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override {
        using std::chrono::milliseconds;
        const auto left = static_cast<int>(std::max<int64_t>((end - Clock::now()) / milliseconds(1), 0));
        if (timeoutMs >= 0 && timeoutMs < left) return LPlainTaskContext::WaitAny(set, timeoutMs);
        const LWait result = LPlainTaskContext::WaitAny(set, left);
        return result == LWait::TimedOut ? LWait::Stopped : result;
    }
    const Clock::time_point end = Clock::now() + std::chrono::milliseconds(500);
};

}  // namespace

class DamagedProjectTest : public EditorTest {
protected:
    // One time in eight the bytes of the file are damaged blindly, which can break its structure.
    // Otherwise the file is built anew from its chunks, so that the damage gets past the reader
    // and into the code that uses the values.
    std::string Damage(const std::string& whole) {
        if (random_() % 8 == 0) return DamageBytes(whole);
        LChunkReader reader;
        EXPECT_TRUE(reader.Open(whole, kDocumentKind));
        LChunkFile file(kDocumentKind, reader.FormatWord());
        // Between 64 and 8192, chosen once for each document, so some are damaged in many places
        // and others hardly at all.
        oneIn_ = 64u << random_() % 8;
        CopyDamaged(reader.Root(), file);
        return file.Finish();
    }

    // Leaves out or repeats some chunks, and damages the values of others.
    void CopyDamaged(const LChunk& from, LChunkFile& to) {
        for (const LChunk& chunk : from) {
            if (chunk.depth == 1 && chunk.tag == kChecksum) continue;  // otherwise, it couldn't be saved in its place
            // Normally once. When the draw hits, the chunk is written 0, 1 or 2 times, and each
            // copy of a container gets damage of its own.
            for (unsigned times = random_() % oneIn_ ? 1 : random_() % 3; times > 0; --times) {
                to.BeginChunk(chunk.tag, chunk.kind);
                if (chunk.kind == LChunkKind::Container) {
                    CopyDamaged(chunk, to);
                } else {
                    const std::string value = random_() % oneIn_ ? std::string(chunk.data) : DamageValue(chunk.data);
                    to.WriteRaw(value.data(), value.size());
                }
                to.CloseChunk();
            }
        }
    }

    std::string DamageValue(std::string_view value) {
        constexpr char kBytes[] = {'\0', '\1', '\x7F', '\x80', '\xFF'};  // appear in small, huge and negative numbers
        // The size stays the same and all bytes become equal: four of \xFF read as -1, or as
        // 4294967295 without a sign.
        if (value.size() <= 8 && random_() % 2) return std::string(value.size(), kBytes[random_() % std::size(kBytes)]);
        return DamageBytes(std::string(value));
    }

    // Replaces one to three bytes, and one time in four also cuts the end off, possibly down to
    // nothing. Empty input has to return early, because the remainder by a size of zero is
    // undefined.
    std::string DamageBytes(std::string bytes) {
        if (bytes.empty()) return bytes;
        for (unsigned i = random_() % 3 + 1; i > 0; --i) bytes[random_() % bytes.size()] = static_cast<char>(random_());
        if (random_() % 4 == 0) bytes.resize(random_() % bytes.size());
        return bytes;
    }

    void Command(Driver& user, int command) {
        user.onMain([&] { editor_->QueueCommand(command); });
        Leave(user);
    }

    static void Leave(Driver& user) {  // closes all dialogs
        user.settle();
        for (bool open = true; open;) {
            // Asked on the main thread after each Escape, since one dialog can lie over another or
            // be followed by the next.
            user.onMain([&] { open = platform::modalWindow(); });
            if (open) user.key("Escape");
        }
    }

    void Use(Driver& user) {
        bool isOpen = false;
        user.onMain([&] {
            // The previous project is closed first. If the damaged one can't be opened, there is
            // then no composition, and the round ends below without being counted.
            editor_->GetSession().CloseProject();
            platform::post([&] { editor_->OpenDocuments({path_}); });
        });
        Leave(user);
        user.onMain([&] { isOpen = editor_->GetSession().GetComposition(); });
        if (!isOpen) return;

        for (const int command : {kCmdGoToEnd, kCmdStepBack, kCmdGoToStart, kCmdPlay}) Command(user, command);
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        Command(user, kCmdStop);
        user.onMain([&] { Export(); });
        for (const int command : {kCmdSelectAll, kCmdRotateLeft, kCmdCopy, kCmdPaste, kCmdUndo}) Command(user, command);
        // The commands come from the same generator as the damage, so a seed repeats both.
        for (int i = 0; i < kEdits; ++i) Command(user, AnyCommand(random_));
        for (const int command : {kCmdSelectAll, kCmdDelete, kCmdUndo, kCmdSaveProject}) Command(user, command);
        ++opened_;
    }

    void Export() {
        MVExportSettings settings;
        settings.computer.path = JoinPath(folder_, "video.mp4");
        MVExportJob job(editor_->GetProject(), editor_->GetSession().GetFileCache(), settings);
        ShortTask task;
        // The result doesn't matter, as a failed or cancelled export is fine here. What counts is
        // that the program survives it.
        if (job.composition) std::ignore = RunExportJob(task, job);
    }

    int opened_ = 0;  // damaged projects that could be opened
    const std::string path_ = JoinPath(folder_, "Всё.apj");
    std::mt19937 random_;
    unsigned oneIn_ = 0;  // one chunk in so many is damaged
};

TEST_F(DamagedProjectTest, IsSurvived) {
    unsigned seed = 1;
    int length = 0;
    // Without the variable, the seed stays 1 and the length 0. The end is then reached at once,
    // and just the kProjects rounds are run.
    if (const char* const wanted = getenv("DAMAGE")) std::sscanf(wanted, "%u %d", &seed, &length);
    MakeFullProject(path_);
    const auto end = Clock::now() + seconds(length);
    Run({path_}, [&](Driver& user) {
        Command(user, kCmdSelectAll);
        user.onMain([&] { ASSERT_TRUE(editor_->GetSession().SaveProject(path_)); });  // with the panes' state
        // Each round damages this intact copy, because the file itself is overwritten by the
        // damage and by the saving in Use.
        const std::string whole = *ReadWholeFile(path_);
        // Stops at the first failure, so the last seed printed is the one to look at.
        for (int i = 0; (i < kProjects || Clock::now() < end) && !HasFailure(); ++i, ++seed) {
            // Seeded anew in each round, so that a round can be repeated by beginning with its
            // seed.
            random_.seed(seed);
            if (length) std::fprintf(stderr, "seed %u, %d opened\n", seed, opened_);
            EXPECT_TRUE(WriteWholeFile(path_, Damage(whole)));
            const auto start = Clock::now();
            Use(user);
            EXPECT_LT(Clock::now() - start, kPatience) << "seed " << seed;
        }
        // If no file could be opened, playing, editing and exporting were not tested at all.
        EXPECT_GT(opened_, 0);
    });
}
