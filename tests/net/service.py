"""What the simulated services in this folder share: HTTP over TLS, replies in JSON, and a user who signs in."""
import http.server, json, ssl, sys
from urllib.parse import parse_qsl


class Refusal(Exception):
    """ends a request with a status and a JSON reply"""


class HangUp(Exception):
    """ends a connection without a reply"""


def check(condition, status, reply):
    if not condition:
        raise Refusal(status, reply)


class Handler(http.server.BaseHTTPRequestHandler):
    """Calls `answer(method, path)` of its subclass, which returns bytes or what becomes JSON, or raises a Refusal. It may
    add to `reply_headers`."""

    def log_message(self, *args):
        pass

    def body(self):
        data = memoryview(bytearray(int(self.headers["Content-Length"] or 0)))
        at = 0
        while at < len(data) and (count := self.rfile.readinto1(data[at:])):
            at += count
        return data.obj

    def form(self):
        check(self.headers["Content-Type"] == "application/x-www-form-urlencoded", 400, {"error": "no form"})
        return dict(parse_qsl(self.body().decode(), strict_parsing=True))

    def json(self):
        check(self.headers["Content-Type"] == "application/json", 400, {"error": "no JSON"})
        return json.loads(self.body())

    def respond(self):
        self.reply_headers = {}
        try:
            status, reply = 200, self.answer(self.command, self.path)
        except HangUp:
            self.close_connection = True
            return
        except Refusal as refusal:
            status, reply = refusal.args
        data = reply if isinstance(reply, (bytes, bytearray)) else json.dumps(reply).encode()
        self.send_response(status)
        self.send_header("Content-Length", str(len(data)))
        for header in self.reply_headers.items():
            self.send_header(*header)
        self.end_headers()
        self.wfile.write(data)

    do_GET = do_HEAD = do_POST = do_PUT = do_PATCH = do_DELETE = respond


def give_token(form, **more):
    """to a program that the user has let in, or that has the token for renewals"""
    proof = {"authorization_code": "code", "refresh_token": "refresh_token"}[form["grant_type"]]
    check(form[proof] == "good", 400, {"error": "invalid_grant"})
    return {"access_token": "good", "expires_in": 3600, **more}


def serve(handler):
    """until the test ends; the last two arguments are the certificate and its key"""
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), handler)
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(*sys.argv[-2:])
    server.socket = context.wrap_socket(server.socket, server_side=True)
    print(server.server_port, flush=True)
    server.serve_forever()
