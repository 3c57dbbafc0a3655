/*
 * Paints particles into each video frame. ChangeFrame builds the sprites for the width of the
 * whole area, lets the emitter compute the particles at the frame's time, and hands both to
 * PaintParticles. That function first selects and tints what is visible, on the calling thread,
 * and then paints horizontal strips through ForRows. The strips share the finished list and only
 * read it, so it must be complete before they start.
 */
#include "effects/particles/particle_node.h"

#include <cmath>
#include <map>
#include <numbers>

#include "corelib/base/vectorized.h"
#include "effects/nodes/effect_filter.h"
#include "imaging/core/alpha.h"
#include "imaging/core/pixel_view.h"
#include "imaging/kernels/rows.h"
#include "platform/paint.h"

namespace {

constexpr int kStrip = 32;  // rows that are painted by one thread

// Scales the three colours and keeps alpha. In a premultiplied pixel no colour then exceeds alpha,
// so the result is still premultiplied: white at alpha 128 with a red of 250 gets a red of 125.
L_VECTORIZED void TintRow(const uint32_t* from, uint32_t* to, int width, uint32_t red, uint32_t green, uint32_t blue) {
    for (int x = 0; x < width; ++x)
        to[x] = (from[x] & 0xFF000000) | DivideBy255((from[x] >> 16 & 255) * red) << 16 |
                DivideBy255((from[x] >> 8 & 255) * green) << 8 | DivideBy255((from[x] & 255) * blue);
}

std::shared_ptr<const LImageBuffer> TintSprite(const std::shared_ptr<const LImageBuffer>& sprite, LGuiColor color) {
    if (color == LGuiColor{255, 255, 255}) return sprite;
    auto tinted = std::make_shared<LImageBuffer>(sprite->GetFormat());
    // Without memory for the copy the particle keeps its original colour instead of vanishing.
    if (!tinted->HasPixels()) return sprite;
    for (int y = 0; y < sprite->GetHeight(); ++y)
        TintRow(sprite->Row<uint32_t>(y), tinted->Row<uint32_t>(y), sprite->GetWidth(), color.red, color.green,
                color.blue);
    return tinted;
}

// A visible particle, ready to be painted.
struct Placed {
    std::shared_ptr<const LImageBuffer> sprite;
    platform::Affine place;  // maps points that are counted from the middle of the sprite
    platform::Rect size;
    double opacity;
    double top, bottom;  // the vertical extent, for any rotation
};

Placed Place(const MVParticle& particle, std::shared_ptr<const LImageBuffer> sprite, LSize size) {
    const double turn = particle.angle * std::numbers::pi / 180, x = particle.scale * std::cos(turn),
                 y = particle.scale * std::sin(turn);
    // Half the diagonal reaches every corner at any angle, and one pixel is added as a margin. A
    // sprite of 30 x 40 at a scale of 2 gets 25 * 2 + 1 = 51.
    const double reach = std::hypot(size.width, size.height) / 2 * particle.scale + 1;
    return {
        .sprite = std::move(sprite),
        .place = {x, y, -y, x, 1.0 * particle.place.x, 1.0 * particle.place.y},
        .size = {-1.0 * (size.width / 2), -1.0 * (size.height / 2), 1.0 * size.width, 1.0 * size.height},
        .opacity = particle.opacity,
        .top = particle.place.y - reach,
        .bottom = particle.place.y + reach,
    };
}

class LParticleFilter : public LVideoEffectFilter32 {
public:
    LParticleFilter(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params, const LRectangle& whole)
        : LVideoEffectFilter32(std::move(upstream), LAlpha::Premultiplied), params_(std::move(params)), whole_(whole) {}

private:
    LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        const LSize image = frame.image.GetSize();
        const LRectangle whole = whole_.IsEmpty() ? LRectangle{0, 0, image.width, image.height} : whole_;
        const LSize size = {whole.Width(), whole.Height()};
        const MVSpriteSet sprites = MakeSprites(size.width, static_cast<double>(frame.time));
        const MVParticleEmitter emitter(*params_, size, sprites.GetSizes(), GetDuration());
        // The origin is counted from the corner of `whole`. If that begins 100 pixels to the left
        // of the image, `whole.left` is -100 and the image's first column is at x = 100.
        return PaintParticles(task, frame.image, {-whole.left, -whole.top}, emitter.Regenerate(frame.time), sprites);
    }

    // The size of sprites depends on the width of the image.
    MVSpriteSet MakeSprites(int width, double time) const {
        // `width` belongs to the whole area, so an image that shows only a part gets sprites of
        // the same size. At 1920 pixels balloons fit into about 500 pixels and flakes into about
        // 250.
        switch (params_->EffectId()) {
            case EffectBalloons: return {GetBalloonSpriteList(), static_cast<int>(width / 3.84)};
            case EffectSnowflakes: return {GetSnowflakeSpriteList(), static_cast<int>(width / 7.68)};
            default: return MVSpriteSet(BuildSnowSprite(width, params_->GetField("f").GetLimitedValueAtTime(time)));
        }
    }

    const std::unique_ptr<const MVEffectParams> params_;
    const LRectangle whole_;
};

}  // namespace

LResult PaintParticles(LTaskContext& task, LImageBuffer& image, LPoint origin, const std::vector<MVParticle>& particles,
                       const MVSpriteSet& sprites) {
    // Each pair of sprite and colour is tinted once per call, however many particles use it.
    std::map<std::pair<int, uint32_t>, std::shared_ptr<const LImageBuffer>> tinted;
    std::vector<Placed> placed;
    const double top = origin.y, bottom = origin.y + image.GetHeight();
    for (const MVParticle& particle : particles) {
        const LSize size = sprites.GetSizes()[static_cast<size_t>(particle.sprite)];
        // The sprite is still null here, because the extent alone decides whether it is worth
        // loading and tinting. Only the vertical extent is tested.
        Placed next = Place(particle, nullptr, size);
        if (next.bottom < top || next.top > bottom || size.width <= 0 || size.height <= 0) continue;
        if (task.ShouldStop()) return LResult::Cancelled;
        auto& sprite = tinted[{particle.sprite, particle.color.ToColorRef()}];
        if (!sprite) sprite = TintSprite(sprites.GetSprite(particle.sprite), particle.color);
        next.sprite = sprite;
        placed.push_back(std::move(next));
    }
    if (placed.empty()) return LResult::Done;

    // Rounds up, so that the last strip may be shorter: 1080 rows make 34 strips, and the last has
    // 24 rows.
    return ForRows(
        task, (image.GetHeight() + kStrip - 1) / kStrip,
        [&](LRowBand& strips) {
            for (int strip; strips.Next(strip);) {
                const int first = strip * kStrip, last = std::min(first + kStrip, image.GetHeight());
                const LImageBuffer rows = image.Part({0, first, image.GetWidth(), last});
                // The origin moves down with the strip, so the places of the particles can be used
                // unchanged in all strips.
                platform::Painter painter(ViewPixels(rows), {1.0 * origin.x, 1.0 * (origin.y + first)});
                for (const Placed& particle : placed) {
                    // A particle that crosses the border of two strips is painted in both, and
                    // each strip shows its own part. The order of the list is kept, so younger
                    // particles cover older ones everywhere.
                    if (particle.bottom < origin.y + first || particle.top > origin.y + last) continue;
                    painter.setTransform(particle.place);
                    // The rectangle sets the painted size, whatever the number of pixels in the
                    // sprite.
                    painter.draw(ViewPixels(*particle.sprite), particle.size, particle.opacity);
                }
            }
        },
        1);
}

LMediaSourceRef MakeParticleNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params,
                                 const LRectangle& whole) {
    return MakeCounted<LParticleFilter>(std::move(upstream), std::move(params), whole);
}
