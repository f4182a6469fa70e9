"""Browsers see the current frame, and whoever else connects does no harm."""

import base64
import http.client
import os
import shutil
import signal
import socket
import subprocess
import time

import harness
from harness import PlayerTest, ViewTest, main, wait_for


def free_port():
    with socket.socket() as probe:
        probe.bind(("", 0))
        return probe.getsockname()[1]


class WebServer(PlayerTest):
    def serve(self, *words):
        self.port = free_port()
        picture = self.file("red.png", "convert -size 64x64 xc:red")
        player = self.start_player(picture, "--transient", f"--http_port={self.port}", "--http_start", *words)
        player.window()
        return player

    def connect(self):
        client = socket.create_connection(("127.0.0.1", self.port), timeout=20)
        self.addCleanup(client.close)
        return client

    def get(self, path, login=None):
        """The answer to a path, which is sent as it stands."""
        connection = http.client.HTTPConnection("127.0.0.1", self.port, timeout=20)
        self.addCleanup(connection.close)
        connection.putrequest("GET", path)
        if login:
            connection.putheader("Authorization", "Basic " + base64.b64encode(login.encode()).decode())
        connection.endheaders()
        answer = connection.getresponse()
        answer.body = answer.read()
        return answer

    def status(self, path, login=None):
        return self.get(path, login).status

    def pixel(self, path, x, y):
        return subprocess.run(["convert", "-", "-format", f"%wx%h %[pixel:p{{{x},{y}}}]", "info:"], check=True,
                              input=self.get(path).body, capture_output=True).stdout.decode()

    def test_answers(self):
        self.serve("--back_color=transparent")
        answer = self.get("/64,64.jpg?refresh=2")
        self.assertEqual((answer.version, answer.status, answer.reason), (10, 200, "OK"))
        self.assertEqual([answer.getheader(name) for name in ("Content-Type", "Connection", "Refresh")],
                         ["image/jpeg", "close", "2"])
        self.assertEqual(self.pixel("/64,64", 32, 32), "64x64 srgb(254,0,0)")
        self.assertEqual(self.pixel("/256,200,fit.jpg", 60, 30), "256x200 srgb(254,0,0)", "the whole picture fits")
        self.assertRegex(self.pixel("/256,200", 60, 30), r"srgb\(([1-9]\d*),\1,\1\)", "the window's zoom, and its checkerboard")
        self.run_player("--attach", "--mask_type=crop", "--mask_size=32,32", "--pan=16,16")
        wait_for(lambda: [self.pixel("/256,200,fit.jpg", *at) for at in ((60, 30), (190, 150))] ==
                 ["256x200 srgb(254,0,0)", "256x200 srgb(0,0,0)"], "part that the mask leaves in the window")

        self.assertEqual((self.get("/").getheader("Content-Type"), self.status("/?refresh=3")), ("text/html", 200))
        for path in "//.htpasswd", "/\\.htpasswd", "/./x", "/a/../x", "/none":
            self.assertEqual(self.status(path), 404, path)
        self.assertIn(b"400 Bad image size", self.get("/4294967937,360").body)

        client = self.connect()
        client.sendall(b"POST / HTTP/1.0\r\n\r\n" + bytes(100_000))  # more than anybody reads
        answer = b"".join(iter(lambda: client.recv(4096), b""))
        self.assertTrue(answer.endswith(b"<h1>400 Bad request</h1></body></html>"), answer)

    def test_silent_and_slow_clients(self):
        player = self.serve()
        silent = [self.connect() for _ in range(200)]
        begin = time.monotonic()
        self.assertEqual(self.status("/64,64"), 200)
        self.assertLess(time.monotonic() - begin, 5)
        for client in silent:  # the player closes them, the last ones after ten seconds
            while client.recv(4096):
                pass
        self.assertLess(time.monotonic() - begin, 20)

        clients = [self.connect() for _ in range(20)]
        for client in clients[:10]:
            client.sendall(b"GET /2048,2048 HTTP/1.0\r\n\r\n")
        player.process.send_signal(signal.SIGTERM)
        self.assertEqual(player.wait(5), 0)

    def test_logins(self):
        programs = self.folder / "bin"
        shutil.copytree(harness.programs, programs)
        self.addCleanup(setattr, harness, "programs", harness.programs)
        harness.programs = programs
        logins = programs / "httpdocs/.htpasswd"
        logins.write_text("ann:secret\nbob::8e3a2777327b2c93b7369679d9a02bfe\n")
        self.serve()
        cases = {"ann:secret": 200, "bob:pw": 200, "ann:pw": 401, None: 401}
        self.assertEqual({login: self.status("/", login) for login in cases}, cases)
        self.assertEqual(self.get("/").getheader("WWW-Authenticate"), 'Basic realm="Zantor Player"')

        # A second player finds the port taken.
        start = [f"--http_port={self.port}", "--http_start", "--print=%{http_active}", "--exit"]
        second = self.run_player(*start)
        self.assertEqual((second.stdout, second.stderr), ("0\n", '"--http_start": Address already in use\n'))
        os.remove(logins)
        logins.mkdir()
        refused = self.run_player(*start)
        self.assertEqual((refused.stdout, refused.stderr),
                         ("0\n", f'"{logins}": io::open_error: Is a directory\n'))


class Address(ViewTest):
    def test_the_copied_address_is_that_of_the_way_out(self):
        if "ZANTOR_ALONE" not in os.environ:
            self.skipTest("no network of one's own here")
        subprocess.run("ip address add 10.1.2.3/32 dev lo && ip route add default dev lo src 10.1.2.3", shell=True, check=True)
        self.start()
        self.click((1156, 865), button=3)
        menu = lambda: self.screen.tool("xdotool search --onlyvisible --class zantorplayer").count("\n")
        wait_for(menu, "menu")
        self.screen.tool("xdotool key Down Return")
        wait_for(lambda: self.screen.tool("xclip -selection clipboard -o") == "http://10.1.2.3:8001/", "address")


if __name__ == "__main__":
    main()
