"""A Google Drive of one user. It understands search conditions, gives out lists in pages of 100 and only the fields that
were asked for, and refuses unknown parameters and ids."""
import email, json, re
from urllib.parse import parse_qs, unquote, urlsplit
from service import Handler, check, give_token, serve

FOLDER, SHORTCUT = "application/vnd.google-apps.folder", "application/vnd.google-apps.shortcut"
SCOPES = "https://www.googleapis.com/auth/drive.file"
items, contents, people = {}, {}, {"a+b@example.org": "p1", "c@example.org": "p2"}


def fill(id, data):
    contents[id] = data
    items[id]["fileSize"] = str(len(data))


def add(title, parent="root", data=None, id=None, **more):
    id = id or f"id{len(items)}"
    items[id] = {"id": id, "title": title, "parents": [{"id": parent, "isRoot": parent == "root"}],
                 "mimeType": FOLDER if data is None else "text/plain", "trashed": False,
                 "alternateLink": f"https://drive.example.org/{id}", "properties": [], "permissions": [], **more}
    if data is not None:
        fill(id, data)
    return items[id]


for n in range(250):
    add(f"Папка {n}")
    add(f"{n}.png", "many", b"x" * n)
add("Много", id="many")
add("it's mine", data=b"mine")
add("Лето 1/2", id="slashed")
add("a/b.apj", "slashed", b"slashed")
add("lost", mimeType=SHORTCUT)
add("Ярлык", mimeType=SHORTCUT, shortcutDetails={"targetId": "many", "targetMimeType": FOLDER})
add("Чужой фильм.mp4", "their", b"video", id="theirs", shared=True)


class Condition:
    """"title='a\\\\'b' and trashed=false" """

    def __init__(self, text):
        self.tokens = re.findall(r"'(?:[^'\\]|\\.)*'|!=|[=(){}]|\w+|\S", text)
        self.matches = self.all_of()
        check(not self.tokens, 400, {"error": {"message": f"Invalid query {text}"}})

    def take(self, *allowed):
        check(self.tokens, 400, {"error": {"message": "Invalid query"}})
        token = self.tokens.pop(0)
        check(not allowed or token in allowed, 400, {"error": {"message": f"Invalid query at {token}"}})
        return token

    def text(self):
        token = self.take()
        check(token[0] == "'" and len(token) > 1, 400, {"error": {"message": f"Invalid query at {token}"}})
        return re.sub(r"\\(.)", r"\1", token[1:-1])

    def all_of(self):
        result = self.term()
        while self.tokens and self.tokens[0] in ("and", "or"):
            word, left, right = self.take(), result, self.term()
            result = (lambda i, l=left, r=right: l(i) and r(i)) if word == "and" else (lambda i, l=left, r=right: l(i) or r(i))
        return result

    def term(self):
        if self.tokens and self.tokens[0][0] == "'":
            parent = self.text()
            self.take("in"), self.take("parents")
            return lambda i: i["parents"][0]["id"] == parent
        word = self.take("(", "sharedWithMe", "properties", "mimeType", "title", "trashed")
        if word == "(":
            inside = self.all_of()
            self.take(")")
            return inside
        if word == "sharedWithMe":
            return lambda i: "shared" in i
        if word == "properties":
            self.take("has"), self.take("{")
            wanted = {}
            for name in ("key", "value", "visibility"):
                self.take(name), self.take("=")
                wanted[name] = self.text()
                self.take("and" if name != "visibility" else "}")
            return lambda i: wanted in i["properties"]
        equal = self.take("=", "!=") == "="
        value = self.take("true", "false") == "true" if word == "trashed" else self.text()
        return lambda i: (i[word] == value) == equal


def page(found, query, fields):
    """what was asked for of up to 100 of them"""
    start = int(query.pop("pageToken", "0"))
    wanted = re.fullmatch(r"(nextPageToken,)?items\(([\w,]+)\)", fields)
    check(wanted, 400, {"error": {"message": f"Invalid field selection {fields}"}})
    reply = {"items": [{k: v for k, v in i.items() if k in wanted[2].split(",")} for i in found[start : start + 100]]}
    if wanted[1] and start + 100 < len(found):
        reply["nextPageToken"] = str(start + 100)
    return reply


class Drive(Handler):
    def answer(self, method, path):
        if path == "/o/oauth2/token":
            form = self.form()
            return give_token(form, scope=SCOPES, **({"refresh_token": "good"} if "code" in form else {}))
        check(self.headers["Authorization"] == "Bearer good", 401, {"error": {"message": "Invalid Credentials"}})
        url = urlsplit(path)
        query = {name: values[0] for name, values in parse_qs(url.query, strict_parsing=bool(url.query)).items()}
        check(query.pop("supportsAllDrives", "true") == "true", 400, {})
        parts = [unquote(part) for part in url.path.strip("/").split("/")]
        if parts[0] == "upload":
            return self.upload(method, parts[4:], query)
        check(parts[:2] == ["drive", "v2"], 404, {})
        if parts[2] == "permissionIds":
            return {"id": people[parts[3]]} if parts[3] in people else {}
        reply = self.file(method, items[parts[3]], parts[4:], query) if len(parts) > 3 else self.files(method, query)
        check(not query, 400, {"error": {"message": f"Unknown parameters {query}"}})
        return reply

    def files(self, method, query):
        if method == "GET":
            check(int(query.pop("maxResults", "100")) <= 1000, 400, {})
            matches = Condition(query.pop("q")).matches
            return page([i for i in items.values() if matches(i)], query, query.pop("fields"))
        new = self.json()
        check(method == "POST" and new["parents"][0]["id"] in ("root", *items), 404, {"error": {"message": "File not found"}})
        if new["mimeType"] == SHORTCUT:
            target = items[new["shortcutDetails"]["targetId"]]
            details = {"targetId": target["id"], "targetMimeType": target["mimeType"]}
            return add(new["title"], new["parents"][0]["id"], mimeType=SHORTCUT, shortcutDetails=details)
        return add(new["title"], new["parents"][0]["id"])

    def file(self, method, item, parts, query):
        if parts == ["trash"]:
            check(method == "POST", 405, {})
            item["trashed"] = True
        elif parts == ["copy"]:
            copy = self.json()
            add(copy["title"], copy["parents"][0]["id"], contents[item["id"]])
        elif parts == ["properties"]:
            check(method == "POST", 405, {})
            item["properties"].append(self.json())
        elif parts and parts[0] == "permissions":
            return self.permissions(method, item["permissions"], parts[1:], query)
        elif method == "PUT":
            check(query.pop("removeParents") == item["parents"][0]["id"], 400, {"error": {"message": "Not its parent"}})
            item["parents"] = [{"id": query.pop("addParents"), "isRoot": False}]
        else:
            check(query.pop("alt") == "media", 400, {})
            return contents[item["id"]]
        return {}

    def permissions(self, method, permissions, id, query):
        if method == "GET":
            return {"items": [{"role": "owner", "emailAddress": "me@example.org"}, *permissions]}
        if method == "DELETE":
            found = [p for p in permissions if [p["id"]] == id]
            check(found, 404, {"error": {"message": "Permission not found"}})
            permissions.remove(found[0])
            return b""
        new = self.json()
        check(("emailMessage" in query) == (query.pop("sendNotificationEmail", "") == "true"), 400, {})
        permissions.append({"id": people[new["value"]], "role": new["role"], "emailAddress": new["value"],
                            "message": query.pop("emailMessage", "")})
        return permissions[-1]

    def upload(self, method, id, query):
        check(query == {"uploadType": "multipart"}, 400, {"error": {"message": f"Unknown parameters {query}"}})
        message = email.message_from_bytes(b"Content-Type: " + self.headers["Content-Type"].encode() + b"\r\n\r\n" + self.body())
        about, video = message.get_payload()
        check(about.get_content_type() == "application/json" and not message.defects, 400, {})
        about, data = json.loads(about.get_payload(decode=True)), video.get_payload(decode=True)
        check(about["parents"][0]["id"] in ("root", *items), 404, {"error": {"message": "File not found"}})
        if method == "POST":
            return add(about["title"], about["parents"][0]["id"], data)
        fill(id[0], data)
        return items[id[0]]


serve(Drive)
