#include "editor_dialogs/media_file_types.h"

#include <string>

#include "corelib/settings/variants.h"

namespace {

constexpr char kSounds[] =
    "*.caf;*.wav;*.mp2;*.mp3;*.ogg;*.wma;*.aif;*.aifc;*.aiff;*.au;*.moh;*.mpc;*.ra;*.ram;*.rmj;*.shn;*.spx;*.voc;*.wv;"
    "*.flac;*.aac;*.gsm;*.mid;*.m4a;*.amr;*.ape;*.cda;*.qcp;*.opus;*.oga;*.vox;*.snd;*.midi;*.smf;*.aup;*.dct;*.dart;"
    "*.kar;*.ds2;*.ac3;*.dts;*.mka;*.tta;*.w64";

}  // namespace

std::vector<LFileTypes> GetMediaFileTypes() {
    std::vector<LFileTypes> types{
        {"Медиафайлы",
         "*.mp4;*.mov;*.avi;*.mkv;*.3gp;*.asf;*.wmv;*.flv;*.m4v;*.mpg;*.mp3g;*.mts;*.ogv;*.webm;*.rm;*.jpg;*.jpeg;"
         "*.gif;*.tiff;*.tif;*.png;*.bmp;*.jp2;*.psd;*.tga;*.pcx;*.wbmp;*.webp;" +
             std::string(kSounds)},
        {"Видео файлы",
         "*.264;*.3gp;*.apng;*.asf;*.asx;*.avi;*.bik;*.dat;*.div;*.divx;*.dv;*.flc;*.flv;*.gif;*.m2t;*.m2ts;*.m4v;"
         "*.mjpeg;*.mkv;*.mov;*.mp4;*.mp4v;*.mpeg;*.mpg;*.mts;*.mtv;*.ogg;*.ogm;*.ogv;*.swf;*.ts;*.ts4;*.vob;*.webm;"
         "*.wmv;*.xvid;*.y4m"},
        {"Файлы изображений",
         "*.jpg;*.mtv;*.jpeg;*.gif;*.tiff;*.tif;*.png;*.pnm;*.bmp;*.jp2;*.psd;*.tga;*.pcx;*.wbmp;*.ras;*.pgf;*.dcr;"
         "*.webp;*.dng"},
        {"Аудио файлы", kSounds},
        {"Все файлы (*.*)", "*.*"},
    };
    if (IsSplitVariantOn("CORVEXtest2kon", "CORVEXtest2koff")) return types;
    constexpr std::string_view kJpeg2000 = "*.jp2;";
    for (LFileTypes& type : types) {
        const size_t at = type.patterns.find(kJpeg2000);
        if (at != std::string::npos) type.patterns.erase(at, kJpeg2000.size());
    }
    return types;
}
