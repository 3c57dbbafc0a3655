/*
 * Classifies files by their extension alone and builds lists of patterns, all from one table.
 * VisitExtensions goes through the words of the rows that share a bit with the requested group;
 * HasExtension stops it at the first match, while ListFilePatterns lets it run to the end. Nothing
 * is kept between calls.
 */
#include "media/file_types.h"

#include "corelib/files/path.h"
#include "corelib/text/strings.h"

namespace {

using F = LFileGroup;

// A word belongs in one row, with all its groups combined there. In two rows of the same group,
// ListFilePatterns would list it twice.
constexpr struct {
    unsigned groups;
    std::string_view extensions;  // separated by blanks
} kFileTypes[] = {
    {F::Videos | F::OfferedMedia | F::OfferedVideos, "3gp asf avi flv m4v mkv mov mp4 mpg mts ogv webm wmv"},
    {F::Videos | F::OfferedMedia, "rm"},
    {F::Videos | F::OfferedVideos,
     "264 apng asx bik dat div divx dv flc m2t m2ts mjpeg mjpg mp4v mpeg ogm swf ts ts4 vob xvid y4m"},
    {F::Videos,
     "3g2 3gpp amv dvr-ms f4v fli h264 h265 hevc ivf m1v m2v mj2 mod mpe mpv mxf nsv nut obu qt rmvb roq smk tod tp "
     "trp wtv xmv"},
    {F::Sounds | F::OfferedMedia,
     "aac ac3 aif aifc aiff amr ape au aup caf cda dart dct ds2 dts flac gsm kar m4a m4b m4r mid midi mka moh mp2 mp3 "
     "mpc oga opus qcp ra ram rmi rmj shn smf snd spx tta voc vox w64 wav weba wma wv"},
    {F::Sounds | F::Videos | F::OfferedMedia | F::OfferedVideos, "ogg"},
    {F::OfferedMedia | F::OfferedPhotos,
     "avif bmp dib heic heif jfif jp2 jpe jpeg jpf jpg pbm pcx pgm png pnm ppm psd ras tga tif tiff wbmp webp"},
    {F::OfferedPhotos, "dcr dng pgf"},
    {F::Videos | F::OfferedMedia | F::OfferedVideos | F::OfferedPhotos, "gif"},
    {F::Videos | F::OfferedVideos | F::OfferedPhotos, "mtv"},
    {F::OfferedMedia, "mp3g"},
};

// Calls `visit` with each extension of a group, until it returns true.
template <class Visit>
bool VisitExtensions(unsigned group, Visit visit) {
    for (const auto& type : kFileTypes) {
        if (!(type.groups & group)) continue;
        // The step drops the blank between two words, and nothing after the last one, where `rest`
        // is already empty.
        for (std::string_view rest = type.extensions; !rest.empty(); rest.remove_prefix(!rest.empty()))
            if (visit(TakeUntil(rest, " "))) return true;
    }
    return false;
}

bool HasExtension(std::string_view path, unsigned group) {
    const std::string extension = PathExtension(path);
    return VisitExtensions(group, [&](std::string_view one) {
        // The extension of the path includes the dot: ".MP4" has 4 characters and matches "mp4"
        // with 3. Comparing the sizes first also keeps substr(1) away from an empty extension,
        // where it would throw.
        return extension.size() == one.size() + 1 && EqualNoCase(one, std::string_view(extension).substr(1));
    });
}

}  // namespace

bool IsVideoExtension(std::string_view path) { return HasExtension(path, F::Videos); }
bool IsAudioExtension(std::string_view path) { return HasExtension(path, F::Sounds); }

std::string ListFilePatterns(unsigned group) {
    std::string patterns;
    VisitExtensions(group, [&](std::string_view extension) {
        patterns.append(patterns.empty() ? "*." : ";*.").append(extension);
        return false;
    });
    return patterns;
}
