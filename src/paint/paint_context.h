// The surface for all drawing, on the screen and in memory: brushes, lines, texts and images, in the units of the
// surface, with y downwards. Lines at whole coordinates run through the centres of pixels and look sharp, unless the
// context is pixel-exact.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "corelib/base/geometry.h"
#include "paint/brush.h"
#include "paint/font.h"
#include "paint/line_style.h"
#include "paint/path_builder.h"
#include "platform/paint.h"

struct LDrawTextFormat {
    enum Align { Left, Centre, Right };
    enum VAlign { Top, Middle, Bottom };
    enum Trim { NoTrim, Characters, Words, Ellipsis };

    int align = Left, valign = Top;
    bool wrap = false;
    int trim = NoTrim;
};

class LPaintContext {
public:
    // The painter must outlive the context. `area` is what can be painted: the bounds of a control, or a whole image.
    LPaintContext(platform::Painter& painter, platform::Rect area);

    platform::Painter& Native() { return painter_; }
    platform::Rect GetArea() const { return area_; }
    LSize GetPaintSize() const;

    void FillRect(const LGuiBrush& brush, double x, double y, double width, double height);
    void FillRect(LGuiColorAlpha color, double x, double y, double width, double height);
    void FillGradientRect(LGuiColor first, LGuiColor second, bool vertical, const LRectangle& area);
    void FillEllipse(const LGuiBrush& brush, double x, double y, double width, double height);
    void FillPath(const LGuiBrush& brush, const LPathBuilder& path);
    void FillPolygon(const LGuiBrush& brush, const std::vector<platform::Point>& points);
    void FillRoundRect(const LGuiBrush& brush, double x, double y, double width, double height, double radius);
    void Clear(LGuiColorAlpha color);  // fills the whole area, and also sets the alpha

    // A width of 0 means one device pixel, whatever the scale. Without a style, lines are solid.
    void DrawLine(int x1, int y1, int x2, int y2);  // draws with the current pen
    void SetPen(LGuiColorAlpha color, double width = 1);
    void StrokeLine(const LGuiBrush& brush, const LLineStyle* style, double x1, double y1, double x2, double y2,
                    double width);
    void DrawPolyline(const std::vector<platform::Point>& points, LGuiColorAlpha color, double width);
    void FrameRect(const LGuiBrush& brush, const LLineStyle* style, double x, double y, double width, double height,
                   double lineWidth);
    void StrokeEllipse(const LGuiBrush& brush, const LLineStyle* style, double x, double y, double width, double height,
                       double lineWidth);
    void StrokePath(const LGuiBrush& brush, const LLineStyle* style, const LPathBuilder& path, double width);

    // Draws with the current font and colour. Empty texts and areas are ignored.
    void SetFont(const LFontDescription& description);  // the size is in points here; "struck through" is ignored
    void SetFont(const LGuiFont& font) { font_ = font; }
    const LGuiFont& GetFont() const;  // the system font if none was set
    void SetTextColor(LGuiColorAlpha color) { textColor_ = color; }
    void SetTextOutline(bool on, LGuiColorAlpha color = {}, double percent = 1.5);
    void DrawTextLine(std::string_view text, const LRectangle& area);  // centred horizontally and vertically
    void DrawTextFormatted(std::string_view text, const LDrawTextFormat& format, double x, double y, double width,
                           double height);
    platform::Size MeasureText(std::string_view text, const LDrawTextFormat& format = {}, double width = 0,
                               double height = 0) const;  // 0 means no limit

    void DrawImage(const platform::Image& image, double x, double y, double opacity = 1);
    void DrawImageScaled(const platform::Image& image, double x, double y, double width, double height,
                         double opacity = 1);
    void DrawPixels(const platform::PixelView& pixels, double x, double y, double width, double height,
                    double opacity = 1);

    void SetOpacity(double opacity);  // for everything that is drawn afterwards
    void SetAntialias(bool on) { painter_.setAntialias(on); }
    void SetPixelExact(bool on) { pixelExact_ = on; }

    // Transforms are relative to the state in which the context was created.
    void Translate(double dx, double dy);
    void Scale(double sx, double sy);
    void Rotate(double degrees);
    void ConcatMatrix(const platform::Affine& matrix);
    void SetTransform(const platform::Affine& matrix);
    void ResetTransform() { SetTransform({}); }
    platform::Affine GetTransform() const;
    void PushTransform();
    void PopTransform();  // does nothing if there is no saved transform

    // A new clip is intersected with the earlier ones. Resetting the clip keeps the transform.
    void ClipToRect(double x, double y, double width, double height);
    void ClipToPath(const LPathBuilder& path);  // where the path overlaps itself, there is a hole
    void ExcludeClipPath(const LPathBuilder& path);
    void ResetClip();

private:
    platform::Stroke MakeStroke(const LLineStyle* style, double width) const;
    void BeginClip();

    platform::Painter& painter_;
    platform::Path line_;  // kept, so that the next line can reuse its memory
    platform::Rect area_;
    platform::Affine base_;
    std::vector<platform::Affine> transforms_;
    mutable std::optional<LGuiFont> font_;  // created when it is first needed
    LGuiColorAlpha textColor_, outlineColor_, penColor_;
    double outlinePercent_ = 0, penWidth_ = 1;
    double opacity_ = 1;
    bool pixelExact_ = false, clipped_ = false;
};
