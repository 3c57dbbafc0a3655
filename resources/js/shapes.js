// Shapes and masks.

// Boxes are [left, top, right, bottom]. The axis is 0 for x, 1 for y.
function addToBox(box, axis, value) {
    box[axis] = Math.min(box[axis], value);
    box[axis + 2] = Math.max(box[axis + 2], value);
}

function addCurveToBox(box, axis, p0, p1, p2, p3) {
    addToBox(box, axis, p0);
    addToBox(box, axis, p3);
    if (Math.min(p1, p2) >= box[axis] && Math.max(p1, p2) <= box[axis + 2]) return;
    // The curve turns where its slope, a * t * t + b * t + c, is zero.
    const a = p3 - p0 + 3 * (p1 - p2), b = 2 * (p0 - 2 * p1 + p2), c = p1 - p0;
    const q = -(b + (b < 0 ? -1 : 1) * Math.sqrt(b * b - 4 * a * c)) / 2;
    for (let t = q / a, i = 0; i < 2; t = c / q, ++i) {
        const r = 1 - t;
        if (!(t > 0 && t < 1)) continue;
        addToBox(box, axis, r * r * r * p0 + 3 * r * r * t * p1 + 3 * r * t * t * p2 + t * t * t * p3);
    }
}

class Outline {
    // `figures` are those before the last one, each up to the vertex `end`.
    constructor({vertexList, counts, isOpen, figures = [], winding}) {
        this.fillRule = winding ? 'nonzero' : 'evenodd';
        this.vertices = vertexList.map(({cp, v, cn}) => {
            return {before: new KeyedValue(cp), point: new KeyedValue(v), after: new KeyedValue(cn)};
        });
        this.ends = [...figures, {end: vertexList.length, isOpen}];
        this.counts = counts;
        this.count = -1;  // of the vertices in `figures`
        this.box = [0, 0, 0, 0];
    }

    // Between two keys, the outline only has the vertices that are in both.
    countAt(time) {
        const {counts} = this;
        if (!counts) return this.vertices.length;
        const next = counts.findIndex((key) => key.time >= time);  // -1 after the last key
        if (next <= 0 || counts[next].time === time) return counts.at(next).count;
        return Math.min(counts[next - 1].count, counts[next].count);
    }

    figuresAt(time) {
        const count = this.countAt(time);
        if (count === this.count) return this.figures;
        this.count = count;
        this.figures = [];
        let start = 0;
        for (const {end, isOpen} of this.ends) {
            const own = this.vertices.slice(start, Math.min(end, count)), ends = own.slice(1);
            start = end;
            if (own.length === 0) continue;
            if (own.length > 1 && !isOpen) ends.push(own[0]);
            this.figures.push({first: own[0], isOpen, segments: ends.map((to, i) => ({from: own[i], to}))});
        }
        return this.figures;
    }

    // Makes the outline the current path of the canvas.
    trace(context, time) {
        context.beginPath();
        for (const {first, isOpen, segments} of this.figuresAt(time)) {
            const start = first.point.at(time);
            const isStart = (value) => value.at(time).every((place, axis) => place === start[axis]);
            const isPoint = ({from, to}) => isStart(from.after) && isStart(to.before) && isStart(to.point);
            if (segments.length > 0 && segments.every(isPoint)) continue;  // a hole that has yet to open
            context.moveTo(start[0], start[1]);
            if (segments.length === 0) context.lineTo(start[0], start[1]);
            for (const {from, to} of segments) {
                const control1 = from.after.at(time), control2 = to.before.at(time), end = to.point.at(time);
                context.bezierCurveTo(control1[0], control1[1], control2[0], control2[1], end[0], end[1]);
            }
            if (!isOpen) context.closePath();
        }
    }

    // The box around the outline. The next call reuses the array.
    boxAt(time, lineWidth) {
        const {box} = this;
        box.fill(Infinity, 0, 2).fill(-Infinity, 2);
        for (const {segments} of this.figuresAt(time)) {
            for (const {from, to} of segments) {
                const start = from.point.at(time), control1 = from.after.at(time);
                const control2 = to.before.at(time), end = to.point.at(time);
                for (let axis = 0; axis < 2; ++axis) {
                    addCurveToBox(box, axis, start[axis], control1[axis], control2[axis], end[axis]);
                }
            }
        }
        for (let i = 0; i < 4; ++i) box[i] += i < 2 ? -lineWidth / 2 : lineWidth / 2;
        return box;
    }
}

class Shape extends SceneObject {
    constructor(data, composition) {
        super(data, composition);
        const {shape} = data;
        this.outline = new Outline(shape);
        if (shape.color) this.color = new KeyedColor(shape.color);
        if (shape.gradient) this.gradient = new KeyedGradient(shape.gradient);
        this.strokeColor = new KeyedColor(shape.strokeColor);
        this.strokeWidth = new KeyedValue(shape.strokeWidth);
    }

    overlapsItself(time) { return (this.color || this.gradient) && this.strokeWidth.numberAt(time) > 0; }

    paint(context, time, opacity) {
        const lineWidth = this.strokeWidth.numberAt(time);
        context.globalAlpha = opacity;
        this.outline.trace(context, time);
        if (this.color) {
            context.fillStyle = this.color.styleAt(time);
            context.fill(this.outline.fillRule);
        } else if (this.gradient) {
            this.gradient.fill(context, time, this.outline.boxAt(time, lineWidth), this.outline.fillRule);
        }
        if (!(lineWidth > 0)) return;
        context.strokeStyle = this.strokeColor.styleAt(time);
        context.lineWidth = lineWidth;
        context.lineCap = context.lineJoin = 'round';
        context.stroke();
    }
}

objectClasses[1003] = Shape;

const kFarAway = 1 << 14;  // pixels; more than the width of any canvas

class Mask {
    constructor(data) {
        this.outline = new Outline(data);
        this.feather = new KeyedValue(data.feather);
        this.opacity = new KeyedValue(data.opacity);
        this.expansion = new KeyedValue(data.expansion);
    }

    // Adds whole pixels, since parts of the object would stay visible in others. Feather and expansion are in pixels
    // of the page.
    addArea(layer, time, {a, b, c, d, e, f}) {
        const box = this.outline.boxAt(time, 0);
        const margin = 2 + density * (2 * this.feather.numberAt(time) + Math.abs(this.expansion.numberAt(time)));
        const x = (box[0] + box[2]) / 2, y = (box[1] + box[3]) / 2;
        const middleX = a * x + c * y + e, middleY = b * x + d * y + f;
        const halfWidth = (box[2] - box[0]) / 2, halfHeight = (box[3] - box[1]) / 2;
        const across = Math.abs(a) * halfWidth + Math.abs(c) * halfHeight + margin;
        const down = Math.abs(b) * halfWidth + Math.abs(d) * halfHeight + margin;
        const left = Math.floor(middleX - across), top = Math.floor(middleY - down);
        layer.rect(left, top, Math.ceil(middleX + across) - left, Math.ceil(middleY + down) - top);
    }

    // Adds the area that the mask lets through.
    paint(all, object, time) {
        const feather = density * this.feather.numberAt(time), expansion = density * this.expansion.numberAt(time);
        const blur = feather > 1 ? Math.sqrt(feather * feather - 1) : 0;
        const away = blur && !hasFilters ? kFarAway : 0;  // only the shadow is seen
        all.save();
        all.globalAlpha = Math.min(Math.max(this.opacity.numberAt(time), 0), 1);
        all.globalCompositeOperation = 'lighter';
        if (away) {
            all.shadowColor = 'black';
            all.shadowBlur = blur;
            all.shadowOffsetX = away;
        } else if (blur) {
            all.filter = `blur(${blur / 2}px)`;
        }
        if (expansion === 0) {
            // Blurs the outline itself, including what lies outside the canvas.
            object.place(all);
            const {a, b, c, d, e, f} = all.getTransform();
            all.setTransform(a, b, c, d, e - away, f);
            this.outline.trace(all, time);
            all.fill(this.outline.fillRule);
        } else {
            // Painted smaller, so that what the blur needs from around the canvas fits, too.
            const margin = blur && 2 * feather;
            const scale =
                Math.min(canvas.width / (canvas.width + 2 * margin), canvas.height / (canvas.height + 2 * margin));
            const view = new DOMMatrix([scale, 0, 0, scale, margin * scale, margin * scale]);
            const expanded = this.paintExpanded(object, time, expansion, view);
            all.setTransform(new DOMMatrix([1, 0, 0, 1, -away, 0]).multiply(view.inverse()));
            all.drawImage(expanded.canvas, 0, 0);
            layers.giveBack(expanded);
        }
        all.restore();
    }

    paintExpanded(object, time, expansion, view) {
        const expanded = layers.take();
        object.place(expanded);
        expanded.setTransform(view.multiply(expanded.getTransform()));
        this.outline.trace(expanded, time);
        expanded.fill(this.outline.fillRule);
        expanded.setTransform(view);
        expanded.lineWidth = 2 * Math.abs(expansion);
        expanded.lineCap = expanded.lineJoin = 'round';
        if (expansion < 0) expanded.globalCompositeOperation = 'destination-out';
        expanded.stroke();
        return expanded;
    }
}

// The object is visible where at least one of its masks lets it through.
class Masks {
    constructor(masks) { this.masks = masks.map((mask) => new Mask(mask)); }

    limit(layer, time) {
        const matrix = layer.getTransform();
        layer.resetTransform();
        layer.beginPath();
        for (const mask of this.masks) mask.addArea(layer, time, matrix);
        layer.clip();
        layer.setTransform(matrix);
    }

    apply(layer, object, time) {
        const all = layers.take();
        object.place(all);
        this.limit(all, time);
        for (const mask of this.masks) mask.paint(all, object, time);
        layers.put(all, layer, 1, 'destination-in');
    }
}

pictureChanges.push((data) => data.mask ? [new Masks(data.mask)] : []);
