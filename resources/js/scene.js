// Compositions and what their objects have in common. data.js describes the scene.
//
// A unit is the height of a composition. Each object is placed from the canvas on, down through all that it is nested
// in: that needs no matrices, and holds on any canvas.

const canvas = document.getElementById('mainCanvas');
const pageWidth = canvas.width, pageHeight = canvas.height;

const kMostPixels = 1 << 23;  // larger canvases are slow, and some browsers refuse them
let density = 1;              // pixels of the canvas for each pixel of the page

// Gives the canvas as many pixels as the screen has in its place. That changes when the user enlarges the page.
function fitCanvas() {
    const most = Math.sqrt(kMostPixels / (pageWidth * pageHeight));
    const wanted = Math.max(Math.min(window.devicePixelRatio, most), 1);
    if (wanted === density) return;
    density = wanted;
    canvas.style.width = `${pageWidth}px`;
    canvas.style.height = `${pageHeight}px`;
    canvas.width = Math.round(pageWidth * density);
    canvas.height = Math.round(pageHeight * density);
    layers.contexts = [];
}

// Canvases as large as the page's, for parts that are painted separately. Give them back in reverse order.
const layers = {
    contexts: [],
    taken: 0,

    take() {
        if (this.taken === this.contexts.length) {
            const layer = document.createElement('canvas');
            layer.width = canvas.width;
            layer.height = canvas.height;
            this.contexts.push(layer.getContext('2d'));
        }
        const context = this.contexts[this.taken++];
        context.save();
        context.resetTransform();
        context.globalAlpha = 1;
        context.globalCompositeOperation = 'source-over';
        context.fillStyle = context.strokeStyle = 'black';
        context.clearRect(0, 0, canvas.width, canvas.height);
        return context;
    },

    // Paints the layer onto another canvas.
    put(layer, context, opacity, operation = 'source-over') {
        context.resetTransform();
        context.globalAlpha = opacity;
        context.globalCompositeOperation = operation;
        context.drawImage(layer.canvas, 0, 0);
        context.globalCompositeOperation = 'source-over';
        this.giveBack(layer);
    },

    giveBack(layer) {
        layer.restore();
        --this.taken;
    },
};

// Some browsers have no filters for canvases. There, single pixels are changed, and shadows are used as blurred areas.
const hasFilters = 'filter' in CanvasRenderingContext2D.prototype;

// Changes the colours of pictures. Each row tells what red, green, blue, alpha and 1 add to a channel of the new
// colour.
class ColorFilter {
    constructor(rows) {
        this.rows = rows;
        if (!hasFilters) return;
        const id = `filter${document.getElementsByTagName('filter').length}`;
        const matrix = `<feColorMatrix values="${rows}"/>`;
        const filter = `<filter id="${id}" color-interpolation-filters="sRGB">${matrix}</filter>`;
        document.body.insertAdjacentHTML(
            'beforeend', `<svg width="0" height="0" style="position: absolute">${filter}</svg>`);
        this.filter = `url(#${id})`;
    }

    // Draws a picture onto an empty canvas. Its first `top` rows are left out.
    draw(context, picture, top = 0) {
        if (hasFilters) context.filter = this.filter;
        context.drawImage(picture, 0, -top);
        if (hasFilters) {
            context.filter = 'none';
        } else {
            this.changePixels(context);
        }
    }

    changePixels(context) {
        let image;
        try {
            image = context.getImageData(0, 0, context.canvas.width, context.canvas.height);
        } catch (error) {
            return;  // some browsers refuse this to pages that are opened as files
        }
        const {data} = image;
        const channels = [0, 1, 2, 3].filter((i) => this.rows[i].some((part, j) => part !== (i === j ? 1 : 0)));
        for (let i = 0; i < data.length; i += 4) {
            const red = data[i], green = data[i + 1], blue = data[i + 2], alpha = data[i + 3];
            if (alpha === 0) continue;
            for (const channel of channels) {
                const row = this.rows[channel];
                data[i + channel] = row[0] * red + row[1] * green + row[2] * blue + row[3] * alpha + row[4] * 255;
            }
        }
        context.putImageData(image, 0, 0);
    }
}

// Classes of objects by their type in data.js. Optional files add theirs.
const objectClasses = {};

// Functions that take an object's data and return what changes its look: things with apply(layer, object, time).
// Those that hide most of the object also have limit(layer, time), so that the rest isn't painted.
const pictureChanges = [];

// Videos and sounds, which are told when a frame is complete.
const playedMedia = [];

class SceneObject {
    constructor(data, composition) {
        this.composition = composition;
        this.id = data.id;
        this.start = data.start;
        this.firstTime = data.start + (data.inpoint || 0);
        this.endTime = data.stop + (data.inpoint || 0);
        if (data.opacity) this.opacity = new KeyedValue(data.opacity);
        if (data.transform) {
            this.parentId = data.transform.parent;
            this.anchor = new KeyedValue(data.transform.anchor);
            this.position = new KeyedValue(data.transform.position);
            this.scale = new KeyedValue(data.transform.scale);
            this.rotation = new KeyedValue(data.transform.rotation);
        }
        this.changes = pictureChanges.flatMap((list) => list(data));
    }

    isShownAt(time) { return time >= this.firstTime && time < this.endTime; }

    // Sets the canvas to the object's own units.
    place(context) {
        if (!this.position) return context.setTransform(density, 0, 0, density, 0, 0);
        this.composition.place(context);
        this.transform(context, this.composition.time);
    }

    transform(context, time) {
        if (this.parent) this.parent.transform(context, time);
        const position = this.position.at(time), scale = this.scale.at(time), anchor = this.anchor.at(time);
        context.translate(position[0], position[1]);
        context.rotate(this.rotation.numberAt(time) * Math.PI / 180);
        context.scale(scale[0], scale[1]);
        context.translate(-anchor[0], -anchor[1]);
    }

    // Times are those of the composition.
    show(context, time, opacity) {
        const seen = opacity * Math.min(this.opacity.numberAt(time), 1);
        if (!(seen > 0)) return;
        if (this.changes.length === 0 && (seen === 1 || !this.overlapsItself(time))) {
            this.place(context);
            return this.paint(context, time, seen);
        }
        const layer = layers.take();
        this.place(layer);
        for (const change of this.changes) {
            if (change.limit) change.limit(layer, time);
        }
        this.paint(layer, time, 1);
        for (const change of this.changes) change.apply(layer, this, time);
        layers.put(layer, context, seen);
    }

    // Subclasses tell whether parts of the object would shine through each other, and paint it.
    overlapsItself(time) { return false; }
    paint(context, time, opacity) {}
}

class NestedComposition extends SceneObject {
    constructor(data, composition) {
        super(data, composition);
        this.shown = new Composition(project.compositions[data.composition], this);
        this.still = data.still === undefined ? Infinity : data.still;
    }

    // It may be paused, and then shows the same picture from there on.
    shownTime(time) { return Math.min(time - this.start, this.still); }

    overlapsItself(time) { return this.shown.objectsAt(this.shownTime(time)).length > 1; }

    paint(context, time, opacity) {
        const {aspect} = this.shown;
        context.save();
        this.shown.place(context);
        context.beginPath();
        context.rect(-aspect / 2, -0.5, aspect, 1);
        context.clip();
        this.shown.paint(context, this.shownTime(time), opacity);
        context.restore();
    }
}

objectClasses[1000] = NestedComposition;
objectClasses[1006] = SceneObject;  // of which only others are seen: those that it is the parent of

class Composition {
    // `shownBy`: the object that shows this composition; none for the page's own one.
    constructor(data, shownBy) {
        this.aspect = data.aspect;
        this.duration = data.duration;
        this.shownBy = shownBy;
        this.time = 0;
        this.color = data.color;
        if (data.gradient) this.gradient = new KeyedGradient([{time: 0, value: data.gradient}]);
        this.objects = data.objects.map((object) => new (objectClasses[object.type] || SceneObject)(object, this));
        const byId = new Map(this.objects.map((object) => [object.id, object]));
        for (const object of this.objects) object.parent = byId.get(object.parentId);
    }

    place(context) {
        if (this.shownBy) {
            this.shownBy.place(context);
            const scale = 1 / Math.max(this.aspect, 1);
            context.scale(scale, scale);
        } else {
            const scale = Math.min(canvas.width / this.aspect, canvas.height);
            context.setTransform(scale, 0, 0, scale, canvas.width / 2, canvas.height / 2);
        }
    }

    paintBackground(context) {
        context.resetTransform();
        context.globalAlpha = 1;
        context.clearRect(0, 0, canvas.width, canvas.height);
        context.beginPath();
        context.rect(0, 0, canvas.width, canvas.height);
        if (this.gradient) {
            this.place(context);
            this.gradient.fill(context, 0, [-this.aspect / 2, -0.5, this.aspect / 2, 0.5]);
        } else if (this.color) {
            context.fillStyle = this.color;
            context.fill();
        }
    }

    objectsAt(time) { return this.objects.filter((object) => object.isShownAt(time)); }

    paint(context, time, opacity) {
        this.time = time;
        for (const object of this.objectsAt(time)) object.show(context, time, opacity);
    }
}
