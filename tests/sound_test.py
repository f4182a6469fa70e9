"""What is heard, recorded from a sound card that only exists in PulseAudio."""

import math
import os
import shutil
import subprocess
import tempfile
import time
import unittest
import wave

import numpy
from harness import PlayerTest, main, wait_for

RATE = 48000


class SilentCard:
    """An own sound server, ended with this process. Programs that shall use it get its environment."""

    def __init__(self):
        self.folder = tempfile.mkdtemp(prefix="zantor-sound-")
        self.environment = {"PULSE_SERVER": f"unix:{self.folder}/pulse/native"}
        self.start()

    def start(self):
        here = {**os.environ, "XDG_RUNTIME_DIR": self.folder, "HOME": self.folder}
        self.process = subprocess.Popen(
            ["setpriv", "--pdeathsig", "TERM", "pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1",
             "--log-level=error", "-L", "module-native-protocol-unix",
             "-L", f"module-null-sink sink_name=card rate={RATE}"], env=here, stderr=subprocess.DEVNULL)
        wait_for(lambda: subprocess.run(["pactl", "info"], env=here, capture_output=True).returncode == 0, "sound server")

    def end(self):
        self.process.terminate()
        self.process.wait()


class Recording:
    """What the card plays from now on."""

    def __init__(self, card):
        self.process = subprocess.Popen(["parec", "-d", "card.monitor", "--format=s16le", f"--rate={RATE}", "--channels=1",
                                         "--latency-msec=50"], env={**os.environ, **card}, stdout=subprocess.PIPE)

    def seconds(self, count):
        return numpy.frombuffer(self.process.stdout.read(int(count * RATE) * 2), numpy.int16).astype(float)

    def end(self):
        self.process.terminate()
        self.process.wait()
        self.process.stdout.close()


class Sound(PlayerTest):
    @classmethod
    def setUpClass(cls):
        if not shutil.which("pulseaudio"):
            raise unittest.SkipTest("this desktop has another sound server")
        cls.card = SilentCard()

    def tone(self, seconds, pitch):
        path = self.folder / "tone.wav"
        with wave.open(str(path), "wb") as file:
            file.setparams((2, 2, RATE, 0, "NONE", ""))
            turns = numpy.arange(seconds * RATE) * 2 * math.pi * pitch / RATE
            file.writeframes(numpy.repeat(numpy.round(numpy.sin(turns) * 16384), 2).astype("<i2").tobytes())
        return str(path)

    def play(self, pitch, *words):
        self.start_player("--transient", self.tone(60, pitch), *words, "--playing=1", **self.card.environment).window()

    def listen(self):
        """A recording that has heard something."""
        recording = Recording(self.card.environment)
        self.addCleanup(recording.end)
        wait_for(lambda: abs(recording.seconds(0.1)).max() > 8000, "sound")
        return recording

    def test_a_steady_tone(self):
        pitch = 440
        self.play(pitch)
        recording = self.listen()
        recording.seconds(2)
        heard = recording.seconds(5)
        # Of a sine, each sample follows from the two before.
        faults = abs(heard[2:] + heard[:-2] - 2 * math.cos(2 * math.pi * pitch / RATE) * heard[1:-1])
        self.assertLess(faults.max(), 20, f"jumps at {numpy.flatnonzero(faults > 20)[:20] / RATE}")
        self.assertGreater(abs(heard).reshape(-1, RATE // 10).max(axis=1).min(), 16000)

        self.run_player("--attach", "--toggle_pause")
        wait_for(lambda: abs(recording.seconds(0.1)).max() == 0, "silence", 5)
        self.assertEqual(abs(recording.seconds(0.5)).max(), 0)

    def test_what_was_muted_at_the_start_can_be_heard(self):
        self.play(440, "--selected:volume=0")
        self.run_player("--attach", "--1:volume=100")
        self.listen()

    def test_the_next_sound_server_is_heard_too(self):
        self.play(440)
        self.listen().end()
        self.card.end()
        time.sleep(3)  # nobody is there when the player looks for another one
        self.card.start()
        self.listen()

    def test_a_card_that_comes_later_is_heard(self):
        control = lambda *words: subprocess.run(["pactl", *words], env={**os.environ, **self.card.environment}, check=True)
        plug = lambda: control("load-module", "module-null-sink", "sink_name=card")
        control("unload-module", "module-null-sink")
        self.play(440)
        time.sleep(1)  # it plays to nobody
        plug()
        for _ in range(2):
            self.run_player("--attach", "--toggle_pause")
        self.listen().end()
        control("unload-module", "module-null-sink")
        time.sleep(3)  # nobody is there when the player looks for another one
        plug()
        self.listen()


if __name__ == "__main__":
    main()
