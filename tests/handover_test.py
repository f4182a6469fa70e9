"""A second start hands its words to the running player."""

from harness import PlayerTest, ViewTest, main, programs, wait_for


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

    def test_nobody_is_there(self):
        done = self.run_player("--attach", "frame.png")
        self.assertEqual((done.returncode, done.stdout), (1, ""))
        self.assertIn("no running player", done.stderr)


if __name__ == "__main__":
    main()
