"""A Dropbox of one user, for whom the token is "good". It holds a file and 250 others, and knows what the real one
refuses: unknown arguments, headers that aren't ASCII, wrong offsets, paths without their slash."""
import json
from service import Handler, check, serve

PART = 157_286_400
files = {f"/Много/{n}.png": b"x" * n for n in range(250)}
files["/don't touch"] = b"mine"
folders = {"/Много": None}
shared = {"s1": "Общая", "s2": "Чужая"}  # not added yet
members, sessions = {}, {}
busy = ["/busy"]  # a path that can't be written at the first try


def metadata(path):
    if path in files:
        return {".tag": "file", "name": path.rsplit("/")[-1], "path_display": path, "size": len(files[path])}
    check(path in folders, 409, {"error_summary": "path/not_found/.."})
    sharing = {"sharing_info": {"shared_folder_id": folders[path]}} if folders[path] else {}
    return {".tag": "folder", "name": path.rsplit("/")[-1], "path_display": path, **sharing}


def page(items, start, size):
    more = start + size < len(items)
    return items[start : start + size], more, str(start + size)


def pick(arguments, *names):
    """the arguments in the order of their names; there must be no others"""
    check(set(arguments) == set(names), 400, {"error_summary": f"arguments {sorted(arguments)}"})
    values = [arguments[name] for name in names]
    for name, value in zip(names, values):
        if name.endswith("path"):
            check(value == "" or (value.startswith(("/", "rev:")) and value != "/"), 400, {"error_summary": "malformed_path"})
    return values


class Dropbox(Handler):
    def answer(self, method, path):
        check(method == "POST", 405, {})
        check(self.headers["Authorization"] == "Bearer good", 401, {"error_summary": "invalid_access_token/.."})
        if self.headers["Dropbox-API-Arg"]:
            check(self.headers["Dropbox-API-Arg"].isascii(), 400, b"not ASCII")
            return self.content(path, json.loads(self.headers["Dropbox-API-Arg"]))
        if path == "/2/users/get_current_account":
            check(self.body() == b"", 400, {})
            return {"account_id": "1"}
        check(self.headers["Content-Type"] == "application/json", 400, b"no JSON")
        return getattr(self, path.removeprefix("/2/").replace("/", "_"))(json.loads(self.body()))

    def content(self, path, arguments):
        if path == "/2/files/download":
            (path,) = pick(arguments, "path")
            check(path in files, 409, {"error_summary": "path/not_found/"})
            return files[path]
        check(self.headers["Content-Type"] == "application/octet-stream", 400, b"wrong type")
        data = self.body()
        check(len(data) <= PART, 413, {"error_summary": "payload_too_large/"})
        if path == "/2/files/upload":
            return self.commit(arguments, data)
        if path == "/2/files/upload_session/start":
            pick(arguments, "close")
            sessions["1"] = data
            return {"session_id": "1"}
        cursor = arguments.pop("cursor")
        size = len(sessions.get(cursor["session_id"], b""))
        check(cursor["offset"] == size, 409, {"error_summary": "incorrect_offset/", "error": {"correct_offset": size}})
        sessions[cursor["session_id"]] += data
        if path == "/2/files/upload_session/append_v2":
            return pick(arguments, "close") and None
        check(path == "/2/files/upload_session/finish", 404, {})
        if busy and arguments["commit"]["path"] == busy[0]:
            check(not busy.pop(), 503, {})
        return self.commit(*pick(arguments, "commit"), sessions.pop(cursor["session_id"]))

    def commit(self, arguments, data):
        path = arguments["path"]
        check(arguments["mode"] == "overwrite" or path not in files, 409, {"error_summary": "path/conflict/file/"})
        files[path] = data
        return metadata(path)

    def files_get_metadata(self, arguments):
        return metadata(pick(arguments, "path", "include_deleted")[0])

    def files_delete(self, arguments):
        (path,) = pick(arguments, "path")
        metadata(path)
        del files[path]
        return {}

    def files_create_folder_v2(self, arguments):
        (path,) = pick(arguments, "path")
        check(path not in folders, 409, {"error_summary": "path/conflict/folder/"})
        folders[path] = None
        return {"metadata": metadata(path)}

    def files_copy_v2(self, arguments):
        source, target = pick(arguments, "from_path", "to_path")
        metadata(source)
        files[target] = files[source]
        return {}

    def files_move_v2(self, arguments):
        source, target = pick(arguments, "from_path", "to_path")
        metadata(source)
        check(source != target, 409, {"error_summary": "duplicated_or_nested_paths/"})
        kind = files if source in files else folders
        kind[target] = kind.pop(source)
        return {}

    def files_list_folder(self, arguments, start=0):
        (path,) = pick(arguments, "path")
        check(path == "" or path in folders, 409, {"error_summary": "path/not_found/"})
        inside = [p for p in [*folders, *files] if p.rpartition("/")[0] == path]
        entries, more, at = page(inside, start, 100)
        odd = [{".tag": "deleted", "name": "gone", "path_display": "/gone"}, {".tag": "file", "name": "a", "path_display": "/a"}]
        return {"entries": [metadata(p) for p in entries] + odd, "has_more": more, "cursor": json.dumps([path, at])}

    def files_list_folder_continue(self, arguments):
        path, at = json.loads(pick(arguments, "cursor")[0])
        return self.files_list_folder({"path": path}, int(at))

    def sharing_list_folders(self, arguments):
        check(arguments == {"limit": 100}, 400, {})
        return {"entries": [self.shared_entry("s1", "editor")], "cursor": "next"}

    def sharing_list_folders_continue(self, arguments):
        check(arguments == {"cursor": "next"}, 400, {})
        added = {"path_lower": "/x", **self.shared_entry("s1", "editor")}
        return {"entries": [self.shared_entry("s2", "viewer"), added]}

    def shared_entry(self, folder, access):
        return {"name": shared.get(folder, "added"), "shared_folder_id": folder, "access_type": {".tag": access}}

    def sharing_mount_folder(self, arguments):
        (folder,) = pick(arguments, "shared_folder_id")
        folders["/" + shared.pop(folder)] = folder
        return {}

    def sharing_share_folder(self, arguments):
        (path,) = pick(arguments, "path")
        metadata(path)
        folders[path] = "own"
        return {"shared_folder_id": "own"}

    def sharing_add_folder_member(self, arguments):
        folder, message, people = pick(arguments, "shared_folder_id", "custom_message", "members")
        (person,) = people
        members.setdefault(folder, {})[person["member"]["email"]] = person["access_level"]
        return None

    def sharing_remove_folder_member(self, arguments):
        folder, person, copy = pick(arguments, "shared_folder_id", "member", "leave_a_copy")
        check(person["email"] in members[folder], 409, {"error_summary": "member_error/not_a_member/"})
        del members[folder][person["email"]]
        return {".tag": "async_job_id", "async_job_id": "1"}

    def sharing_list_folder_members(self, arguments):
        folder, limit = pick(arguments, "shared_folder_id", "limit")
        people = [{"access_type": {".tag": level}, "invitee": {"email": email}} for email, level in members[folder].items()]
        return {"invitees": people, "users": [{"access_type": {".tag": "owner"}, "user": {"email": "me@example.org"}}]}


serve(Dropbox)
