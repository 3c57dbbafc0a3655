"""A OneDrive of one user, over Microsoft Graph. Its upload sessions take parts of the right sizes in the right order,
refuse a token there, and have the accidents that a file's name asks for."""
import json, re
from urllib.parse import parse_qsl, quote, unquote, urlsplit
from service import Handler, HangUp, Refusal, check, give_token, serve

UNIT = 327_680
SCOPES = "https://graph.microsoft.com/user.read https://graph.microsoft.com/files.readwrite"
files = {f"/Много/{n}.png": b"x" * n for n in range(250)} | {"/don't touch": b"mine"}
folders, sessions, invited = {"/", "/Много", "/Morvane"}, {}, []


def error(code):
    return {"error": {"code": code, "message": f"{code}!"}}


def item(path):
    check(path in files or path in folders, 404, error("itemNotFound"))
    kind = {"folder": {"childCount": 1}} if path in folders else {}
    return {"name": path.rsplit("/")[-1], "size": len(files.get(path, b"")), "webUrl": "https://one.example.org" + quote(path), **kind}


class OneDrive(Handler):
    def answer(self, method, path):
        if path == "/consumers/oauth2/v2.0/token":
            form = self.form()
            check(form["scope"] == SCOPES and form["redirect_uri"] == "tessaly.morvane://msauth", 400, {"error": "invalid_request"})
            special = {"short": {"access_token": "good", "expires_in": 3600}, "empty": {}}
            code = form.get("code")
            return special[code] if code in special else give_token(form, refresh_token="good")
        if path.startswith("/sessions/"):
            check("Authorization" not in self.headers, 401, error("unauthenticated"))
            return self.part(method, int(path.removeprefix("/sessions/")))
        if path.startswith("/signed/"):
            return files[unquote(path.removeprefix("/signed"))]
        check(self.headers["Authorization"] == "Bearer good", 401, error("InvalidAuthenticationToken"))
        if path == "/v1.0/me":
            return {"id": "1"}
        url = urlsplit(path)
        found = re.fullmatch(r"/v1\.0/me/drive/root(?::([^:]*)(?::|$))?(?:/(\w+))?", url.path)
        check(found, 400, error("invalidRequest"))
        path = unquote(found[1] or "/")
        check(path.startswith("/"), 400, error("invalidRequest"))
        if found[2] is None:
            if method == "DELETE":
                item(path), files.pop(path)
                return b""
            return item(path)
        return getattr(self, found[2])(path, dict(parse_qsl(url.query)))

    def children(self, path, query):
        item(path)
        inside = sorted(p for p in [*folders - {"/"}, *files] if p.rpartition("/")[0] == path.rstrip("/"))
        start = int(query.get("$skipToken", "at 0").split()[1])
        host = self.headers["Host"]
        more = {"@odata.nextLink": f"https://{host}/?a=b&$skiptoken=at%20{start + 100}"} if start + 100 < len(inside) else {}
        return {"value": [item(p) for p in inside[start : start + 100]] + [{"name": "a notebook"}], **more}

    def content(self, path, query):
        item(path)
        self.reply_headers["Location"] = "/signed" + quote(path)
        raise Refusal(302, b"")

    def createUploadSession(self, path, query):
        body = self.body()
        replaces = not body or json.loads(body)["item"]["@microsoft.graph.conflictBehavior"] != "fail"
        check(replaces or path not in files, 409, error("nameAlreadyExists"))
        check(path not in folders, 409, error("nameAlreadyExists"))
        accidents = re.findall(r"503|lost", path)
        sessions[len(sessions)] = {"path": path, "data": b"", "accidents": accidents}
        return {"uploadUrl": f"https://{self.headers['Host']}/sessions/{len(sessions) - 1}"}

    def part(self, method, number):
        check(number in sessions, 404, error("itemNotFound"))
        session = sessions[number]
        if method == "PUT":
            data = self.body()
            first, last, size = map(int, re.fullmatch(r"bytes (\d+)-(\d+)/(\d+)", self.headers["Content-Range"]).groups())
            check(last - first + 1 == len(data) <= 60 << 20, 400, error("invalidRange"))
            check(last + 1 == size or len(data) % UNIT == 0, 400, error("invalidRange"))
            accident = session["accidents"].pop() if session["accidents"] else ""
            check(accident != "503", 503, error("serviceNotAvailable"))
            check(first == len(session["data"]), 416, error("invalidRange"))
            session["data"] += data
            if last + 1 == size:
                files[session["path"]] = sessions.pop(number)["data"]
                return item(session["path"])
            if accident:
                raise HangUp
        return {"expirationDateTime": "2030-01-01T00:00:00Z", "nextExpectedRanges": [f"{len(session['data'])}-"]}

    def invite(self, path, query):
        item(path)
        invitation = self.json()
        check(set(invitation) == {"recipients", "message", "requireSignIn", "sendInvitation", "roles"}, 400, error("invalidRequest"))
        check(invitation["recipients"][0]["email"] != "stranger@example.org", 403, error("accessDenied"))
        return {"value": [{"roles": invitation["roles"]}]}


serve(OneDrive)
