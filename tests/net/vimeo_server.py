"""A Vimeo of one user, which takes films by the protocol "tus". A film called "lost" breaks the connection half-way, and
forgets the reply to its last part."""
import base64, json, re
from service import Handler, HangUp, check, give_token, serve

films = []


class Vimeo(Handler):
    def answer(self, method, path):
        if path == "/oauth/access_token":
            id, _, secret = base64.b64decode(self.headers["Authorization"].removeprefix("basic ")).decode().partition(":")
            check(len(id) == 40 and len(secret) == 128, 401, {"error": "invalid_client"})
            form = self.json()
            check(form.pop("redirect_uri") == "tessaly.morvane://vimeoauth", 400, {})
            return {**give_token(form), "expires_in": None}
        if path == "/films":
            return films
        if path.startswith("/files/"):
            return self.film(method, films[int(path.removeprefix("/files/"))])
        check(self.headers["Authorization"] == "Bearer good", 401, {"error": "You must provide a valid token."})
        if path == "/oauth/verify":
            return {"user": {}}
        check(path == "/me/videos" and self.headers["Accept"] == "application/vnd.vimeo.*+json;version=3.4", 404, {})
        film = self.json()
        check(film["upload"]["approach"] == "tus", 400, {})
        check(film.get("name") != "too large", 403, {"error": "Your quota is full."})
        films.append({**film, "data": "", "accidents": ["half", "reply"] if film.get("name") == "lost" else []})
        uri = {} if film.get("name") == "nameless" else {"uri": f"/videos/{len(films)}"}
        return {**uri, "upload": {"upload_link": f"https://{self.headers['Host']}/files/{len(films) - 1}"}}

    def film(self, method, film):
        check(self.headers["Tus-Resumable"] == "1.0.0", 412, b"")
        if method == "PATCH":
            check(self.headers["Content-Type"] == "application/offset+octet-stream", 415, b"")
            check(int(self.headers["Upload-Offset"]) == len(film["data"]), 409, b"")
            accident = film["accidents"].pop(0) if film["accidents"] else ""
            if accident == "half":
                film["data"] += self.rfile.read(int(self.headers["Content-Length"]) // 2).decode()
                raise HangUp
            film["data"] += self.body().decode()
            if accident:
                raise HangUp
        self.reply_headers["upload-offset"] = str(len(film["data"]))
        self.reply_headers["upload-length"] = str(film["upload"]["size"])
        return b""


serve(Vimeo)
