// Uses external programs, if installed, for formats that our libraries can't decode.
#include <algorithm>
#include <string_view>

#include <unistd.h>

#include "audio/files/imports.h"
#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/os/components.h"
#include "corelib/os/process.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace {

enum class Style { Ogg, Aac, InOut, FFmpeg };

// Maps extensions, dot included, to the program that decodes them and the form of its command
// line. Several extensions may share a program.
constexpr struct {
    std::string_view extension;
    const char* tool;
    Style style;
} kTools[] = {
    {".oga", "oggdec", Style::Ogg},         {".ogg", "oggdec", Style::Ogg},   {".aac", "faad", Style::Aac},
    {".m4a", "faad", Style::Aac},           {".m4r", "faad", Style::Aac},     {".mp4", "faad", Style::Aac},
    {".spx", "speexdec", Style::InOut},     {".mpc", "mpcdec", Style::InOut}, {".wma", "ffmpeg-tool", Style::FFmpeg},
    {".wmv", "ffmpeg-tool", Style::FFmpeg},
};

// Builds the argument list for a program that writes its result to `out`. The position of the file
// names differs between programs. For FFmpeg, -y overwrites the output without a question that
// nobody could answer, and -vn leaves out the picture of video files.
LCommand MakeCommand(Style style, const std::string& tool, const std::string& in, const std::string& out) {
    switch (style) {
        case Style::Ogg: return {tool, "-o", out, in};
        case Style::Aac: return {tool, "-d", "-o", out, in};
        case Style::FFmpeg: return {tool, "-y", "-i", in, "-vn", "-f", "wav", out};
        // Programs of this kind take just the two file names, which the return after the switch
        // supplies.
        case Style::InOut: break;
    }
    return {tool, in, out};
}

}  // namespace

LSoundSource DecodeWithComponent(LTaskContext& task, const std::string& path) {
    const std::string extension = PathExtension(path);
    const auto* const row =
        std::ranges::find_if(kTools, [&](const auto& each) { return EqualNoCase(each.extension, extension); });
    // Each step runs only if the one before succeeded, so no temporary file is made without a
    // program. An unknown extension, a missing program and a failed temporary file all lead to the
    // same status. Past the check, `row` is a real row.
    const std::string tool = row == std::end(kTools) ? "" : FindComponent(row->tool);
    const std::string wave = tool.empty() ? "" : MakeTemporaryFile(".wav");
    if (wave.empty()) return MakeFailedSoundSource(LSoundStatus::UnknownEncoding);

    task.SetStatusLine(FormatString("Кодируется %s файл", extension));
    task.BeginIndeterminateProgress();
    const LRunResult run = RunProgram(task, MakeCommand(row->style, tool, path, wave));
    task.EndIndeterminateProgress();
    LSoundSource sound = run.result == LResult::Done ? OpenTempWaveSource(wave) : LSoundSource();
    // A usable source still reads the temporary file, so it may be deleted here only if there is
    // none.
    if (!sound->IsUsable()) unlink(wave.c_str());
    return sound;
}
