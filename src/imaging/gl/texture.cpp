/*
 * Keeps an image as one or more textures with premultiplied BGRA32 pixels and draws parts of it as
 * textured quads. Uploading brings the pixels into that form, cuts their area into tiles that fit
 * a texture, and fills a texture for each. Drawing clips the tiles to the wanted part and derives
 * their corners from those of the whole. It relies on the format and tiles of the last upload;
 * after a failed one there are no tiles, so nothing is drawn.
 */
#include "imaging/gl/texture.h"

#include <algorithm>

#include "imaging/gl/functions.h"
#include "imaging/ops/argb.h"
#include "imaging/ops/premultiplied.h"

namespace {

// Returns the image if it can be uploaded unchanged, otherwise a converted copy. Null without a conversion or memory.
const LImageBuffer* ForUpload(const LImageBuffer& image, LImageBuffer& converted, LImageBuffer& premultiplied) {
    // The stride has to be whole pixels, because UploadTile passes it to OpenGL as a row length in
    // pixels.
    const bool asItIs = image.GetType() == PixelBGRA32 && image.GetStride() % 4 == 0;
    if (!asItIs && !ConvertToPacked(image, PixelBGRA32, converted)) return nullptr;
    const LImageBuffer& source = asItIs ? image : converted;
    if (source.IsPremultiplied() || IsOpaque(source)) return &source;
    return WithPremultipliedColors(source, premultiplied);
}

}  // namespace

bool LGLTexture::Upload(const LImageBuffer& image, LScaleMode mode) {
    Release();
    const LGLCurrentContextGuard guard(gl_);
    if (!guard || !image.HasPixels()) return false;
    LImageBuffer converted, premultiplied;
    const LImageBuffer* source = ForUpload(image, converted, premultiplied);
    if (!source) return false;

    format_ = source->GetFormat();
    tiles_ = CutIntoTiles();
    for (Tile& tile : tiles_) {
        if (UploadTile(tile, *source, mode)) continue;
        // Also deletes the texture of the tile that failed, since its name is already stored.
        // Tiles not reached still have the name 0, which OpenGL ignores.
        Release();
        return false;
    }
    return true;
}

void LGLTexture::Release() {
    if (tiles_.empty()) return;
    const LGLCurrentContextGuard guard(gl_);
    for (const Tile& tile : tiles_) GL().DeleteTextures(1, &tile.texture);
    tiles_.clear();
}

std::vector<LGLTexture::Tile> LGLTexture::CutIntoTiles() const {
    GLint size = tileSize_;
    if (size <= 0) GL().GetIntegerv(GL_MAX_TEXTURE_SIZE, &size);
    const LRectangle all = {0, 0, format_.GetWidth(), format_.GetHeight()};
    // A split axis advances by 2 less than the limit, which leaves room for a neighbour on both
    // sides. With a limit of 256, a width of 600 gives steps of 254: the second tile shows 254 to
    // 508 and holds 253 to 509, exactly 256 pixels.
    const int stepX = all.right <= size ? all.right : size - 2, stepY = all.bottom <= size ? all.bottom : size - 2;

    std::vector<Tile> tiles;
    for (int y = 0; y < all.bottom; y += stepY)
        for (int x = 0; x < all.right; x += stepX) {
            const LRectangle shown = LRectangle{x, y, x + stepX, y + stepY}.Intersected(all);
            const LRectangle around = {shown.left - 1, shown.top - 1, shown.right + 1, shown.bottom + 1};
            tiles.push_back({0, shown, around.Intersected(all)});
        }
    return tiles;
}

bool LGLTexture::UploadTile(Tile& tile, const LImageBuffer& image, LScaleMode mode) const {
    const LGLFunctions& gl = GL();
    CheckGLError();  // clears errors of callers
    gl.GenTextures(1, &tile.texture);
    gl.BindTexture(GL_TEXTURE_2D, tile.texture);
    const GLint filter = mode == LScaleMode::Nearest ? GL_NEAREST : GL_LINEAR;
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);

    // Lets OpenGL step over the rest of each row, so a tile is read straight out of the whole
    // image. Later uploads in the context would inherit the value, hence the reset.
    gl.PixelStorei(GL_UNPACK_ROW_LENGTH, static_cast<GLint>(image.GetStride() / 4));
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, tile.held.Width(), tile.held.Height(), 0, GL_BGRA,
                  GL_UNSIGNED_INT_8_8_8_8_REV, image.Row<uint32_t>(tile.held.top) + tile.held.left);
    gl.PixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    return CheckGLError();
}

void LGLTexture::Draw(const LGLArea& part, const LGLArea& to, double opacity) const {
    DrawQuad(part, {{to.left, to.bottom}, {to.right, to.bottom}, {to.left, to.top}, {to.right, to.top}}, opacity);
}

void LGLTexture::DrawQuad(const LGLArea& part, const LGLPoint (&corners)[4], double opacity) const {
    const LGLFunctions& gl = GL();
    const double width = format_.GetWidth(), height = format_.GetHeight();
    // Turns a share of the rows in memory into a height from the bottom, and back, since it is its
    // own inverse.
    const auto turned = [&](double share) { return format_.IsBottomUp() ? share : 1 - share; };

    gl.Enable(GL_TEXTURE_2D);
    gl.Color4d(opacity, opacity, opacity, opacity);
    for (const auto& [texture, shown, held] : tiles_) {
        const double edges[] = {turned(shown.top / height), turned(shown.bottom / height)};
        const double left = std::max(part.left, shown.left / width), right = std::min(part.right, shown.right / width);
        const double bottom = std::max(part.bottom, std::min(edges[0], edges[1]));
        const double top = std::min(part.top, std::max(edges[0], edges[1]));
        // This also skips empty parts, so the divisions by the size of the part below are never by
        // zero.
        if (left >= right || bottom >= top) continue;

        const auto corner = [&, &held = held](double u, double v) {
            gl.TexCoord2d((u * width - held.left) / held.Width(), (turned(v) * height - held.top) / held.Height());
            const double right = (u - part.left) / (part.right - part.left);
            const double up = (v - part.bottom) / (part.top - part.bottom);
            // Interpolates along the lower and the upper edge, then between them. Since `right`
            // and `up` refer to the whole part, neighbouring tiles meet at the same points.
            const auto place = [&](double LGLPoint::*axis) {
                const double below = corners[0].*axis + (corners[1].*axis - corners[0].*axis) * right;
                const double above = corners[2].*axis + (corners[3].*axis - corners[2].*axis) * right;
                return below + (above - below) * up;
            };
            gl.Vertex3d(place(&LGLPoint::x), place(&LGLPoint::y), place(&LGLPoint::z));
        };
        gl.BindTexture(GL_TEXTURE_2D, texture);
        gl.Begin(GL_TRIANGLE_STRIP);
        corner(left, bottom);
        corner(right, bottom);
        corner(left, top);
        corner(right, top);
        gl.End();
    }
    gl.Disable(GL_TEXTURE_2D);
}
