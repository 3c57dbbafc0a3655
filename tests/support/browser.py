#!/usr/bin/env python3
"""Shows an exported page in a browser without a window: browser.py ADDRESS FOLDER STEP...

A step that is a number is a time in milliseconds: its picture goes to FOLDER/TIME.png. Any other step is a script; it
prints its result as JSON, and waits for it when that is a promise. "click" clicks into the middle of the canvas: pages
with sound wait for it, unless all steps are times. The exit code is 1 when the page has reported errors; they are listed."""
import base64
import json
import os
import signal
import subprocess
import sys
import tempfile

BROWSER = ["chromium", "--headless=new", "--no-sandbox", "--disable-gpu", "--hide-scrollbars", "--window-size=1400,900"]
MOST_SECONDS = 100

# Pages start after some seconds even if their videos haven't loaded. On a busy machine that may be too early.
BE_PATIENT = """(() => {
    const wait = setTimeout;
    setTimeout = (run, time) => wait(run, time < 1000 ? time : 20 * time);
})()"""
# Waits until the composition has begun.
STOP_CLOCK = """(async () => {
    while (!player.isPlaying) await new Promise((done) => setTimeout(done, 10));
    const nextFrame = requestAnimationFrame;
    requestAnimationFrame = () => 0;
    passFrames = async (count) => {
        while (count-- > 0) await new Promise((done) => nextFrame(done));
    };
    await passFrames(1);
    player.isPlaying = false;
})()"""
# Videos have to seek first, and what is drawn appears some frames later.
SHOW_TIME = """(async (time) => {
    drawFrame(time);
    for (const video of document.querySelectorAll("video")) {
        while (video.seeking || video.readyState < 2) await passFrames(1);
    }
    await passFrames(2);
    drawFrame(time);
    await passFrames(5);
})"""
FIND_CANVAS = """(() => {
    const {x, y} = canvas.getBoundingClientRect();
    return {x: x + canvas.clientLeft, y: y + canvas.clientTop, width: canvas.width, height: canvas.height, scale: 1};
})()"""


class Page:
    """speaks the browser's debugging protocol: JSON over two pipes, each message ended by a zero"""

    def __init__(self, profile, may_start_sound):
        read_commands, commands = os.pipe()
        replies, write_replies = os.pipe()
        start = f'exec "$@" 3<&{read_commands} 4>&{write_replies}'
        policy = "no-user-gesture-required" if may_start_sound else "document-user-activation-required"
        options = ["--remote-debugging-pipe", f"--user-data-dir={profile}", f"--autoplay-policy={policy}"]
        self.browser = subprocess.Popen(["sh", "-c", start, "sh", *BROWSER, *options], stderr=subprocess.DEVNULL,
                                        pass_fds=(read_commands, write_replies), start_new_session=True,
                                        env={**os.environ, "TMPDIR": profile})
        os.close(read_commands)
        os.close(write_replies)
        self.commands, self.replies = os.fdopen(commands, "wb"), os.fdopen(replies, "rb")
        self.session, self.sent, self.events, self.rest, self.is_stopped = None, 0, [], b"", False
        target = self.call("Target.createTarget", url="about:blank")["targetId"]
        self.session = self.call("Target.attachToTarget", targetId=target, flatten=True)["sessionId"]
        for domain in ("Page", "Runtime", "Log"):
            self.call(f"{domain}.enable")
        self.call("Page.addScriptToEvaluateOnNewDocument", source=BE_PATIENT)

    def read(self):
        while b"\0" not in self.rest:
            more = self.replies.read1(1 << 20)
            if not more:
                sys.exit("the browser has ended")
            self.rest += more
        message, self.rest = self.rest.split(b"\0", 1)
        return json.loads(message)

    def call(self, method, **params):
        self.sent += 1
        message = {"id": self.sent, "method": method, "params": params}
        if self.session:
            message["sessionId"] = self.session
        self.commands.write(json.dumps(message).encode() + b"\0")
        self.commands.flush()
        while (reply := self.read()).get("id") != self.sent:
            self.events.append(reply)
        if "error" in reply:
            sys.exit(f"{method}: {reply['error']['message']}")
        return reply["result"]

    def open(self, address):
        self.call("Page.navigate", url=address)
        while not self.is_loaded():
            self.events.append(self.read())

    def is_loaded(self):
        """the empty page that was there before may report its end late"""
        shows_page = False
        for event in self.events:
            if event["method"] == "Page.frameNavigated":
                shows_page = event["params"]["frame"]["url"] != "about:blank"
            elif event["method"] == "Page.loadEventFired" and shows_page:
                return True
        return False

    def run(self, script):
        reply = self.call("Runtime.evaluate", expression=script, awaitPromise=True, returnByValue=True)
        if "exceptionDetails" in reply:
            sys.exit(f"{script}: {describe(reply['exceptionDetails'])}")
        return reply["result"].get("value")

    def take_picture(self, time, path):
        if not self.is_stopped:
            self.run(STOP_CLOCK)
            self.is_stopped = True
        before, picture = None, ""
        while picture != before:  # a busy browser leaves out objects at first
            self.run(f"{SHOW_TIME}({time})")
            before, picture = picture, self.call("Page.captureScreenshot", clip=self.run(FIND_CANVAS))["data"]
        with open(path, "wb") as file:
            file.write(base64.b64decode(picture))

    def click(self):
        canvas = self.run(FIND_CANVAS)
        place = {"x": canvas["x"] + canvas["width"] / 2, "y": canvas["y"] + canvas["height"] / 2}
        for event in ("mousePressed", "mouseReleased"):
            self.call("Input.dispatchMouseEvent", type=event, button="left", clickCount=1, **place)

    def errors(self):
        for event in self.events:
            params = event["params"]
            if event["method"] == "Runtime.exceptionThrown":
                yield describe(params["exceptionDetails"])
            elif event["method"] == "Runtime.consoleAPICalled" and params["type"] in ("error", "warning"):
                yield " ".join(str(part.get("value", part.get("description"))) for part in params["args"])
            elif event["method"] == "Log.entryAdded" and params["entry"]["level"] == "error":
                yield f"{params['entry']['text']} {params['entry'].get('url', '')}"


def describe(exception):
    return exception.get("exception", {}).get("description", exception["text"])


def main(address, folder, *steps):
    signal.signal(signal.SIGALRM, lambda *_: sys.exit(f"the page didn't answer for {MOST_SECONDS} seconds"))
    signal.alarm(MOST_SECONDS)
    with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as profile:
        page = Page(profile, may_start_sound=all(step.isdigit() for step in steps))
        try:
            page.open(address)
            for step in steps:
                if step == "click":
                    page.click()
                elif step.isdigit():
                    page.take_picture(step, f"{folder}/{step}.png")
                else:
                    print(json.dumps(page.run(step)))
            errors = list(page.errors())
        finally:
            os.killpg(page.browser.pid, signal.SIGKILL)  # helpers, too: they would go on writing into the profile
            page.browser.wait()
    print(*errors, sep="\n", end="\n" if errors else "")
    return bool(errors)


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
