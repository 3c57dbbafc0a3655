"""A server that says exactly what a test has written down for it, for tests/net/server.h.

Usage: raw_server.py FOLDER [CERTIFICATE KEY]

The reply to a request for "/a/b?c" is the file "replies/a_b" in the folder, or the one in "replies/a_b.2" to the second
such request. In it, <stall> waits until the client goes, <reset> breaks the connection, <slow> sends the rest in pieces
of 7 bytes, <zeros N> stands for N bytes, <endless> repeats the rest until the client goes, and <trickle> does so with one
byte at a time. Each request is written to "requests/0", "requests/1" and so on, as soon as its first byte has come; of long
ones only the beginning.
"""
import itertools, os, re, socket, ssl, struct, sys, threading, time

folder = sys.argv[1]
context = None
if len(sys.argv) > 2:
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(sys.argv[2], sys.argv[3])
numbers = itertools.count()
seen = {}


def read_request(connection):
    """head and body, and the number of the file that keeps them"""
    got = connection.recv(65536)
    if not got:
        return None
    name = f"{folder}/requests/{next(numbers)}"
    with open(name, "wb", buffering=0) as record:
        record.write(got)
        while b"\r\n\r\n" not in got:
            more = connection.recv(65536)
            if not more:
                return None
            got += more
            record.write(more)
        head, _, body = got.partition(b"\r\n\r\n")
        length = re.search(rb"\r\ncontent-length: *(\d+)", head, re.I)
        left = (int(length[1]) if length else 0) - len(body)
        if b"X-Refuse-Early" in head:
            return head
        while left > 0:
            more = connection.recv(min(left, 65536))
            if not more:
                return None
            left -= len(more)
            if record.tell() < 10_000_000:
                record.write(more)
    return head


def reply_to(head):
    path = head.split(b" ")[1].split(b"?")[0].decode().strip("/").replace("/", "_")
    seen[path] = seen.get(path, 0) + 1
    for name in (f"{path}.{seen[path]}", path):
        if os.path.exists(f"{folder}/replies/{name}"):
            return open(f"{folder}/replies/{name}", "rb").read()
    return b"HTTP/1.1 404 Not Found\r\nContent-Length: 7\r\n\r\nnothing"


def serve(connection):
    try:
        if context:
            connection = context.wrap_socket(connection, server_side=True)
        head = read_request(connection)
        slow, repeat = False, 0
        for part in re.split(rb"(<[a-z]+[ 0-9]*>)", reply_to(head) if head else b""):
            if part == b"<stall>":
                while connection.recv(65536):
                    pass
            elif part == b"<reset>":
                time.sleep(0.1)  # what was sent before arrives
                connection.setsockopt(socket.SOL_SOCKET, socket.SO_LINGER, struct.pack("ii", 1, 0))
                os.close(connection.detach())
                return
            elif part == b"<slow>":
                slow = True
            elif part == b"<endless>":
                repeat = 10_000
            elif part == b"<trickle>":
                repeat = 1
            elif repeat:
                for at in itertools.count():
                    time.sleep(0 if repeat > 1 else 0.05)
                    connection.sendall(part * repeat if repeat > 1 else part[at % len(part):][:1])
            elif part.startswith(b"<zeros"):
                for _ in range(int(part[7:-1]) >> 20):
                    connection.sendall(bytes(1 << 20))
                connection.sendall(bytes(int(part[7:-1]) & 0xFFFFF))
            else:
                for at in range(0, len(part), 7 if slow else max(len(part), 1)):
                    connection.sendall(part[at : at + 7] if slow else part)
        if context and head:
            connection.unwrap()
    except (OSError, ssl.SSLError):
        pass  # the client has gone, or doesn't trust us
    connection.close()


listener = socket.create_server(("127.0.0.1", 0), backlog=50)
print(listener.getsockname()[1], flush=True)
while True:
    threading.Thread(target=serve, args=(listener.accept()[0],), daemon=True).start()
