"""Users who have agreed to it send usage reports, and nobody else says a word to the network."""

import ctypes
import http.server
import os
import re
import ssl
import subprocess
import sys
import tempfile
import threading
from pathlib import Path

from harness import PlayerTest, main

host = "reports.zantor.example"


class Reports(PlayerTest):
    def close_a_window(self, *tracer, **environment):
        """Opens a picture and closes the window again. Returns what arrived at the host."""
        received = []

        class Sink(http.server.BaseHTTPRequestHandler):
            def do_POST(self):
                body = self.rfile.read(int(self.headers["Content-Length"]))
                received.append((self.path, dict(self.headers), body))
                self.send_response(200)
                self.end_headers()

            def log_message(self, *_):
                pass

        server = http.server.ThreadingHTTPServer(("127.0.0.1", 443), Sink)
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain("/etc/ssl/certs/host.pem")
        server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
        threading.Thread(target=server.serve_forever, daemon=True).start()
        self.addCleanup(server.server_close)
        self.addCleanup(server.shutdown)

        picture = self.file("red.png", "convert -size 64x32 xc:red")
        player = self.start_player(picture, tracer=tracer, ZANTOR_REGISTRY=str(self.folder / "registry"), **environment)
        player.window().close()
        self.assertEqual(player.wait(), 0)
        return received

    def test_with_consent(self):
        (path, headers, body), = self.close_a_window(ZANTORPLAYER_SEND_FEEDBACK="1", XDG_DATA_HOME=f"{self.folder}/data")
        self.assertEqual(path, "/sink")
        self.assertEqual((headers["Content-Type"], headers["Accept-Language"]), ("application/octet-stream", "*"))
        xxh64 = ctypes.CDLL("libxxhash.so.0").XXH64
        xxh64.argtypes, xxh64.restype = (ctypes.c_char_p, ctypes.c_size_t, ctypes.c_uint64), ctypes.c_uint64
        self.assertEqual(headers["X-Content-Hash"], str(xxh64(body, len(body), 0)))

        folder = self.folder / "data/ZantorGroup"
        log = (folder / "telemetry/zantorplayer.message.log").read_text()
        for part in 'file_types_imported: ".png"', "layers_count: 1", "tracks_length: 25", "width: 64", "height: 32":
            self.assertIn(part, log)
        self.assertIn(re.search('session_id: "(.{36})"', log)[1].encode(), body)
        self.assertEqual(folder.stat().st_mode & 0o777, 0o700)

    def test_without_consent(self):
        trace = self.folder / "trace"
        self.assertEqual(self.close_a_window("strace", "-D", "-f", "-e", "trace=connect,sendto,sendmsg,sendmmsg",
                                             "-o", trace),
                         [])
        self.assertEqual([line[:200] for line in trace.read_text().splitlines() if "AF_INET" in line], [])
        self.assertEqual(list(self.folder.rglob("ZantorGroup")), [])


def prepare_machine(folder):
    """The host is this machine, and its certificate the only one that counts."""
    subprocess.run(["openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-days", "2", "-subj", f"/CN={host}",
                    "-addext", f"subjectAltName=DNS:{host}", "-keyout", folder / "key", "-out", folder / "certificate"],
                   check=True, capture_output=True)
    certificates = folder / "certificates"
    certificates.mkdir()
    certificate = (folder / "certificate").read_text()
    (certificates / "host.pem").write_text((folder / "key").read_text() + certificate)
    (certificates / "ca.pem").write_text(certificate)
    subprocess.run(["openssl", "rehash", certificates], check=True, capture_output=True)
    (folder / "hosts").write_text(f"127.0.0.1 localhost {host}\n")
    for made, path in (certificates, "/etc/ssl/certs"), (folder / "hosts", "/etc/hosts"):
        subprocess.run(["mount", "--bind", made, path], check=True)
    subprocess.run(["ip", "link", "set", "lo", "up"], check=True)


if __name__ == "__main__":
    alone = ["unshare", "--map-root-user", "--net", "--mount"]
    if "ZANTOR_ALONE" not in os.environ:
        if subprocess.run([*alone, "true"], capture_output=True).returncode != 0:
            print("This test needs a network of its own, which isn't allowed here.")
            sys.exit()
        os.environ["ZANTOR_ALONE"] = "1"
        os.execvp(alone[0], [*alone, sys.executable, *sys.argv])
    with tempfile.TemporaryDirectory() as made:
        prepare_machine(Path(made))
        main()
