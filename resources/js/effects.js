// Effects that change the colours of an object.

// By their type in data.js: what red, green, blue, alpha and 1 add to each channel of the new colour.
const kColorMatrices = {
    1: [
        // black and white
        [0.297, 0.605, 0.098, 0, 0],
        [0.297, 0.605, 0.098, 0, 0],
        [0.297, 0.605, 0.098, 0, 0],
        [0, 0, 0, 1, 0],
    ],
    2: [
        // sepia
        [0.311, 0.623, 0.156, 0, 0],
        [0.24, 0.56, 0.16, 0, 0],
        [0.237, 0.394, 0.079, 0, 0],
        [0, 0, 0, 1, 0],
    ],
    3: [
        // negative
        [-1, 0, 0, 0, 1],
        [0, -1, 0, 0, 1],
        [0, 0, -1, 0, 1],
        [0, 0, 0, 1, 0],
    ],
};

class ColorEffect {
    constructor({type, parameters}) {
        this.filter = new ColorFilter(kColorMatrices[type]);
        this.percent = new KeyedValue(parameters[0]);
    }

    apply(layer, object, time) {
        const part = Math.min(Math.max(this.percent.numberAt(time) / 100, 0), 1);
        const changed = layers.take();
        this.filter.draw(changed, layer.canvas);

        layer.resetTransform();
        layer.globalAlpha = part;
        layer.globalCompositeOperation = 'destination-out';
        layer.fillStyle = 'black';
        layer.fillRect(0, 0, canvas.width, canvas.height);
        layers.put(changed, layer, part, 'lighter');
    }
}

pictureChanges.push((data) => (data.effect || []).map((effect) => new ColorEffect(effect)));
