// Texts. Their sizes are in hundredths of a unit.

const kTextUnit = 0.01;

// True if the first letter is of a language that is written from right to left.
const isRightToLeft = (text) =>
    /^\P{L}*(?=[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}])\p{L}/u.test(text);

// Emoji, as a group: splitting a text keeps them. Browsers slant them in italic texts.
const kEmoji =
    /((?:(?:\p{Emoji_Presentation}|\p{Extended_Pictographic}\ufe0f|.\ufe0f\u20e3)[\p{Emoji_Modifier}\u200d\ufe0f]*)+)/u;

const fontSize = (font) => parseFloat(font.match(/[\d.]+(?=px)/)[0]);

// All fonts have this size, and are scaled to their own one: browsers round the letters of small fonts to whole pixels.
// Some measure larger fonts less exactly.
const kFontPixels = 256;

// Fonts with letters that others lack, such as the sign for roubles, and with bold ones, too. Browsers only thicken
// those of further fonts, and then cover them with the outline. But the emoji of these fonts have no colours.
const kSpareFonts = [
    [/courier/i, '"DejaVu Sans Mono"'],
    [/times|georgia|palatino/i, '"DejaVu Serif"'],
    [/./, '"DejaVu Sans"'],
];

function addSpareFonts(font) {
    return [font, ...kSpareFonts.filter(([name]) => name.test(font)).map(([, spare]) => spare)].join(', ');
}

// Characters of one font within a line. `underline`: its distance from the baseline, and its thickness; or null.
class TextRun {
    constructor(characters, font, underline) {
        this.characters = characters;
        this.font = (kEmoji.test(characters) ? font : addSpareFonts(font)).replace(/[\d.]+px/, `${kFontPixels}px`);
        this.size = fontSize(font);
        this.scale = this.size / kFontPixels;
        this.x = this.y = 0;
        this.isBlank = characters.trim() === '';
        this.underline = this.isBlank ? null : underline;
    }

    use(context) {
        context.font = this.font;
        context.direction = this.direction;  // that of the line
        context.textAlign = 'left';
    }

    measure(context, direction) {
        this.direction = direction;
        this.use(context);
        const measured = context.measureText(this.characters);
        const widthOf = (characters) => context.measureText(characters).width * this.scale;
        this.width = measured.width * this.scale;
        this.ascent = measured.fontBoundingBoxAscent * this.scale;
        // Where the letters begin and end, relative to x.
        this.inkLeft = -measured.actualBoundingBoxLeft * this.scale;
        this.inkRight = measured.actualBoundingBoxRight * this.scale;
        if (!this.underline) return;
        // The underline leaves out blanks at the ends. Slanted letters may reach beyond it.
        const blanksBefore = widthOf(this.characters.match(/^\s*/)[0]);
        const blanksAfter = this.width - widthOf(this.characters.trimEnd());
        this.underlineLeft = direction === 'rtl' ? blanksAfter : blanksBefore;
        this.underlineRight = this.width - (direction === 'rtl' ? blanksBefore : blanksAfter);
        this.inkLeft = Math.min(this.inkLeft, this.underlineLeft);
        this.inkRight = Math.max(this.inkRight, this.underlineRight);
    }

    // Draws the letters, or only their outlines if these have a width.
    draw(context, lineWidth = 0) {
        context.save();
        this.use(context);
        context.translate(this.x, this.y);
        context.scale(this.scale, this.scale);
        context.lineWidth = lineWidth / this.scale;
        if (lineWidth > 0) {
            context.strokeText(this.characters, 0, 0);
        } else {
            context.fillText(this.characters, 0, 0);
        }
        context.restore();
    }

    get underlineBox() {
        const [top, thickness] = this.underline;
        return [this.x + this.underlineLeft, this.y + top, this.underlineRight - this.underlineLeft, thickness];
    }
}

class Text extends SceneObject {
    constructor(data, composition) {
        super(data, composition);
        this.data = data.text;
        this.color = new KeyedColor(data.text.color);
        this.strokeColor = new KeyedColor(data.text.strokeColor);
        this.strokeWidth = new KeyedValue(data.text.strokeWidth);
        this.strings = data.text.strings.map(({time, ...string}) => ({time, runs: this.layOut(string)}));
    }

    // `inks`: where the letters of some lines begin and end, by the number of the line.
    layOut({text, baseline: firstBaseline, x: left = 0, inks: knownInks = {}}) {
        const context = layers.take();
        context.textRendering = 'geometricPrecision';
        let font = this.data.font;
        const lines = [[]];
        for (const run of text) {
            font = run.font || font;
            decodeURIComponent(run.subtext).split('\n').forEach((characters, i, parts) => {
                if (i > 0) lines.push([]);
                // Behind the last line break, the next run alone decides how high the line is.
                if (i > 0 && i === parts.length - 1 && !characters) return;
                const pieces = run.line ? [characters] : characters.split(kEmoji);
                pieces.forEach((piece, j) => {
                    if (!piece && pieces.length > 1) return;
                    const ownFont = j % 2 === 1 ? font.replace('italic ', '') : font;
                    lines.at(-1).push(new TextRun(piece, ownFont, run.line));
                });
            });
        }
        const inks = lines.map((line, i) => {
            const ink = this.placeRuns(context, line);
            return knownInks[i] || ink;
        });
        layers.giveBack(context);

        const widthOf = ({left, right}) => right - left;
        const widest = inks.reduce((a, b) => (widthOf(b) > widthOf(a) ? b : a));
        const firstAscent = Math.max(...lines[0].map((run) => run.ascent));
        const spaceBefore = {center: 0.5, right: 1}[this.data.alignment];
        const lineHeight = this.data.lineHeight / fontSize(this.data.font);  // for a font size of 1
        let top = firstBaseline - firstAscent;
        lines.forEach((line, i) => {
            const baseline = top + Math.max(...line.map((run) => run.ascent));
            for (const run of line) {
                run.x += left;
                if (spaceBefore)
                    run.x += widest.left - inks[i].left + (widthOf(widest) - widthOf(inks[i])) * spaceBefore;
                run.y = baseline;
            }
            top += Math.round(Math.max(...line.map((run) => run.size)) * lineHeight);
        });
        return lines.flat();
    }

    // Places the runs of a line one behind the other. Returns where its letters begin and end.
    placeRuns(context, line) {
        const direction = isRightToLeft(line.map((run) => run.characters).join('')) ? 'rtl' : 'ltr';
        let x = 0;
        for (const run of direction === 'rtl' ? [...line].reverse() : line) {
            run.measure(context, direction);
            run.x = x;
            x += run.width;
        }
        const written = line.filter((run) => !run.isBlank);
        if (!written.length) return {left: 0, right: 0};
        return {
            left: Math.min(...written.map((run) => run.x + run.inkLeft)),
            right: Math.max(...written.map((run) => run.x + run.inkRight)),
        };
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
            run.draw(context);
            if (run.underline) context.fillRect(...run.underlineBox);
        }
        if (!(lineWidth > 0)) return;
        context.strokeStyle = this.strokeColor.styleAt(time);
        context.lineWidth = lineWidth;
        context.lineCap = 'butt';
        context.lineJoin = 'round';
        for (const run of runs) {
            run.draw(context, lineWidth);
            if (run.underline) context.strokeRect(...run.underlineBox);
        }
    }
}

objectClasses[1004] = Text;
