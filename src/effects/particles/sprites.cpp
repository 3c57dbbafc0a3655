/*
 * Supplies the images for particles: balloons and flakes from files, the snow dot by calculation.
 * A set made from a list keeps only names and sizes, and GetSprite fetches the pixels from a cache
 * that all sets share. The cache looks in the user's folder first, then in the program's
 * resources, and falls back to a white square. Downloads go to the user's folder, after which the
 * cache must be emptied, or the old images would stay in use.
 */
#include "effects/particles/sprites.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/library_files.h"
#include "corelib/text/strings.h"
#include "imaging/files/image_file.h"
#include "imaging/ops/scale.h"

namespace {

constexpr const char* kUserFolder = "ParticleSprites";
// Needs the slashes at both ends, because names and folders are joined to it directly.
constexpr const char* kServerFolder = "/components/particlesprites/";
constexpr int kWhiteSide = 512;
constexpr size_t kMostScaled = 99;  // enough for all flakes in three sizes

using Sprite = std::shared_ptr<const LImageBuffer>;

template <class Use>
void ForNames(std::string_view list, Use use) {
    // TakeUntil leaves the comma at the front of the list, and the next step removes it, unless
    // the end is reached. Empty names are passed over: "a.png,,b.png" leads to two calls.
    while (!list.empty()) {
        const std::string_view name = TakeUntil(list, ",");
        list.remove_prefix(std::min<size_t>(1, list.size()));
        if (!name.empty()) use(std::string(name));
    }
}

LImageBuffer WhiteSquare() {
    LImageBuffer image(LImageFormat(PixelBGRA32, kWhiteSide, kWhiteSide, LAlpha::Premultiplied));
    if (image.HasPixels()) image.Fill(0xFFFFFFFF);
    return image;
}

bool LoadSprite(const std::string& path, LImageBuffer& sprite) {
    LImageBuffer image;
    if (!FileExists(path) || !LoadImageFile(image, path)) return false;
    return sprite.Create(LImageFormat(PixelBGRA32, image.GetWidth(), image.GetHeight(), LAlpha::Premultiplied)) &&
           sprite.ConvertFrom(image);
}

std::string UserPath(const std::string& name) { return JoinPath(MakeAppDataSubfolder(kUserFolder), name); }

std::string ResourcePath(const std::string& name) { return GetResourcesFolder() + "/library" + kServerFolder + name; }

// Keeps sprites as they were read, and in the sizes that were needed last.
class Cache {
public:
    Sprite Get(const std::string& name) {
        // The lock is held while the file is read, so threads that want the same sprite wait
        // instead of reading it again.
        const std::lock_guard guard(lock_);
        Sprite& sprite = whole_[name];
        if (sprite) return sprite;
        LImageBuffer image;
        if (!LoadSprite(UserPath(name), image) && !LoadSprite(ResourcePath(name), image)) image = WhiteSquare();
        return sprite = std::make_shared<LImageBuffer>(std::move(image));
    }

    Sprite Get(const std::string& name, LSize size) {
        // Must come before the lock: the other Get takes the same mutex, which one thread can't
        // lock twice.
        const Sprite whole = Get(name);
        // Sprites are only made smaller here; enlarging is left to the painter.
        if (size.width >= whole->GetWidth()) return whole;
        const std::lock_guard guard(lock_);
        // The width is enough as a key, since the height follows from the proportions of the file.
        Sprite& sprite = scaled_[{name, size.width}];
        if (sprite) return sprite;
        LImageBuffer image;
        if (!ScaleTo(*whole, image, size, false)) return whole;
        const Sprite made = std::make_shared<LImageBuffer>(std::move(image));
        // The new, still empty entry is already counted, so the hundredth one clears the map. That
        // destroys what `sprite` refers to, and the entry has to be looked up again below. Images
        // that are still in use live on through their shared pointers.
        if (scaled_.size() > kMostScaled) scaled_.clear();
        scaled_[{name, size.width}] = made;
        return made;
    }

    void Clear() {
        const std::lock_guard guard(lock_);
        whole_.clear();
        scaled_.clear();
    }

private:
    std::mutex lock_;
    std::map<std::string, Sprite> whole_;
    std::map<std::pair<std::string, int>, Sprite> scaled_;
};

Cache& SharedCache() {
    static Cache cache;
    return cache;
}

}  // namespace

std::string_view GetBalloonSpriteList() { return "balloon.png"; }

std::string_view GetSnowflakeSpriteList() {
    // The order matters: the emitter computes an index as three times the flake plus the blur. A
    // new flake needs three names in a row, the sharpest first.
    return "flake01.png,flake01-dof1.png,flake01-dof2.png,flake02.png,flake02-dof1.png,flake02-dof2.png,"
           "flake03.png,flake03-dof1.png,flake03-dof2.png,flake04.png,flake04-dof1.png,flake04-dof2.png,"
           "flake05.png,flake05-dof1.png,flake05-dof2.png,flake06.png,flake06-dof1.png,flake06-dof2.png,"
           "flake07.png,flake07-dof1.png,flake07-dof2.png,flake08.png,flake08-dof1.png,flake08-dof2.png,"
           "flake09.png,flake09-dof1.png,flake09-dof2.png,flake10.png,flake10-dof1.png,flake10-dof2.png,"
           "flake11.png,flake11-dof1.png,flake11-dof2.png";
}

bool HasParticleSprites(std::string_view list) {
    bool hasAll = true;
    ForNames(list, [&](const std::string& name) { hasAll &= FileExists(UserPath(name)); });
    return hasAll;
}

LResult DownloadParticleSprites(LTaskContext& task, std::string_view list) {
    LResult result = LResult::Done;
    ForNames(list, [&](const std::string& name) {
        const std::string path = UserPath(name);
        LImageBuffer image;
        // ForNames can't be stopped, so after a failure the remaining names are skipped here.
        if (result != LResult::Done || LoadSprite(path, image)) return;
        task.SetStatusLine("Загрузка спрайта...", 0);
        task.SetStatusLine(name, 1);
        result = FetchLibraryFile(task, kServerFolder + name, path,
                                  [&](const std::string& file) { return LoadSprite(file, image); });
    });
    // Also done after a failure, as some files may have arrived before it.
    SharedCache().Clear();
    return result;
}

MVSpriteSet::MVSpriteSet(std::string_view list, int side) {
    ForNames(list, [&](std::string name) {
        // Reads the file if it isn't cached, because the size depends on its proportions.
        const Sprite whole = SharedCache().Get(name);
        sizes_.push_back(FitSizeKeepingAspect(whole->GetSize(), {side, side}));
        names_.push_back(std::move(name));
    });
}

// `sizes_` is declared before `only_` and so reads the size before the sprite is moved away.
MVSpriteSet::MVSpriteSet(LImageBuffer sprite)
    : sizes_{sprite.GetSize()}, only_(std::make_shared<LImageBuffer>(std::move(sprite))) {}

std::shared_ptr<const LImageBuffer> MVSpriteSet::GetSprite(int number) const {
    return only_ ? only_ : SharedCache().Get(names_[static_cast<size_t>(number)], sizes_[static_cast<size_t>(number)]);
}

LImageBuffer BuildSnowSprite(int frameWidth, double blurriness) {
    constexpr int kMostRadius = 256;  // larger dots are enlarged when they are painted
    const int radius = std::clamp(frameWidth / 68, 1, kMostRadius);
    const float exponent = 1 - static_cast<float>(blurriness > 0 ? std::min(blurriness, 1.0) : 0);  // NaN counts as 0
    LImageBuffer dot(PixelBGRA32, 2 * radius, 2 * radius);
    if (!dot.HasPixels()) return dot;
    for (int y = 0; y < 2 * radius; ++y)
        for (int x = 0; x < 2 * radius; ++x) {
            const int dx = radius - 1 - x, dy = radius - 1 - y;
            // This is the square of the distance, as a part of the squared radius. Halfway to the
            // edge it is 0.25: a blurriness of 0 gives alpha 191, and 0.5 gives 127. At 1 the
            // exponent is 0, so the power is 1 everywhere and alpha 0.
            const float distance = static_cast<float>(dx * dx + dy * dy) / static_cast<float>(radius * radius);
            // In the corners the power can exceed 1. Without the limit a negative number would be
            // converted to an unsigned one.
            const auto alpha = static_cast<uint32_t>((1 - std::min(std::pow(distance, exponent), 1.0f)) * 255);
            dot.Row<uint32_t>(y)[x] = alpha << 24 | 0xFFFFFF;
        }
    dot.Premultiply();
    return dot;
}
