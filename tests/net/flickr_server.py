"""A Flickr of one user. Somebody else's implementation of OAuth checks every signature. A title that is a number from 2
on is the code of the refusal that it gets; "quiet" gets no answer, "unclear" one in pieces that means nothing."""
import email, sys
from urllib.parse import parse_qsl, urlencode, urlsplit
from oauthlib.oauth1.rfc5849 import signature
from service import Handler, Refusal, check, serve

KEY, SECRET = "7d2f9a41c8e06b35d1a9f4c72e80b6d3", "e5b19c07f3a28d64"
secrets = {"": "", "request": "request secret", "good": "good&secret"}
nonces, uploads, files = set(), [], []


class Flickr(Handler):
    def answer(self, method, path):
        if path == "/uploads":
            return uploads
        if path.startswith("/uploads/"):
            return files[int(path.removeprefix("/uploads/"))]
        url = urlsplit(path)
        fields, type, data = self.multipart() if method == "POST" else ([], None, None)
        signed = dict(self.check_signature(method, url, fields))
        token, query = signed["oauth_token"], dict(parse_qsl(url.query))
        if url.path == "/services/oauth/request_token":
            check(query == {"oauth_callback": "tessaly.morvane:flickrauth"} and token == "", 400, b"oauth_problem=parameter_absent")
            return urlencode({"oauth_callback_confirmed": "true", "oauth_token": "request", "oauth_token_secret": secrets["request"]}).encode()
        if url.path == "/services/oauth/access_token":
            check(query == {"oauth_verifier": "good"} and token == "request", 401, b"oauth_problem=verifier_invalid")
            return urlencode({"fullname": "Ж", "oauth_token": "good", "oauth_token_secret": secrets["good"], "user_nsid": "12@N00"}).encode()
        check(url.path == "/services/upload/", 404, b"")
        fields = dict(fields)
        title = fields.get("title", "")
        if title == "quiet":
            return b""
        if title == "unclear":
            self.reply_headers["Transfer-Encoding"] = "chunked"
            self.reply_headers["Connection"] = "close"
            return b"5\r\nsorry\r\n0\r\n\r\n"
        if title.isdigit():
            return f'<?xml version="1.0"?>\n<rsp stat="fail"><err code="{title}" msg="no" /></rsp>'.encode()
        check(token == "good" and fields.pop("auth_token") == "good" and fields.pop("api_key") == KEY, 401, b"")
        uploads.append({**fields, "type": type})
        files.append(data)
        return f'<?xml version="1.0" encoding="utf-8" ?>\n<rsp stat="ok">\n<photoid>{len(uploads)}</photoid>\n</rsp>\n'.encode()

    def check_signature(self, method, url, fields):
        headers = {"Authorization": self.headers["Authorization"]}
        signed = signature.collect_parameters(headers=headers, exclude_oauth_signature=False)
        given = dict(signed)
        check(given["oauth_consumer_key"] == KEY and given["oauth_nonce"] not in nonces, 401, b"oauth_problem=nonce_used")
        nonces.add(given["oauth_nonce"])
        all = signature.collect_parameters(uri_query=url.query, headers=headers) + fields
        address = signature.base_string_uri(f"https://{self.headers['Host']}{url.path}")
        text = signature.signature_base_string(method, address, signature.normalize_parameters(all))
        expected = signature.sign_hmac_sha1(text, SECRET, secrets.get(given["oauth_token"], ""))
        check(given["oauth_signature"] == expected, 401, b"oauth_problem=signature_invalid")
        return signed

    def multipart(self):
        message = email.message_from_bytes(b"Content-Type: " + self.headers["Content-Type"].encode() + b"\r\n\r\n" + self.body())
        *parts, upload = message.get_payload()
        fields = [(p.get_param("name", header="content-disposition"), p.get_payload(decode=True).decode()) for p in parts]
        check(upload.get_param("name", header="content-disposition") == "photo", 400, b"")
        return fields, upload.get_content_type(), upload.get_payload(decode=True)


serve(Flickr)
