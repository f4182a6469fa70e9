"""A second start hands its words to the running player."""

import multiprocessing
import os
import socket
import unittest
from pathlib import Path

from harness import PlayerTest, ViewTest, main, programs, wait_for


def send_as_a_stranger(address, times=300):
    """Sends words from this address a number of times, and is gone each time before anybody can ask who it was."""
    os.setgroups([])
    os.setresuid(65534, 65534, 65534)
    for _ in range(times):
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as sender:
            sender.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
            sender.bind(address)
            sender.sendto(b"player --exit ", ("127.0.0.1", 40404))


class Folders(ViewTest):
    def test_names_count_from_the_sender_s_folder(self):
        self.start()
        elsewhere = self.folder / "else where"
        elsewhere.mkdir()
        self.file("else where/a.png", "convert -size 8x8 xc:red")
        self.file("else where/b.png", "convert -size 8x8 xc:red")
        (elsewhere / "film.cube").write_text("LUT_3D_SIZE 2\n" + "0 0 0\n" * 8)
        (elsewhere / "lists").mkdir()
        (elsewhere / "lists/b.zplcmd").write_text("b.png --lookup_table=film.cube")
        for word in "a.png", "--lookup_table=film.cube", "lists/b.zplcmd", "--2:lookup_table=":
            self.run_program("env", "-C", elsewhere, programs / "zantorplayer", "--attach", word)
            if word == "--lookup_table=film.cube":
                self.expect(f"{elsewhere}/film.cube", "1:lookup_table")
        self.expect("b.png film.cube a.png", "1:name", "1:lookup_table", "2:name", "2:lookup_table")


class HandOver(PlayerTest):
    def test_the_running_player_opens_what_a_second_start_names(self):
        player = self.start_player("--transient", "--pp_visible=0",
                                   "--infobar_visible=0")  # it shows how much memory is free
        window = player.window()
        self.file("my frame.png", "convert -size 320x200 xc:rgb(200,100,50)")
        self.assertEqual(self.run_player("--attach", "my frame.png").returncode, 0)
        wait_for(lambda: window.picture().pixel(680, 400) == (200, 100, 50), "picture")

        before = window.picture().rgb
        self.run_player("--use_existing_window", "--toggle_fullscreen")
        wait_for(lambda: window.size == (1920, 1080), "full screen")
        wait_for(lambda: window.picture().pixel(110, 10) == (200, 100, 50), "picture that fills it")
        self.run_player("--attach", "--toggle_fullscreen")
        wait_for(lambda: window.size == (1360, 920) and window.picture().rgb == before, "window as before")

        self.run_player("--attach", "--exit")
        self.assertEqual((player.wait(), player.output()), (0, ""))

    def test_the_window_tells_what_could_not_be_opened(self):
        player = self.start_player("--transient")
        player.window()
        for word in "gone.png", "gone too.png", "--print=both shown":
            self.run_player("--attach", word)
        wait_for(lambda: "both shown" in player.output(), "answer")
        player.window("^Zantor Player$").key("Return")  # one message for both
        boxes = "xdotool search --onlyvisible --name '^Zantor Player$'"
        wait_for(lambda: not player.screen.tool(boxes), "end of the message")
        self.run_player("--attach", "--exit")
        self.assertEqual(player.wait(), 0)

    @unittest.skipIf(os.geteuid(), "only root can become somebody else")
    def test_other_users_are_not_heard(self):
        player = self.start_player("--transient")
        player.window()
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as shared:  # as programs of several users listen at 5353
            shared.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
            shared.bind(("", 5353))
            for address in ("127.0.0.2", 40404), ("127.0.0.1", 5353), ("127.0.0.1", 0):
                stranger = multiprocessing.Process(target=send_as_a_stranger, args=[address])
                stranger.start()
                stranger.join()
                self.assertEqual(stranger.exitcode, 0)
        self.assertEqual(self.run_player("--attach", "--print=still here").returncode, 0)
        self.run_player("--attach", "--exit")
        self.assertEqual((player.wait(), player.output()), (0, "still here\n"))

    @unittest.skipIf(os.geteuid() or "ZANTOR_ALONE" not in os.environ, "changes the network")
    def test_a_port_that_was_a_stranger_s_gives_them_no_say(self):
        player = self.start_player("--transient")
        player.window()
        ports = Path("/proc/sys/net/ipv4/ip_local_port_range")
        self.addCleanup(ports.write_text, ports.read_text())
        ports.write_text("33000 33009")  # as if they had taken all others
        stranger = multiprocessing.Process(target=send_as_a_stranger, args=[("127.0.0.1", 0), 10**9])
        stranger.start()
        for _ in range(10):
            self.assertEqual(self.run_player("--attach", "--print=heard").returncode, 0)
        stranger.terminate()
        stranger.join()
        self.run_player("--attach", "--exit")
        self.assertEqual((player.wait(), player.output()), (0, "heard\n" * 10))

    def test_nobody_is_there(self):
        done = self.run_player("--attach", "frame.png")
        self.assertEqual((done.returncode, done.stdout), (1, ""))
        self.assertIn("no running player", done.stderr)


if __name__ == "__main__":
    main()
