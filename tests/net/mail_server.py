"""A mail server of somebody else's making. Each message that it takes becomes a JSON file in a folder, as Python's own
reader sees it; its attachments go into a folder "0.files" beside it. It refuses mail to "stranger", and what its
arguments say:

Usage: mail_server.py FOLDER PLAIN|TLS [ACCIDENT] CERTIFICATE KEY

PLAIN offers no encryption, and keeps a file "password" when a program tells it one all the same; TLS takes nothing
without. The accident "again" answers the first AUTH with 503, "busy" every message with 451.
"""
import asyncio, email, email.policy, json, logging, os, ssl, sys, warnings
from aiosmtpd.smtp import SMTP, AuthResult

folder, mode, accident = sys.argv[1], sys.argv[2], sys.argv[3]
accidents = [accident]
logging.disable()  # clients that leave are no news here
warnings.simplefilter("ignore")


class Handler:
    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith("stranger"):
            return "550 no such user"
        envelope.rcpt_tos.append(address)
        return "250 OK"

    async def handle_DATA(self, server, session, envelope):
        if accident == "busy":
            return "451 try again later"
        message = email.message_from_bytes(envelope.original_content, policy=email.policy.default)
        path = f"{folder}/{sum(name.isdigit() for name in os.listdir(folder))}"
        os.mkdir(f"{path}.files")
        for part in message.walk():
            if part.get_content_disposition() == "attachment":
                with open(f"{path}.files/{part.get_filename()}", "wb") as file:
                    file.write(part.get_payload(decode=True))
        with open(path, "w") as file:
            json.dump({"sender": envelope.mail_from, "recipients": envelope.rcpt_tos, "subject": message["subject"],
                       "headers": sorted(message.keys()), "body": message.get_body().get_content().replace("\r\n", "\n"),
                       "longest": max(map(len, envelope.original_content.split(b"\r\n")))}, file)
        return "250 OK"


class Server(SMTP):
    async def smtp_AUTH(self, arg):
        if mode == "PLAIN":
            open(f"{folder}/password", "w").close()
        if "again" in accidents:
            accidents.remove("again")
            await self.push("503 greet me first")
        else:
            await super().smtp_AUTH(arg)

    def _getaddr(self, argument):
        """takes addresses with a port, too, by which tests find this server"""
        address, _, rest = argument.strip().removeprefix("<").partition(">")
        return address, rest


def authenticate(server, session, envelope, mechanism, data):
    return AuthResult(success=data.login == b"user" and data.password == b"p\xc3\xa4ss" + b"w" * 60, handled=False)


async def main():
    options = {"hostname": "here"}
    if mode == "TLS":
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(*sys.argv[-2:])
        options |= {"tls_context": context, "require_starttls": True, "authenticator": authenticate, "auth_required": True}
    server = await asyncio.get_running_loop().create_server(lambda: Server(Handler(), **options), "127.0.0.1", 0)
    print(server.sockets[0].getsockname()[1], flush=True)
    await server.serve_forever()


asyncio.run(main())
