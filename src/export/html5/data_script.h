// data.js: the composition as the script of the page reads it.
//
//   var project = {
//      compositions : [ { id, aspect, color or gradient, duration, objects : [ ... ] }, ... ],
//      active: function() { return this.compositions[0]; },
//      width, height, loops        the canvas in pixels; loops is 0 to repeat forever
//   }
//
// Compositions
//   A composition is 1 unit high and `aspect` units wide. (0, 0) is its centre, and y points downwards. The active
//   composition is centred on the canvas, as large as possible; its background fills the whole canvas.
//   Nested compositions have no background. An object of type 1000 shows compositions[composition], clipped to the area
//   of that composition. If it is wider than high, it is scaled by 1 / aspect.
//   Objects are listed from the back to the front.
//
// Objects
//   id         a text; also the id of the <img>, <video> or <audio> element that the object shows or plays. The object
//              "0" is the background image: it has no transform, and is drawn from the top left corner of the canvas.
//   type       1000 composition, 1001 image, 1002 video, 1003 shape, 1004 text, 1005 sound, 1006 invisible parent
//   start, stop, inpoint
//              in milliseconds. The object is visible from start + inpoint to stop + inpoint; inpoint is 0 if it is
//              missing. At the time t, its composition, video or sound is played at the position t - start.
//   opacity, transform { parent, anchor, position, scale, rotation }
//              rotation is in degrees, clockwise. `parent` is the id of an object of type 1006 in the same composition;
//              its start and stop are ignored. To transform a point of the object, subtract the anchor, scale, rotate,
//              and add the position.
//   sourceMatrix
//              converts pixels of the image or video to units of the object.
//   isAlphaStacked
//              the upper half of the video contains the colours, the lower half their alpha as grey.
//   isFullscreen
//              the video covers the whole canvas; nothing else is drawn during its time.
//   shape { color or gradient, strokeColor, strokeWidth, isOpen, vertexList }
//              a shape without color and gradient isn't filled. With `isOpen`, the last vertex isn't joined to the
//              first one, but the shape is still filled. Fills use the even-odd rule; strokes have round caps and
//              joins. The points of a gradient are relative to the bounding box of the shape with its stroke. Type 0 is
//              linear; other types are radial: `from` is the centre, and `to` lies on the circle.
//   text { strings, font, lineHeight, alignment, color, strokeColor, strokeWidth }
//              font sizes, lineHeight and strokeWidth are in hundredths of a unit: draw the text scaled by 0.01. (0, 0)
//              is the left end of the first baseline; lines are aligned within the widest line. Each string is shown
//              from its time on, moved by its `x` if it has one. It consists of runs { subtext, font, underline }.
//              `subtext` is URL-encoded, and "\n" ends a line. `font` and `underline` apply until a later run changes
//              them; the first run has both.
//   effect [ { type, parameters } ]
//              1 black and white, 2 sepia, 3 negative
//   mask [ { feather, opacity, expansion, vertexList } ]
//              the object is visible inside of any mask. Masks are closed. feather and expansion are in pixels of the
//              canvas. A feather of f blurs with the standard deviation sqrt(f * f - 1) / 2; 0 doesn't blur.
//
// Keyed values
//   [ { time, value: [...], cp1, cp2 }, ... ] with times in milliseconds, in the time of the composition. cp1 and cp2
//   are the handles before and after a key, as offsets from the key: the value follows the Bezier curve of time and
//   value. Of gradients, only the colours are interpolated; strings change without a transition.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"

std::string WriteHtml5DataScript(const MVHtml5Scene& scene, const MVHtml5ExportSettings& settings);
