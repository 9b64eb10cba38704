"""Servers for tests: servers.py ftp|http|lpd FOLDER. Prints its port and serves until its standard input is closed.

FTP logins, all with the password "secret": shop may do everything, drop may only store files, full has a disk that takes
100000 bytes a file. HTTP answers with the status that the first part of the path tells, else 200, and keeps each request in
the folder: its head as "head", its body under the name of the query value "filename", else as "body". LPD hands its jobs to
the print server whose address stands in place of the folder.
"""
import gzip, http.server, logging, os, resource, signal, socket, subprocess, sys, threading, time, urllib.parse

kind, folder = sys.argv[1], sys.argv[2]


def ftp_server():
    from pyftpdlib.authorizers import DummyAuthorizer
    from pyftpdlib.handlers import FTPHandler
    from pyftpdlib.servers import FTPServer

    class Handler(FTPHandler):
        def ftp_PASS(self, line):
            if self.username == "full":
                resource.setrlimit(resource.RLIMIT_FSIZE, (100000, resource.RLIM_INFINITY))
            return super().ftp_PASS(line)

    Handler.authorizer = DummyAuthorizer()
    Handler.authorizer.add_user("shop", "secret", folder, perm="elradfmwMT")
    Handler.authorizer.add_user("drop", "secret", folder, perm="elw")
    Handler.authorizer.add_user("full", "secret", folder, perm="elradfmwMT")
    Handler.auth_failed_timeout = 0
    logging.disable()
    server = FTPServer(("127.0.0.1", 0), Handler)
    return server.address[1], server.serve_forever


def http_server():
    class Handler(http.server.BaseHTTPRequestHandler):
        protocol_version = "HTTP/1.1"

        def log_message(self, *arguments):
            pass

        def answer(self):
            url = urllib.parse.urlsplit(self.path)
            first = url.path.split("/")[1]
            name = urllib.parse.parse_qs(url.query).get("filename", ["body"])[0]
            with open(os.path.join(folder, "head"), "w") as head:
                head.write(self.requestline + "\n" + str(self.headers))
            rest = int(self.headers.get("Content-Length", 0))
            with open(os.path.join(folder, os.path.basename(name)), "wb") as body:
                while rest > 0 and (piece := self.rfile.read(min(rest, 65536))):
                    body.write(piece)
                    rest -= len(piece)
            if first == "slow":
                time.sleep(30)
            text = b"taken"
            self.send_response(int(first) if first.isdigit() else 200)
            if first == "307":
                self.send_header("Location", "/moved?" + url.query)
            if first == "packed":
                text = gzip.compress(text)
                self.send_header("Content-Encoding", "gzip")
            self.send_header("X-Name", "value")
            self.send_header("Content-Length", str(len(text)))
            self.end_headers()
            if self.command != "HEAD":
                self.wfile.write(text)

        do_GET = do_POST = do_PUT = do_HEAD = do_DELETE = answer

    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
    return server.server_address[1], server.serve_forever


def lpd_server():
    listener = socket.create_server(("127.0.0.1", 0))

    def serve():
        while True:
            with listener.accept()[0] as connection:
                subprocess.run(["/usr/lib/cups/daemon/cups-lpd", "-h", folder], stdin=connection, stdout=connection)

    return listener.getsockname()[1], serve


signal.signal(signal.SIGXFSZ, signal.SIG_IGN)
port, serve = {"ftp": ftp_server, "http": http_server, "lpd": lpd_server}[kind]()
os.write(1, b"%d\n" % port)
threading.Thread(target=serve, daemon=True).start()
sys.stdin.read()
os._exit(0)
