"""A YouTube with one channel, or none when its argument says so. A video's description is a JSON list: what the service
says about the video, one state after the other. A video called "lost" breaks the connection half-way."""
import html, json, re, sys
from urllib.parse import parse_qs, urlsplit
from service import Handler, HangUp, Refusal, check, give_token, serve

SCOPES = "https://www.googleapis.com/auth/youtube.readonly https://www.googleapis.com/auth/youtube.upload"
videos, files = {}, {}


def error(reason):
    return {"error": {"errors": [{"reason": reason}], "message": f"{reason}!"}}


class YouTube(Handler):
    def answer(self, method, path):
        if path == "/o/oauth2/token":
            return give_token(self.form(), scope=SCOPES, refresh_token="good")
        url = urlsplit(path)
        query = {name: values[0] for name, values in parse_qs(url.query).items()}
        if url.path == "/videos":
            return videos
        if url.path.startswith("/files/"):
            return files[url.path.removeprefix("/files/")]
        is_upload = url.path.startswith("/upload/")
        check(is_upload or query.pop("key").startswith("AIza"), 400, error("keyInvalid"))
        if url.path == "/youtube/v3/videoCategories":
            check(query == {"part": "snippet", "regionCode": "RU", "hl": "ru"}, 400, error("badRequest"))
            category = lambda id, title, assignable: {"id": id, "snippet": {"title": title, "assignable": assignable}}
            return {"items": [category("1", "Фильмы", True), category("18", "Короткие", False), {"id": "x"}]}
        check(self.headers["Authorization"] == "Bearer good", 401, error("authError"))
        if url.path == "/youtube/v3/channels":
            check(query == {"part": "status", "mine": "true"}, 400, error("badRequest"))
            return {"items": [] if "nochannel" in sys.argv else [{"status": {"isLinked": True}}]}
        if url.path == "/youtube/v3/videos":
            check(query.pop("part") == "status,processingDetails", 400, error("badRequest"))
            states = videos[query.pop("id")]["states"]
            state = states.pop(0) if len(states) > 1 else states[0]
            check(state != 503, 503, {})
            return {"items": [state] if state else []}
        check(method == "POST" and url.path == "/upload/youtube/v3/videos", 404, error("notFound"))
        return self.take(videos[query["upload_id"]]) if "upload_id" in query else self.begin(query)

    def begin(self, query):
        check(query == {"uploadType": "resumable", "part": "snippet,status"}, 400, error("badRequest"))
        check(self.headers["Content-Type"] == "application/json; charset=UTF-8", 400, error("parseError"))
        video = json.loads(self.body())
        snippet = video["snippet"]
        check(snippet["title"] != "too many", 403, error("quotaExceeded"))
        check(snippet.get("categoryId", "1") == "1", 400, error("invalidCategoryId"))
        id = f"video{len(videos)}"
        videos[id] = {"id": id, **video, "size": int(self.headers["X-Upload-Content-Length"]),
                     "states": json.loads(html.unescape(snippet["description"]))}
        files[id] = bytearray()
        self.reply_headers["location"] = f"https://{self.headers['Host']}/upload/youtube/v3/videos?upload_id={id}"
        return b""

    def take(self, video):
        length, size, data = int(self.headers["Content-Length"]), video["size"], files[video["id"]]
        first, total = re.fullmatch(r"bytes (\d+|\*)(?:-\d+)?/(\d+)", self.headers["Content-Range"] or f"bytes 0-1/{size}").groups()
        check(int(total) == size, 400, error("badRequest"))
        if first != "*":
            check(self.headers["Content-Type"] == "video/*" and int(first) == len(data), 400, error("badRequest"))
            if video["snippet"]["title"] == "lost" and first == "0":
                data += self.rfile.read(length // 2)
                raise HangUp
            data += self.body()
        if len(data) == size:
            return {"id": video["id"]} if video["snippet"]["title"] != "nameless" else {}
        if data:
            self.reply_headers["range"] = f"bytes=0-{len(data) - 1}"
        raise Refusal(308, b"")


serve(YouTube)
