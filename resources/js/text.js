// Texts. Their sizes are in hundredths of a unit.

const kTextUnit = 0.01;

// For a font size of 1, as in most fonts: the distance from the baseline to the underline, and its thickness.
const kUnderlineTop = 0.03, kUnderlineThickness = 0.08;

const fontSize = (font) => parseFloat(font.match(/[\d.]+(?=px)/)[0]);

// Characters of one font within a line.
class TextRun {
    constructor(context, characters, font, isUnderlined, x) {
        context.font = font;
        const measured = context.measureText(characters);
        this.characters = characters;
        this.font = font;
        this.size = fontSize(font);
        this.x = x;
        this.y = 0;
        this.end = x + measured.width;
        this.ascent = measured.fontBoundingBoxAscent;
        this.isBlank = characters.trim() === '';
        this.isUnderlined = isUnderlined && !this.isBlank;
        // Where the letters or the underline begin and end, relative to x.
        this.inkLeft = this.isUnderlined ? 0 : -measured.actualBoundingBoxLeft;
        this.inkRight = this.isUnderlined ? measured.width : measured.actualBoundingBoxRight;
    }
}

class Text extends SceneObject {
    constructor(data, composition) {
        super(data, composition);
        this.data = data.text;
        this.color = new KeyedColor(data.text.color);
        this.strokeColor = new KeyedColor(data.text.strokeColor);
        this.strokeWidth = new KeyedValue(data.text.strokeWidth);
        this.strings = data.text.strings.map(({time, text}) => ({time, runs: this.layOut(text)}));
    }

    // The first baseline begins at (0, 0).
    layOut(text) {
        const context = layers.take();
        context.textRendering = 'geometricPrecision';
        let font = this.data.font, isUnderlined = false;
        const lines = [[]];
        for (const run of text) {
            font = run.font || font;
            isUnderlined = (run.underline ?? isUnderlined) > 0;
            decodeURIComponent(run.subtext).split('\n').forEach((characters, i, parts) => {
                if (i > 0) lines.push([]);
                // Behind the last line break, the next run alone decides how high the line is.
                if (i > 0 && i === parts.length - 1 && !characters) return;
                const line = lines.at(-1);
                line.push(new TextRun(context, characters, font, isUnderlined, line.at(-1)?.end || 0));
            });
        }
        layers.giveBack(context);

        const widths = lines.map((line) => {
            const written = line.filter((run) => !run.isBlank);
            return written.length && written.at(-1).x + written.at(-1).inkRight - written[0].x - written[0].inkLeft;
        });
        const widest = Math.max(...widths), firstAscent = Math.max(...lines[0].map((run) => run.ascent));
        const spaceBefore = {center: 0.5, right: 1}[this.data.alignment] || 0;
        const lineHeight = this.data.lineHeight / fontSize(this.data.font);  // for a font size of 1
        let top = -firstAscent;
        lines.forEach((line, i) => {
            const baseline = top + Math.max(...line.map((run) => run.ascent));
            for (const run of line) {
                run.x += (widest - widths[i]) * spaceBefore;
                run.y = baseline;
            }
            top += Math.round(Math.max(...line.map((run) => run.size)) * lineHeight);
        });
        return lines.flat();
    }

    runsAt(time) {
        let i = 0;
        while (i + 1 < this.strings.length && this.strings[i + 1].time <= time) ++i;
        return this.strings[i].runs;
    }

    overlapsItself(time) { return this.strokeWidth.numberAt(time) > 0; }

    paint(context, time, opacity) {
        const lineWidth = this.strokeWidth.numberAt(time), runs = this.runsAt(time);
        context.scale(kTextUnit, kTextUnit);
        context.globalAlpha = opacity;
        context.textRendering = 'geometricPrecision';
        context.fillStyle = this.color.styleAt(time);
        for (const run of runs) {
            context.font = run.font;
            context.fillText(run.characters, run.x, run.y);
            if (run.isUnderlined) {
                context.fillRect(
                    run.x + run.inkLeft, run.y + kUnderlineTop * run.size, run.inkRight - run.inkLeft,
                    kUnderlineThickness * run.size);
            }
        }
        if (!(lineWidth > 0)) return;
        context.strokeStyle = this.strokeColor.styleAt(time);
        context.lineWidth = lineWidth;
        context.lineCap = 'butt';
        context.lineJoin = 'miter';
        for (const run of runs) {
            context.font = run.font;
            context.strokeText(run.characters, run.x, run.y);
        }
    }
}

objectClasses[1004] = Text;
