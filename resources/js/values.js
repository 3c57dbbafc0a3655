'use strict';

// Values that change over time, as data.js has them: lists of keys with times in milliseconds.

const kNoHandle = {
    time: 0,
    value: [0, 0, 0]
};

// Finds the point of a curve, from 0 to 1, at which it reaches a time. The curve's times run from 0 to `end`.
function solveCurveTime(handle1, handle2, end, time) {
    const c = 3 * handle1;
    const b = 3 * (handle2 - handle1) - c;
    const a = end - c - b;
    let low = 0, high = 1;
    for (let i = 0; i < 30; ++i) {
        const middle = (low + high) / 2;
        if (((a * middle + b) * middle + c) * middle < time) {
            low = middle;
        } else {
            high = middle;
        }
    }
    return (low + high) / 2;
}

// A number, point or colour, or any other list of numbers.
class KeyedValue {
    constructor(keys) {
        this.keys = keys;
        this.blend = [...keys[0].value];
    }

    // The next call may reuse the returned array.
    at(time) {
        const keys = this.keys, next = this.findKey(time);
        if (next === keys.length) return keys[next - 1].value;
        if (next === 0 || keys[next].time === time) return keys[next].value;
        this.mix(keys[next - 1], keys[next], time);
        return this.blend;
    }

    numberAt(time) { return this.at(time)[0]; }

    // The index of the first key at or after the time, or the number of keys.
    findKey(time) {
        let first = 0, end = this.keys.length;
        while (first < end) {
            const middle = (first + end) >> 1;
            if (this.keys[middle].time < time) {
                first = middle + 1;
            } else {
                end = middle;
            }
        }
        return first;
    }

    // Follows the Bezier curve between two keys if they have handles, or else a straight line.
    mix(a, b, time) {
        const length = b.time - a.time, passed = time - a.time;
        if (!a.cp2 && !b.cp1) return this.mixStraight(a, b, passed / length);
        const handle1 = a.cp2 || kNoHandle, handle2 = b.cp1 || kNoHandle;
        const s = solveCurveTime(handle1.time, length + handle2.time, length, passed), r = 1 - s;
        const part1 = 3 * r * r * s, part2 = 3 * r * s * s;
        this.mixStraight(a, b, part2 + s * s * s);
        for (let i = 0; i < this.blend.length; ++i) {
            this.blend[i] += handle1.value[i] * part1 + handle2.value[i] * part2;
        }
    }

    mixStraight(a, b, partOfB) {
        for (let i = 0; i < this.blend.length; ++i) {
            this.blend[i] = a.value[i] * (1 - partOfB) + b.value[i] * partOfB;
        }
    }
}

class KeyedColor extends KeyedValue {
    // The colour as a canvas style.
    styleAt(time) {
        let rgb = 0;
        const channels = this.at(time);
        for (let i = 0; i < 3; ++i) rgb = rgb << 8 | Math.round(Math.min(Math.max(channels[i], 0), 1) * 255);
        if (rgb !== this.rgb) {
            this.rgb = rgb;
            this.style = `#${rgb.toString(16).padStart(6, '0')}`;
        }
        return this.style;
    }
}

// Only the colours are mixed between two keys.
class KeyedGradient {
    constructor(keys) {
        this.keys = keys;
        const most = Math.max(...keys.map((key) => key.value.stops.length));
        const handle = (ease) => ease && {time: ease.time, value: Array(3 * most).fill(0)};
        this.colors = new KeyedValue(keys.map(({time, value, cp1, cp2}) => {
            const channels = value.stops.flatMap((stop) => stop.color.match(/\d+/g).slice(0, 3).map(Number));
            const all = [...channels, ...Array(3 * most - channels.length).fill(0)];
            return {time, value: all, cp1: handle(cp1), cp2: handle(cp2)};
        }));
    }

    // Everything else is taken from the second key, or from the first one if the way between them is eased.
    formAt(time) {
        const keys = this.keys, next = Math.min(this.colors.findKey(time), keys.length - 1);
        const isEased = next > 0 && time < keys[next].time && (keys[next - 1].cp2 || keys[next].cp1);
        return keys[isEased ? next - 1 : next].value;
    }

    // Fills the current path of the canvas. The gradient's points are relative to the box [left, top, right,
    // bottom].
    fill(context, time, box, fillRule = 'evenodd') {
        const {type, from, to, side, stops} = this.formAt(time);
        const width = box[2] - box[0], height = box[3] - box[1];
        const x = box[0] + from[0] * width, y = box[1] + from[1] * height;
        // The gradient always runs from 0 to 1, and a transform moves it into place. So it can be reused
        // while its colours stay the same.
        context.save();
        if (type === 0) {
            const across = (to[0] - from[0]) * width || 1e-9, down = (to[1] - from[1]) * height;
            context.transform(across, down, -down, across, x, y);
        } else if (side) {
            context.transform(
                (to[0] - from[0]) * width, (to[1] - from[1]) * height, side[0] * width, side[1] * height, x, y);
        } else {
            const radius = Math.hypot(to[0] - from[0], to[1] - from[1]) || 1e-9;
            context.transform(radius * width, 0, 0, radius * height, x, y);
        }
        context.fillStyle = this.styleAt(context, time, type, stops);
        context.fill(fillRule);
        context.restore();
    }

    styleAt(context, time, type, stops) {
        const colors = this.colors.at(time);
        if (colors === this.shownColors && colors !== this.colors.blend) return this.style;
        this.shownColors = colors;
        this.style =
            type === 0 ? context.createLinearGradient(0, 0, 1, 0) : context.createRadialGradient(0, 0, 0, 0, 0, 1);
        stops.forEach(({position, color}, i) => {
            const [red, green, blue] = colors.slice(3 * i, 3 * i + 3), alpha = color.match(/\d+/g)[3] / 255;
            this.style.addColorStop(Math.min(Math.max(position, 0), 1), `rgba(${red}, ${green}, ${blue}, ${alpha})`);
        });
        return this.style;
    }
}
