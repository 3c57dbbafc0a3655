// The clock, and how the page begins: it calls loadMedia or displayIntro.

const scene = new Composition(project.active());
const screen2d = canvas.getContext('2d');

const player = {
    isPlaying: false,
    startTime: 0,  // on the browser's clock

    // The clock starts with the first frame that is seen. Some browsers ask for frames in background tabs, too.
    start() {
        this.isPlaying = true;
        requestAnimationFrame((now) => {
            if (document.hidden) return this.start();
            this.startTime = now;
            showNextFrame(now);
        });
    },
};

// In a frame of another page, the canvas takes all the room.
if (window !== window.parent) {
    document.body.style.margin = 0;
    document.body.style.fontSize = 0;  // otherwise the line that the canvas stands in is higher
    canvas.style.border = 'none';
}

function drawFrame(time) {
    fitCanvas();
    scene.paintBackground(screen2d);
    scene.paint(screen2d, time, 1);
    for (const media of playedMedia) media.endFrame();
}

function showNextFrame(now) {
    const passed = Math.max(now - player.startTime, 0);
    if (project.loops > 0 && passed >= project.loops * scene.duration) {
        player.isPlaying = false;
        return showLastFrame();
    }
    drawFrame(passed % scene.duration);
    requestAnimationFrame(showNextFrame);
}

// Videos seek to it first, so it is painted again when they are there.
function showLastFrame() {
    const paint = () => drawFrame(scene.duration - 1);
    paint();
    for (const {element} of playedMedia) {
        if (element.seeking) element.addEventListener('seeked', paint, {once: true});
    }
}

const kLongestWait = 5000;  // milliseconds; some browsers load nothing before playback starts
const kFrameWait = 300;     // milliseconds from the loaded video to its first frame

// Ends when the video or sound can be shown and played, or can't be loaded.
function loadElement(element) {
    return new Promise((resolve) => {
        // Some browsers only tell of frames during playback.
        const isVideo = Boolean(element.requestVideoFrameCallback);
        if (isVideo) element.requestVideoFrameCallback(resolve);
        element.addEventListener('canplaythrough', () => setTimeout(resolve, isVideo ? kFrameWait : 0), {once: true});
        element.addEventListener('error', resolve, {once: true, capture: true});  // also that of its source
        setTimeout(resolve, kLongestWait);
        element.preload = 'auto';
        element.load();
    });
}

// Browsers may refuse to make a sound before the user has clicked anywhere. Then the scene plays silently until that
// happens, as nobody may be there to click.
async function loadMedia() {
    await Promise.all([...document.querySelectorAll('audio, video')].map(loadElement));
    player.start();
}

// Shows the first frame with a button, and starts the scene after a click.
function displayIntro() {
    const waiting = new AbortController(), {signal} = waiting;
    paintIntro();
    for (const video of document.querySelectorAll('video')) {
        video.preload = 'auto';
        for (const event of ['loadeddata', 'seeked']) video.addEventListener(event, paintIntro, {signal});
    }
    canvas.style.cursor = 'pointer';
    canvas.addEventListener('click', () => {
        waiting.abort();
        canvas.style.cursor = '';
        loadMedia();
    }, {once: true});
}

function paintIntro() {
    drawFrame(0);
    const radius = canvas.height / 8;
    screen2d.setTransform(radius, 0, 0, radius, canvas.width / 2, canvas.height / 2);
    screen2d.globalAlpha = 1;
    screen2d.fillStyle = 'rgba(0, 0, 0, 0.6)';
    screen2d.beginPath();
    screen2d.arc(0, 0, 1, 0, 2 * Math.PI);
    screen2d.fill();
    screen2d.fillStyle = 'white';
    screen2d.beginPath();
    screen2d.moveTo(-0.3, -0.5);
    screen2d.lineTo(0.6, 0);
    screen2d.lineTo(-0.3, 0.5);
    screen2d.fill();
}
