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

// The index of the first key at or after the time, or the number of keys.
function findKey(keys, time) {
    let first = 0, end = keys.length;
    while (first < end) {
        const middle = (first + end) >> 1;
        if (keys[middle].time < time) {
            first = middle + 1;
        } else {
            end = middle;
        }
    }
    return first;
}

// A number, point or colour, or any other list of numbers.
class KeyedValue {
    constructor(keys) {
        this.keys = keys;
        this.blend = [...keys[0].value];
    }

    // The next call may reuse the returned array.
    at(time) {
        const keys = this.keys, next = findKey(keys, time);
        if (next === keys.length) return keys[next - 1].value;
        if (next === 0 || keys[next].time === time) return keys[next].value;
        this.mix(keys[next - 1], keys[next], time);
        return this.blend;
    }

    numberAt(time) { return this.at(time)[0]; }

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

// Adds the stops of `other` where `stops` has none, with the colours that it has there. Both are sorted.
function addStopsOf(other, stops) {
    if (!stops.length) return other;
    const all = [];
    for (let next = 0, i = 0; next < stops.length || i < other.length;) {
        const place = i < other.length ? other[i].position : Infinity;
        if (next < stops.length && stops[next].position <= place) {
            if (stops[next].position === place) ++i;
            all.push(stops[next++]);
            continue;
        }
        const before = stops[Math.max(next - 1, 0)], after = stops[Math.min(next, stops.length - 1)];
        const way = after.position - before.position, part = way > 0 ? (place - before.position) / way : 0;
        all.push(
            {position: place, color: before.color.map((channel, c) => channel + (after.color[c] - channel) * part)});
        ++i;
    }
    return all;
}

// A gradient that turns into another one. Only the colours are mixed; everything else is taken from the second one, or
// from the first one if the way between them is eased. If they have different numbers of stops, each gets those of the
// other one.
class GradientWay {
    constructor(from, to) {
        const isEased = from.cp2 || to.cp1;
        let stops = [from, to].map((key) => key.stops);
        if (from.stops.length !== to.stops.length) {
            const sorted = stops.map((list) => [...list].sort((a, b) => a.position - b.position));
            stops = [addStopsOf(sorted[1], sorted[0]), addStopsOf(sorted[0], sorted[1])];
        }
        this.form = isEased ? from.value : to.value;
        this.stops = isEased ? stops[0] : stops[1];
        const handle = (ease) => ease && {time: ease.time, value: Array(3 * this.stops.length).fill(0)};
        this.colors = new KeyedValue([from, to].map(({time, cp1, cp2}, i) => {
            const value = stops[i].flatMap((stop) => stop.color.slice(0, 3));
            return {time, value, cp1: handle(cp1), cp2: handle(cp2)};
        }));
    }
}

class KeyedGradient {
    constructor(keys) {
        const read = ({position, color}) => ({position, color: color.match(/\d+/g).map(Number)});
        this.keys = keys.map((key) => ({...key, stops: key.value.stops.map(read)}));
        this.rests = this.keys.map((key) => new GradientWay(key, key));
        this.ways = this.keys.map((key, i) => new GradientWay(this.keys[Math.max(i - 1, 0)], key));
    }

    wayAt(time) {
        const next = findKey(this.keys, time);
        if (next === this.keys.length) return this.rests[next - 1];
        return next === 0 || this.keys[next].time === time ? this.rests[next] : this.ways[next];
    }

    // Fills the current path of the canvas. The gradient's points are relative to the box [left, top, right,
    // bottom].
    fill(context, time, box, fillRule = 'evenodd') {
        const way = this.wayAt(time), {type, from, to, side} = way.form;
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
        context.fillStyle = this.styleAt(context, time, way);
        context.fill(fillRule);
        context.restore();
    }

    styleAt(context, time, {form, stops, colors}) {
        const channels = colors.at(time);
        if (channels === this.shown && channels !== colors.blend) return this.style;
        this.shown = channels;
        this.style =
            form.type === 0 ? context.createLinearGradient(0, 0, 1, 0) : context.createRadialGradient(0, 0, 0, 0, 0, 1);
        stops.forEach(({position, color}, i) => {
            const [red, green, blue] = channels.slice(3 * i, 3 * i + 3), alpha = color[3] / 255;
            this.style.addColorStop(Math.min(Math.max(position, 0), 1), `rgba(${red}, ${green}, ${blue}, ${alpha})`);
        });
        return this.style;
    }
}
