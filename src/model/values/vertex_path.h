// The outline of a shape or a mask: vertices joined by Bezier segments, which may change over time.
//
// A path with keys has the same vertices in every key: adding, removing and reshaping a vertex changes all of them,
// moving one sets the key at that time. Numbers of vertices and segments count from 0; segment i begins at vertex i.
#pragma once

#include <algorithm>
#include <optional>
#include <utility>

#include "model/values/matrix.h"
#include "model/values/parameter.h"
#include "paint/path_builder.h"

// How the vertices are joined. Usually: curves through the control points of both ends, and back to the first vertex
// unless the path is open.
//
// In the flat layout, of lines drawn by hand and of shapes that older versions have imported, nothing leads back to the
// first vertex, and a segment is straight unless its flag is set. It then runs along the control points that the
// vertices hold, when the path was a pencil stroke; else the next two vertices are its control points and the third is
// its end.
//
// Imported shapes may consist of several figures, such as a ring and its hole, whose vertices follow each other. They
// never have the flat layout.
struct MVPathLayout {
    bool openPath = false;    // refers to the last figure, which is usually the only one
    bool flatLayout = false;  // also on when there are flags
    bool smoothedStroke = false;
    std::vector<char> curveFlags;  // one for each vertex; missing ones are off
    enum FigureEnd : char { None, Closed, Open };
    std::vector<char> figureEnds;  // one for each vertex; missing ones are None, like that of the last vertex
    bool winding = false;          // the fill rule: see LPathBuilder

    bool operator==(const MVPathLayout&) const = default;
};

class MVVertexPath : public MVAnimatedValue<MVVertices>, public MVPathLayout {
public:
    explicit MVVertexPath(MVPropertyId id = MVPropertyId::None);
    MVVertexPath(const MVVertexPath& other, MVCopy copy);
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    void CopyFrom(const MVVertexPath& other);  // copies the outline; id and range stay
    void Reset();
    void SetRectangle(double x, double y, double width, double height);
    void SetEllipse(MVPoint centre, double radiusX, double radiusY);

    size_t GetVertexCount() const;
    std::optional<MVPoint> GetVertexPoint(size_t index, double time) const;
    LPathBuilder BuildPathAtTime(double time) const;
    LPathBuilder BuildPath(const MVVertices& vertices) const;  // as if it had these
    MVRectangle GetBoxAtTime(double time) const;  // of all points and control points; zeros for an empty path

    struct Neighbours {
        size_t before, after;
    };
    Neighbours GetNeighbours(size_t index, size_t count) const;  // in the same figure, whose ends are neighbours, too

    // -1 when there is none.
    int FindNearestVertex(MVPoint point, double time) const;
    int HitTestSegment(MVPoint point, const MVMatrix& toPoint, double time, double distance) const;

    // Stored, one byte a vertex.
    bool IsVertexSelected(size_t index) const { return index < selection_.size() && selection_[index]; }
    void SelectVertex(size_t index, bool select = true);
    bool SelectAllVertices(bool select);  // false when nothing changed
    bool HasSelectedVertices() const;
    bool AreAllVerticesSelected() const;
    const std::vector<char>& GetSelection() const { return selection_; }
    void SetSelection(std::vector<char> selection);  // adapted to the number of vertices

    size_t AddVertex(MVPoint point);  // at the end; returns its index
    size_t InsertVertex(MVPoint near, size_t segment, double time);
    void RemoveVertex(size_t index);
    void DeleteSelectedVertices();
    void MoveSelectedVertices(MVPoint offset, double time);
    void Transform(const MVMatrix& matrix);

    void SetControlPoints(size_t index, MVPoint before, MVPoint after, double time);
    void SetMirroredHandles(size_t index, MVPoint after, double time);
    enum Handle { Before, After };
    // The opposite handle turns with it and keeps its length, unless `independent` is true.
    void MoveControlPoint(size_t index, Handle which, MVPoint point, bool independent, double time);
    void SetDefaultControlPoints(size_t index, double time);  // for a smooth curve through the vertex
    void ClearHandles(size_t index);
    bool HasHandles(size_t index) const;

    // Smooths a new pencil stroke: replaces its points by a few vertices, with curves within the tolerance.
    void SmoothStroke(double tolerance);
    void ConvertFlatLayout();  // to the usual layout; looks the same

    // Lets the outline begin at the vertex, and run in the direction, at which it turns into the other one on the
    // shortest ways. It looks the same.
    void BeginLike(const MVVertexPath& other, double time);
    bool PasteKeys(const MVAnimationBase& source, double offset) override;  // also of a path in another layout
    // The outline at that time, with as many vertices as another one that has more, so that this can turn into it. For
    // single figures.
    MVVertices GetOutlineLike(const MVVertices& other, double time) const;

private:
    struct Segment;
    bool IsFlat() const { return flatLayout || !curveFlags.empty(); }
    bool IsChain() const { return IsFlat() && !smoothedStroke; }  // some vertices may be control points
    bool IsCurve(size_t index) const { return index < curveFlags.size() && curveFlags[index]; }
    bool EndsFigure(size_t index) const { return index < figureEnds.size() && figureEnds[index] && !IsFlat(); }
    template <class Action>
    void ForEachFigure(size_t count, Action action) const;
    template <class Action>
    void ForEachSegment(size_t first, size_t end, Action action) const;
    template <class Action>
    void ForEachSegment(size_t count, Action action) const;
    template <class Edit>
    void EditArrays(Edit edit);
    void RemoveVertices(const std::vector<char>& removed);
    void AddVerticesLike(const MVVertices& other, double time);
    void EqualizeVertexCounts();
    // If the ends of the outline meet in all keys, it leads back to its first vertex instead. `gap` is what may be left
    // between them, in parts of its size.
    void CloseLoop(double gap);
    std::vector<std::unique_ptr<MVVertexPath>> SplitFigures() const;
    void JoinFigures(const std::vector<std::unique_ptr<MVVertexPath>>& figures);
    bool TurnLike(const MVVertexPath& other, double time, std::optional<bool> backwards);
    void AddPlacesToBegin(double time);
    void PasteFigures(const MVVertexPath& source, double offset);

    std::vector<char> selection_;
};

// Calls the action with the first vertex, the end, and whether the figure is open.
template <class Action>
void MVVertexPath::ForEachFigure(size_t count, Action action) const {
    size_t first = 0;
    for (size_t i = 0; i + 1 < std::min(count, figureEnds.size() + 1); ++i) {
        if (EndsFigure(i)) action(std::exchange(first, i + 1), i + 1, figureEnds[i] == Open);
    }
    if (first < count) action(first, count, IsFlat() || openPath);
}

// Applies a change to the vertices of the constant or of all keys, and to their handles, which are relative. A change
// that isn't linear gets a flag for handles.
template <class Edit>
void MVVertexPath::EditArrays(Edit edit) {
    if (!HasKeys()) edit(constant, false);
    for (Key& key : Keys()) {
        const size_t count = key.value.size();
        edit(key.value, false);
        for (MVVertices* offsets : {&key.previous.value, &key.next.value}) {
            if (offsets->empty()) continue;
            offsets->resize(count);  // those of the last vertices are missing if the key beside it has fewer vertices
            edit(*offsets, true);
        }
    }
}
