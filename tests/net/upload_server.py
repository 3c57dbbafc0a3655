"""Takes a file in parts, as strict about offsets as services are, and has the accidents that its arguments name.

Usage: upload_server.py FILE ACCIDENTS [CERTIFICATE KEY]

ACCIDENTS is a comma-separated list, one for each part that comes: "ok", "503", "403", "drop" (breaks the connection after
half of the part), "forget" (takes it and breaks the connection before it answers), "stuck" (takes nothing and says so),
"lose" (forgets all that it had).
PATCH brings a part, HEAD tells how much is there.
"""
import http.server, ssl, sys

path, accidents = sys.argv[1], sys.argv[2].split(",")
open(path, "wb").close()


class Handler(http.server.BaseHTTPRequestHandler):
    def log_message(self, *args):
        pass

    def answer(self, status):
        self.send_response(status)
        self.send_header("upload-offset", str(received()))
        self.send_header("Content-Length", "0")
        self.end_headers()

    def do_HEAD(self):
        self.answer(200)

    def do_PATCH(self):
        accident = accidents.pop(0) if accidents else "ok"
        left = int(self.headers["Content-Length"])
        if accident == "drop":
            left //= 2
        fits = int(self.headers["Upload-Offset"]) == received()
        with open(path, "ab") as file:
            while left > 0 and (block := self.rfile.read(min(left, 65536))):
                left -= len(block)
                if fits and accident in ("ok", "drop", "forget"):
                    file.write(block)
        if accident == "lose":
            open(path, "wb").close()
        if accident in ("drop", "forget"):
            self.close_connection = True
        elif accident in ("503", "403"):
            self.send_response(int(accident))
            self.end_headers()
        else:
            self.answer(204 if fits else 409)


def received():
    with open(path, "rb") as file:
        return file.seek(0, 2)


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
if len(sys.argv) > 3:
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(sys.argv[3], sys.argv[4])
    server.socket = context.wrap_socket(server.socket, server_side=True)
print(server.server_port, flush=True)
server.serve_forever()
