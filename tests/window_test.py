"""What the window shows, and how it answers mouse and keys."""

from harness import PlayerTest, main, wait_for


class Shows(PlayerTest):
    def test_a_file_from_the_command_line(self):
        frame = self.file("frame.png", "convert -size 320x200 xc:rgb(200,100,50)")
        pictures = []
        for words in ([], ["--enable_cpu_render"]):
            window = self.start_player("--transient", "--pp_visible=0", frame, *words,
                                       LIBGL_ALWAYS_SOFTWARE="1").window()
            wait_for(lambda: window.picture().pixel(680, 400) == (200, 100, 50), "picture")
            pictures.append(window.picture())
        self.assertEqual(pictures[0].rgb, pictures[1].rgb, "with OpenGL and without")


if __name__ == "__main__":
    main()
