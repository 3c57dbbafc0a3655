// Geometry of points and lines, for hit tests, snapping and selections on the canvas.
#pragma once

#include "model/values/values.h"

double Dot(MVPoint a, MVPoint b);
double Cross(MVPoint a, MVPoint b);

MVRectangle Unite(const MVRectangle& a, const MVRectangle& b);  // the box around both; empty ones don't count

bool PointInTriangle(MVPoint p, MVPoint a, MVPoint b, MVPoint c);  // strictly inside
bool PointInQuad(MVPoint p, const MVQuad& quad);                   // likewise; no corner of it points inwards
MVQuad WidenQuad(const MVQuad& quad, double least);                // evenly, until each side has this length
MVPoint NearestPointOnSegment(MVPoint p, MVPoint a, MVPoint b);
bool SegmentIntersectsRect(MVPoint a, MVPoint b, const MVRectangle& rectangle);  // touching counts

MVPoint BezierPoint(MVPoint p0, MVPoint p1, MVPoint p2, MVPoint p3, double u);  // u from 0 to 1

// The control points of both halves of a curve that is cut, and the point where they meet.
struct MVBezierHalves {
    MVPoint firstStart, firstEnd, middle, secondStart, secondEnd;
};
MVBezierHalves CutBezier(MVPoint p0, MVPoint p1, MVPoint p2, MVPoint p3, double u);

struct MVNearestOnBezier {
    double u = 0;
    double squaredDistance = 0;
};
MVNearestOnBezier NearestBezierParameter(MVPoint p0, MVPoint p1, MVPoint p2, MVPoint p3, MVPoint q);
