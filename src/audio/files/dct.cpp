/*
 * Reads a dictation into an LDctDocument and makes its channels playable. LoadDctDocument loads
 * the whole file and runs a DctReader over it once from front to back, so the order of its reads
 * is the layout of the format. OpenDctFile does this without a key, writes each channel to a
 * temporary WAVE file and opens that; several channels are joined by an LDctFileSource. Errors
 * travel as texts for the user, with "" for success.
 */
#include "audio/files/dct.h"

#include <algorithm>
#include <optional>

#include "audio/files/imports.h"
#include "audio/files/wave.h"
#include "corelib/crypto/blowfish.h"
#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/text/format.h"

namespace {

// Versions 0 to 3 are accepted. These limits decide which fields exist, so a wrong one shifts all
// later reads.
constexpr int kVersions = 4, kFirstWithCipher = 2, kFirstWithChannels = 1, kLastWithoutNames = 2;
constexpr uint32_t kMostChannels = 32;
// Blowfish works on units of 8 bytes, so enciphered data is padded to a multiple of that.
constexpr size_t kCipherBlock = 8;
enum Flags : uint32_t { kNoSound = 1, kEnciphered = 2, kHasAttachments = 4 };

constexpr char kCannotOpen[] = "Не удалось открыть файл", kCannotRead[] = "Не удалось прочитать файл";

// Keeps a view of the file's contents and a reference to the document; both must outlive the
// reader.
class DctReader {
public:
    DctReader(std::string_view file, const std::string& key, LDctDocument& document)
        : file_(file), bytes_(file), key_(key), document_(document) {}

    std::string Read() {
        const std::string error = ReadHeader();
        if (!error.empty()) return error;
        // Reads past the end are remembered by bytes_ and checked here once, not after every
        // field.
        if (bytes_.HasFailed()) return kCannotRead;
        // A missing key is no error: the caller gets the readable texts and sees NoKey in the
        // document.
        const bool hasSound = !(flags_ & kNoSound) && document_.cipher != LDctDocument::Cipher::NoKey;
        return hasSound ? ReadChannels() : "";
    }

private:
    std::string ReadHeader() {
        document_.version = static_cast<int>(bytes_.Little(2));
        if (document_.version >= kVersions) return "Неподдерживаемая версия формата файла DCT";
        if (bytes_.Little(4) != file_.size()) return "Неверная длина файла";
        flags_ = bytes_.Little(4);
        bytes_.Skip(8);
        // Recordings without sound end here, before the texts, so only the version is filled in.
        if (flags_ & kNoSound) return "";
        // The check byte is read only if both conditions before it hold. Older versions don't
        // contain it, and reading it there would shift everything that follows.
        if (flags_ & kEnciphered && document_.version >= kFirstWithCipher && !CheckKey(bytes_.Byte()))
            return "Неверный расшифровывающий ключ";
        document_.time = bytes_.Little(4);
        // With 11 texts, the first one stored goes to index 10, the second to 0 and the last to 9.
        for (size_t i = 0; i < document_.texts.size(); ++i)  // the last one is stored first
            document_.texts[(i + document_.texts.size() - 1) % document_.texts.size()] = ReadText();
        bytes_.Skip(1);
        // The texts above are stored in the clear, but notes, attachments and channels go through
        // ReadData and need the key.
        if (document_.cipher == LDctDocument::Cipher::NoKey) return "";
        document_.notes = JoinLines(ReadData());
        const int attachments = flags_ & kHasAttachments ? bytes_.Byte() : 0;
        for (int i = 0; i < attachments && !bytes_.HasFailed(); ++i) {
            std::string name = ReadText();
            // Up to version 2 the stored text is only the end of the name: ".txt" in the first
            // attachment becomes "Attachment0.txt".
            if (document_.version <= kLastWithoutNames) name = FormatString("Attachment%d%s", i, name);
            document_.attachments.push_back({name, ReadData()});
        }
        return "";
    }

    // Compares the sum of the key's bytes, modulo 256, with the byte from the file; the key "ab"
    // gives 97 + 98 = 195. Only a matching key creates cipher_, and from then on ReadData
    // deciphers what it reads.
    bool CheckKey(uint8_t check) {
        using enum LDctDocument::Cipher;
        uint8_t sum = 0;
        for (const char byte : key_) sum = static_cast<uint8_t>(sum + static_cast<uint8_t>(byte));
        document_.cipher = key_.empty() ? NoKey : sum == check ? Open : WrongKey;
        if (document_.cipher == Open) cipher_.emplace(key_);
        return document_.cipher != WrongKey;
    }

    std::string ReadChannels() {
        // Version 0 has no channel count or sizes; everything up to the end of the file is one
        // sound.
        if (document_.version < kFirstWithChannels) {
            document_.channels.emplace_back(file_.substr(file_.size() - bytes_.Left()));
            return "";
        }
        const uint32_t count = bytes_.Byte();
        if (count == 0) return "Файл не содержит аудио каналов";
        if (count > kMostChannels) return "Файл содержит слишком много аудио каналов";
        for (uint32_t i = 0; i < count; ++i) document_.channels.push_back(ReadData());
        return bytes_.HasFailed() ? kCannotRead : "";
    }

    std::string ReadText() { return ReadBytes(bytes_.Byte()); }

    // Reads a size and that many bytes. The stored size excludes the padding of enciphered data:
    // for 13 bytes, 16 are read and deciphered, then cut to 13. Rounding up in 64 bits keeps sizes
    // near the 32-bit limit from wrapping to 0.
    std::string ReadData() {
        const uint32_t size = bytes_.Little(4);
        if (!cipher_) return ReadBytes(size);
        std::string data = ReadBytes((uint64_t{size} + kCipherBlock - 1) / kCipherBlock * kCipherBlock);
        cipher_->DecipherBuffer(data.data(), data.size());
        // If the read failed, the data is empty. The minimum keeps it so, instead of growing it to
        // a size taken from a damaged file.
        data.resize(std::min<size_t>(size, data.size()));
        return data;
    }

    std::string ReadBytes(uint64_t size) {
        const uint8_t* const bytes = bytes_.Bytes(size);
        return bytes ? std::string(reinterpret_cast<const char*>(bytes), static_cast<size_t>(size)) : "";
    }

    // Converts all kinds of line ends to \n.
    static std::string JoinLines(const std::string& text) {
        std::string lines;
        for (size_t i = 0; i < text.size(); ++i) {
            const bool isEnd = text[i] == '\r' || text[i] == '\n';
            lines += isEnd ? '\n' : text[i];
            // A pair of different end characters is one line end, in either order. Two equal ones
            // are two, so empty lines survive.
            if (isEnd && i + 1 < text.size() && text[i + 1] == (text[i] == '\r' ? '\n' : '\r')) ++i;
        }
        return lines;
    }

    const std::string_view file_;
    LByteReader bytes_;
    const std::string key_;
    LDctDocument& document_;
    std::optional<LBlowfishContext> cipher_;
    uint32_t flags_ = 0;
};

// Combines several sounds, each of which becomes one channel.
class LDctFileSource : public LSoundSourceBase {
public:
    LDctFileSource(std::vector<LSoundSource> channels, int32_t sampleRate)
        : LSoundSourceBase(sampleRate, static_cast<int>(channels.size()), kUnknownPeak),
          channels_(std::move(channels)) {}

    // Reads the channels one after another and spreads each over the interleaved output. Of a
    // sound with several channels only the first is used: with a width of 2, samples 0, 2, 4 and
    // so on are taken.
    void Read(int32_t* samples, int64_t frames) override {
        for (size_t channel = 0; channel < channels_.size(); ++channel) {
            const int width = channels_[channel]->GetChannels();
            one_.resize(static_cast<size_t>(frames * width));
            channels_[channel]->Read(one_.data(), frames);
            for (size_t i = 0; i < static_cast<size_t>(frames); ++i)
                samples[i * channels_.size() + channel] = one_[i * static_cast<size_t>(width)];
        }
    }
    // The first channel speaks for all of them in position and length, so there must be at least
    // one.
    int64_t GetPosition() const override { return channels_[0]->GetPosition(); }
    int64_t GetLength() const override { return channels_[0]->GetLength(); }
    void SetPosition(int64_t frame) override {
        for (const LSoundSource& channel : channels_) channel->SetPosition(frame);
    }

private:
    const std::vector<LSoundSource> channels_;
    std::vector<int32_t> one_;
};

LSoundSource OpenChannel(const std::string& data) {
    const std::string path = MakeTemporaryFile(".wav");
    if (path.empty()) return MakeFailedSoundSource(LSoundStatus::NoInput);
    const bool isWritten = WriteWholeFile(path, data, -1, false);
    // The source is opened even if writing failed, since it is what removes the temporary file.
    const LSoundSource sound = OpenTempWaveSource(path);  // the source deletes the file
    return isWritten ? sound : MakeFailedSoundSource(LSoundStatus::NoInput);
}

}  // namespace

std::string LoadDctDocument(LTaskContext& task, const std::string& path, const std::string& key,
                            LDctDocument& document) {
    task.SetStatusLine(FormatString("Загрузка DCT файла: %s", GetFileName(path)));
    const std::optional<std::string> file = ReadWholeFile(path);
    // Clears results of an earlier load, also when the file couldn't be read.
    document = {};
    return file ? DctReader(*file, key, document).Read() : kCannotOpen;
}

LSoundSource OpenDctFile(LTaskContext& task, const std::string& path) {
    if (!FileExists(path)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    LDctDocument document;
    const std::string error = LoadDctDocument(task, path, "", document);
    if (!error.empty()) {
        task.SetStatus(error);
        return MakeFailedSoundSource(LSoundStatus::Malformed);
    }
    // Has its own status, so that the caller can tell a missing key from a damaged file.
    if (document.cipher == LDctDocument::Cipher::NoKey) return MakeFailedSoundSource(LSoundStatus::Enciphered);

    std::vector<LSoundSource> channels;
    int32_t sampleRate = 0;
    for (const std::string& data : document.channels) {
        // A cancelled task returns an empty source instead of a failed one.
        if (task.ShouldStop()) return LSoundSource();
        channels.push_back(OpenChannel(data));
        if (!channels.back()->IsUsable()) return MakeFailedSoundSource(LSoundStatus::NoInput);
        sampleRate = std::max(sampleRate, channels.back()->GetSampleRate());
        task.SetProgress(static_cast<double>(channels.size()) / static_cast<double>(document.channels.size()));
    }
    // Dictations marked as having no sound load without an error but arrive here with no channels.
    if (channels.empty()) return MakeFailedSoundSource(LSoundStatus::Malformed);
    // A single sound is returned as it is and keeps all its own channels; only the combination
    // reduces each sound to one.
    return channels.size() == 1 ? channels[0] : MakeCounted<LDctFileSource>(std::move(channels), sampleRate);
}
