"""A small REST service: server.py CERTIFICATE-WITH-KEY, or - for plain HTTP. Writes its port, and ends with the process that has started it."""
import http.server, json, os, ssl, sys, threading, time


class Service(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def answer(self):
        if self.path == "/noise":
            self.close_connection = True
            self.wfile.write(b"HTTP/1.1 \x00\xff\r\nContent-Length: -5\r\n" + bytes(range(256)) * 99)
            return
        body = self.rfile.read(int(self.headers.get("Content-Length", 0))).decode()
        status = 404 if self.path == "/missing" else 302 if self.path == "/moved" else 200
        if self.path == "/slow":
            time.sleep(30)
        text = json.dumps({"method": self.command, "path": self.path, "body": body, "peer": self.client_address[1],
                           "type": self.headers.get("Content-Type", "")}).encode()
        if self.path == "/long":
            text = bytes(33 << 20)
        self.send_response(status)
        self.send_header("Location", "/elsewhere")
        self.send_header("Content-Length", str(len(text) + (9 if self.path == "/cut" else 0)))
        self.end_headers()
        self.wfile.write(text)
        self.close_connection = self.path == "/cut"

    do_GET = do_POST = do_PUT = do_DELETE = answer

    def log_message(self, *args):
        pass


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Service)
server.daemon_threads = True
if sys.argv[1] != "-":
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(sys.argv[1])
    server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
parent = os.getppid()
threading.Thread(target=server.serve_forever, daemon=True).start()
print(server.server_port, flush=True)
while os.getppid() == parent:
    time.sleep(1)
