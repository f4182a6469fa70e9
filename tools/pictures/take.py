#!/usr/bin/env python3
"""Takes the pictures of the READMEs anew, from the programs as they are built now:

    ./check -N && tools/pictures/take.py [Player.test_comparison …]

They are made like tests of windows, see tests/harness.py. The footage is rendered by POV-Ray (the Debian package
povray) the first time, which takes some minutes, and stays in build/footage.
"""

import math
import subprocess
import sys
import time
from pathlib import Path

here = Path(__file__).resolve().parent
sys.path.insert(0, str(here.parent.parent / "tests"))
from harness import InstallerWindowTest, ViewTest, main, programs, wait_for

footage = programs.parent / "footage"


def shot(version):
    """The first frame of one of the shot's two versions."""
    folder = footage / f"train_v0{version}"
    if not folder.exists():
        unfinished = footage / "unfinished"
        unfinished.mkdir(parents=True, exist_ok=True)
        subprocess.run(["povray", f"+I{here / 'shot.pov'}", "+W1280", "+H720", "+A0.2", "-D", "-GA", "+FE",
                        f"Declare=Evening={version - 1}", "+KFI1001", "+KFF1024", f"+O{unfinished}/frame"], check=True)
        for frame in unfinished.glob("*.exr"):
            frame.rename(unfinished / frame.name.replace("frame", folder.name + "."))
        unfinished.rename(folder)
    return folder / f"{folder.name}.1001.exr"


def save(window, name):
    """Once nothing moves any more. Without the finest shades they are small enough for the repository."""
    seen = [None]
    def rests():
        time.sleep(1)
        seen.append(window.picture().ppm)
        return seen[-1] == seen[-2]
    wait_for(rests, "picture at rest")
    subprocess.run(["convert", "ppm:-", "-strip", "+dither", "-posterize", "52", "-define", "png:compression-level=9",
                    "-define", "png:compression-filter=5", str(here / name)], input=seen[-1], check=True)


class Player(ViewTest):
    def open(self, *words):
        self.start(*words, "--window_size=1320,830", "--fps=24", "--automatic_preload=1")
        self.window.tool("xdotool windowactivate --sync WINDOW")

    def paint(self, points):
        """One stroke through these points of the view, slowly enough that the player sees them all."""
        moves = [f"mousemove --window WINDOW {round(x)} {round(y) + self.top} sleep 0.05" for x, y in points]
        self.window.tool(f"xdotool {moves[0]} mousedown 1 {' '.join(moves[1:])} mouseup 1")

    def test_player(self):
        """A review: somebody has drawn on the picture, and written why."""
        self.open(shot(2), "--mask_size=layer", "--reset_pan_and_zoom", "--frame=9", "--new_brush_layer",
                  "--brush_size=5", "--brush_color=255,255,255")
        self.paint((672 + 62 * math.cos(a / 8), 172 + 50 * math.sin(a / 8)) for a in range(54))
        self.tell("--new_text_layer=320,60,24", "--text=More smoke here", "--text_size=28", "--position=340,-260")
        save(self.window, "player.png")

    def test_comparison(self):
        self.open(shot(1), shot(2), "--mask_size=layer", "--reset_pan_and_zoom", "--frame=12", "--pp_visible=0",
                  "--enable_ab_horizontal_wipe")
        save(self.window, "comparison.png")

    def test_layer(self):
        """A graded layer over another one, with the handles that move it."""
        self.open(shot(1), "--mask_size=layer", "--reset_pan_and_zoom", "--frame=12", shot(2), "--scale=45",
                  "--position=-330,-170", "--exposure=0.5", "--saturation=-20")
        panel_scroll_bar = "1307 400"
        self.window.tool(f"xdotool mousemove --window WINDOW {panel_scroll_bar} click --repeat 3 --delay 50 5")
        self.window.tool("xdotool mousemove --window WINDOW 280 220 keydown Shift_L")
        save(self.window, "layer.png")
        self.window.tool("xdotool keyup Shift_L")


class Installer(InstallerWindowTest):
    def test_installer(self):
        program = self.start_installer(installer=programs.parent / "sample_products/a")
        page = 760, 520  # smaller ones only say that it is starting
        window = wait_for(lambda: (found := program.window()).size == page and found, "first page")
        next_page, licence = (670, 477), (264, 386)
        for place in next_page, licence, next_page:
            time.sleep(1)
            window.click(*place)
        save(window, "installer.png")


if __name__ == "__main__":
    main()
