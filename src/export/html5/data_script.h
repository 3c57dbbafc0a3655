// data.js: the scene as the page's script reads it.
//
//   var project = {
//      compositions : [ { id, aspect, color or gradient, duration, objects : [ ... ] }, ... ],
//      active: function() { return this.compositions[0]; },
//      width, height, loops        the canvas in pixels; 0 loops: for ever
//   }
//
// Compositions
//   They are 1 high and `aspect` wide, with (0, 0) in the middle and y downwards. The active one lies in the middle of
//   the canvas, as large as it fits; its background fills the whole canvas. The others have no background when they are
//   shown: an object of type 1000 shows compositions[composition] clipped to its area, and made smaller by 1 / aspect
//   when it is wider than high.
//   Objects follow each other from the back to the front.
//
// Objects
//   id         a text; also that of the <img>, <video> or <audio> element that it shows or plays. The background's
//              image is the object "0": it has no transform, and its element fills the canvas from the left top.
//   type       1000 composition, 1001 image, 1002 video, 1003 shape, 1004 text, 1005 sound, 1006 nothing: a parent
//   start, stop, inpoint
//              milliseconds. It is seen from start + inpoint to stop + inpoint. A missing inpoint is 0. What it shows
//              or plays (composition, video, sound) stands at time - start.
//   opacity, transform { parent, anchor, position, scale, rotation }
//              rotation in degrees, clockwise. `parent` is the id of an object of type 1006 in the same composition,
//              whose times don't matter. The object's units are mapped as: minus anchor, scaled, turned, plus position.
//   sourceMatrix
//              leads from the pixels of the image or video to the object's units.
//   isAlphaStacked
//              the video's upper half holds the colours, the lower one their alpha as grey.
//   isFullscreen
//              the video shows the whole canvas; while it runs nothing else is drawn.
//   shape { color or gradient, strokeColor, strokeWidth, isOpen, vertexList }
//              without color and gradient it isn't filled. With `isOpen` its outline doesn't lead back to the first
//              vertex; it is filled all the same. Filled by the even-odd rule; strokes have round caps and joins. The
//              points of a gradient are relative to the box of the shape with its stroke; type 0 is linear, others are
//              radial, from the centre `from` with the radius up to `to`.
//   text { strings, font, lineHeight, alignment, color, strokeColor, strokeWidth }
//              sizes, lineHeight and strokeWidth are in hundredths of a unit: draw it scaled by 0.01. (0, 0) is the
//              left end of the first baseline; lines are aligned within the widest one. Each of the strings holds from
//              its time on. Their runs { subtext, font, underline } are URL-encoded; "\n" ends a line; fonts and
//              underline hold until the next run that names one, and each string starts with both.
//   effect [ { type, parameters } ]
//              1 black and white, 2 sepia, 3 negative
//   mask [ { feather, opacity, expansion, vertexList } ]
//              the object is seen where any of them is. feather and expansion are in pixels of the canvas; a feather f
//              blurs by the standard deviation sqrt(f * f - 1) / 2, and 0 doesn't. Masks are closed.
//
// Keyed values
//   [ { time, value: [...], cp1, cp2 }, ... ] with times in milliseconds of the composition. cp1 and cp2 are the
//   handles before and after a key, as offsets from it: the value runs along the Bezier curve of time and value.
//   Of gradients only the colours are mixed; strings change at once.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"

std::string WriteHtml5DataScript(const MVHtml5Scene& scene, const MVHtml5ExportSettings& settings);
