"""The fault service: fault_service.py REQUESTS-FILE STATUS... Writes its port, and answers one request with each status."""
import http.server
import json
import sys

requests = open(sys.argv[1], "a", buffering=1)
answers = [int(status) for status in sys.argv[2:]]


class Service(http.server.BaseHTTPRequestHandler):
    def do_PUT(self):
        body = json.loads(self.rfile.read(int(self.headers["Content-Length"])))
        requests.write(json.dumps({"path": self.path, "alarms": body}) + "\n")
        self.send_response(answers.pop(0))
        self.send_header("Content-Length", "0")
        self.end_headers()

    def log_message(self, *_):
        pass


server = http.server.HTTPServer(("127.0.0.1", 0), Service)
print(server.server_port, flush=True)
server.serve_forever()
