"""A Vimeo of one user, which takes videos by the protocol "tus". A video called "lost" breaks the connection half-way, and
forgets the reply to its last part."""
import base64, json, re
from service import Handler, HangUp, check, give_token, serve

videos, files = [], []


class Vimeo(Handler):
    def answer(self, method, path):
        if path == "/oauth/access_token":
            id, _, secret = base64.b64decode(self.headers["Authorization"].removeprefix("basic ")).decode().partition(":")
            check(len(id) == 40 and len(secret) == 128, 401, {"error": "invalid_client"})
            form = self.json()
            check(form.pop("redirect_uri") == "tessaly.morvane://vimeoauth", 400, {})
            return {**give_token(form), "expires_in": None}
        if path == "/videos":
            return videos
        if path.startswith("/files/"):
            return self.file(method, int(path.removeprefix("/files/")))
        check(self.headers["Authorization"] == "Bearer good", 401, {"error": "You must provide a valid token."})
        if path == "/oauth/verify":
            return {"user": {}}
        check(path == "/me/videos" and self.headers["Accept"] == "application/vnd.vimeo.*+json;version=3.4", 404, {})
        video = self.json()
        check(video["upload"]["approach"] == "tus", 400, {})
        check(video.get("name") != "too large", 403, {"error": "Your quota is full."})
        files.append(bytearray())
        videos.append({**video, "accidents": ["half", "reply"] if video.get("name") == "lost" else []})
        uri = {} if video.get("name") == "nameless" else {"uri": f"/videos/{len(videos)}"}
        return {**uri, "upload": {"upload_link": f"https://{self.headers['Host']}/files/{len(videos) - 1}"}}

    def file(self, method, number):
        video, data = videos[number], files[number]
        if method == "GET":
            return data
        check(self.headers["Tus-Resumable"] == "1.0.0", 412, b"")
        if method == "PATCH":
            check(self.headers["Content-Type"] == "application/offset+octet-stream", 415, b"")
            check(int(self.headers["Upload-Offset"]) == len(data), 409, b"")
            accident = video["accidents"].pop(0) if video["accidents"] else ""
            if accident == "half":
                data += self.rfile.read(int(self.headers["Content-Length"]) // 2)
                raise HangUp
            data += self.body()
            if accident:
                raise HangUp
        self.reply_headers["upload-offset"] = str(len(data))
        self.reply_headers["upload-length"] = str(video["upload"]["size"])
        return b""


serve(Vimeo)
