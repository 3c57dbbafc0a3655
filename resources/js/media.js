// Pictures, videos and sounds. The page holds an element for each of them, named by the object's id.

// Keeps a video or sound in time with the scene.
class Playback {
    constructor(element, firstTime) {
        this.element = element;
        this.firstSecond = firstTime / 1000;
        this.isWanted = false;
        this.beforeSeek = () => {};
        this.seekStart = this.seekLength = 0;  // milliseconds
        element.addEventListener('seeked', () => this.seekLength = performance.now() - this.seekStart);
        playedMedia.push(this);
    }

    seek(seconds) {
        this.beforeSeek();
        this.seekStart = performance.now();
        this.element.currentTime = seconds;
    }

    // Called in each frame that shows or plays it.
    follow(time) {
        this.isWanted = true;
        const element = this.element, seconds = time / 1000, late = seconds - element.currentTime;
        const isPlaying = player.isPlaying && time !== this.lastTime;  // or else its composition is paused
        this.lastTime = time;
        if (!isPlaying) element.pause();
        // Seeking can be seen and heard, so small differences are made up by playing a little faster or slower.
        const tolerance = isPlaying ? 0.2 : 0.001;
        if (seconds < element.duration && Math.abs(late) > tolerance) {
            // A slow browser would be late again after each seek, and never show anything.
            if (!isPlaying) {
                this.seek(seconds);
            } else if (!element.seeking) {
                this.seek(seconds + this.seekLength / 1000);
            }
        } else if (element.seeking) {
            // Some browsers hang if the speed changes now.
        } else if (Math.abs(late) < 0.01) {
            element.playbackRate = 1;
        } else if (Math.abs(late) > 0.05) {
            element.playbackRate = late > 0 ? 1.1 : 0.9;
        }
        if (isPlaying && element.paused && !element.ended) element.play().catch(() => {});
    }

    endFrame() {
        if (!this.isWanted || !player.isPlaying) this.element.pause();
        // Seeks to the start in time, so that the first frame is ready when the scene repeats.
        if (!this.isWanted && Math.abs(this.element.currentTime - this.firstSecond) > 0.001) {
            this.seek(this.firstSecond);
        }
        this.isWanted = false;
    }
}

class Sound extends SceneObject {
    constructor(data, composition) {
        super(data, composition);
        this.playback = new Playback(document.getElementById(data.id), this.firstTime - this.start);
    }

    show(context, time) { this.playback.follow(time - this.start); }
}

class Picture extends SceneObject {
    constructor(data, composition) {
        super(data, composition);
        this.element = document.getElementById(data.id);
        this.toUnits = data.sourceMatrix;
    }

    paint(context, time, opacity) {
        const element = this.element, m = this.toUnits;
        if (!element.naturalWidth) return;  // the image couldn't be loaded
        context.transform(m[0], m[1], m[2], m[3], m[4], m[5]);
        context.globalAlpha = opacity;
        context.drawImage(element, 0, 0, element.naturalWidth, element.naturalHeight);
    }
}

const kAlphaFromRed = [[0, 0, 0, 0, 0], [0, 0, 0, 0, 0], [0, 0, 0, 0, 0], [1, 0, 0, 0, 0]];

// The lower half of the video holds the alpha of the upper one.
class StackedVideo {
    constructor(element) {
        this.element = element;
        this.filter = new ColorFilter(kAlphaFromRed);
        this.frame = document.createElement('canvas').getContext('2d');
        this.context = document.createElement('canvas').getContext('2d');
    }

    // A canvas with the picture that the video shows now.
    takePicture() {
        const {element, context} = this, {canvas} = context, frame = this.frame.canvas;
        const width = element.videoWidth, height = element.videoHeight / 2;
        if (canvas.width !== width || canvas.height !== height) {
            canvas.width = frame.width = width;
            canvas.height = height;
            frame.height = 2 * height;
        }
        // Some browsers take long to draw a video, and can only draw it over what is there.
        this.frame.drawImage(element, 0, 0);
        context.globalCompositeOperation = 'copy';
        this.filter.draw(context, frame, height);
        context.globalCompositeOperation = 'source-in';
        context.drawImage(frame, 0, 0);
        return canvas;
    }
}

class Video extends SceneObject {
    constructor(data, composition) {
        super(data, composition);
        this.element = document.getElementById(data.id);
        this.element.muted = true;  // its sound is an object of its own
        this.playback = new Playback(this.element, this.firstTime - this.start);
        this.playback.beforeSeek = () => this.keepPicture();
        this.toUnits = data.sourceMatrix;
        this.isFullscreen = data.isFullscreen;
        if (data.isAlphaStacked) this.stacked = new StackedVideo(this.element);
    }

    // What can be drawn now; nothing while the video loads or seeks.
    takePicture() {
        if (this.element.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return null;
        return this.stacked ? this.stacked.takePicture() : this.element;
    }

    // The last picture is shown until the video has found the next one.
    keepPicture() {
        const picture = this.takePicture();
        if (!picture) return;
        this.kept = this.kept || document.createElement('canvas');
        this.kept.width = picture.videoWidth || picture.width;
        this.kept.height = picture.videoHeight || picture.height;
        this.kept.getContext('2d').drawImage(picture, 0, 0);
    }

    paint(context, time, opacity) {
        this.playback.follow(time - this.start);
        const picture = this.takePicture() || this.kept;
        if (!picture) return;
        context.globalAlpha = opacity;
        if (this.isFullscreen) {
            context.resetTransform();
            context.clearRect(0, 0, canvas.width, canvas.height);
            context.drawImage(picture, 0, 0, canvas.width, canvas.height);
        } else {
            const m = this.toUnits;
            context.transform(m[0], m[1], m[2], m[3], m[4], m[5]);
            context.drawImage(picture, 0, 0);
        }
    }
}

objectClasses[1001] = Picture;
objectClasses[1002] = Video;
objectClasses[1005] = Sound;
