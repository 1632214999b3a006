"""An HTTPS server whose responses are defined by a test: https_server.py CERTIFICATE CA PORT-FILE REQUESTS-FILE

Each line of standard input is the response to one request: {"status": 200, "body": "", "stall": seconds, "cut": bytes}.
Requests are written to a file, one JSON line each. The server stops at the end of its standard input.
"""
import http.server
import json
import os
import queue
import ssl
import sys
import threading
import time

certificate, ca, port_file, requests_file = sys.argv[1:]
answers = queue.Queue()
requests = open(requests_file, "a", buffering=1)


class Handler(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def answer(self):
        body = self.rfile.read(int(self.headers.get("Content-Length", 0))).decode()
        client = self.connection.getpeercert()
        requests.write(json.dumps({"method": self.command, "path": self.path, "body": body,
                                   "headers": dict(self.headers.items()),
                                   "client": client["subject"][0][0][1] if client else ""}) + "\n")
        response = answers.get()
        time.sleep(response.get("stall", 0))
        text = response.get("body", "").encode()
        self.send_response(response.get("status", 200))
        self.send_header("Content-Length", str(len(text)))
        self.end_headers()
        self.wfile.write(text[:response.get("cut")])
        self.close_connection = "cut" in response

    do_GET = do_POST = answer

    def log_message(self, *_):
        pass


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
server.handle_error = lambda *_: None  # clients that reject the certificate
context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
context.load_cert_chain(certificate)
context.load_verify_locations(ca)
context.verify_mode = ssl.CERT_OPTIONAL
server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
threading.Thread(target=server.serve_forever, daemon=True).start()

with open(port_file + ".new", "w") as file:
    file.write(str(server.server_port))
os.rename(port_file + ".new", port_file)
for line in sys.stdin:
    answers.put(json.loads(line))
