"""Editing a composition by name, and taking the last edit back."""

import subprocess

from harness import PlayerTest, main

TEXT = "--new_text_layer=8,8,25"


class Editing(PlayerTest):
    def prints(self, words, *out, err=""):
        done = self.run_player("--transient", *words, "--exit")
        self.assertEqual((done.stdout.splitlines(), done.stderr), (list(out), err), words)

    def test_layers_are_edited_by_name(self):
        begins = "--print=%{1..-1:begin} %{timeline}"
        ten_frames = ["--new_text_layer=8,8,10"] * 3
        where = "--print=%{position}"
        two = ["--new_text_layer=8,8,40", "--new_text_layer=8,8,60", "--time=50", "--layer_select_all"]
        cases = [
            ([TEXT, *["--layer_move_right"] * 2, where, "--undo", where, "--undo", where], "2,0", "1,0", "2,0"),
            ([*[TEXT] * 5, "--selection=2,4", "--layer_delete_selected", "--print=%{layer_count} %{selection}",
              *["--undo"] * 2, "--print=%{1..-1:name} %{selection}"],
             "3 2", "Text 5,Text 4,Text 3,Text 2,Text 1 2,4"),
            ([*[TEXT] * 5, "--selection=2,4", "--layer_duplicate", "--print=%{1..-1:name} %{selection}"],
             "Text 5,Text 4,Text 3,Text 2,Text 4',Text 2',Text 1 2,4"),
            (["--new_adjustment_layer=8,8,40", "--begin=10", "--time=30", "--layer_duplicate_and_split",
              "--print=%{1..2:in_point} %{1..2:out_point}"], "20,0 40,20"),
            ([*two, "--layer_align_end", begins, "--undo", begins], "-10,10 60", "0,0 60"),
            ([*ten_frames, "--layer_select_all", "--layer_position_after", begins, "--undo", begins],
             "20,10,0 30", "0,0,0 10"),
            # The layer that was aligned is no more: the next one in its place stays where it is.
            (["--new_text_layer=8,8,50", "--time=30", "--layer_align_begin", "--layer_delete_all",
              "--new_text_layer=8,8,50", "--begin=30", "--undo", "--print=%{begin}"], "30"),
            (["--new_adjustment_layer=101,8,25", "--layer_half_width_left", where, "--layer_half_height_down", where,
              "--reset_layer_position", where, "--undo", where], "-50,0", "-50,4", "0,0", "-50,4"),
            ([TEXT, "--time=7", "--layer_go_to_end", "--print=%{time}", "--time=7", "--layer_set_in_at_current",
              "--layer_shift_left", "--layer_go_to_in", "--print=%{time}", "--layer_resize_to_timeline",
              "--print=%{begin} %{in_point} %{out_point}"], "25", "6", "0 0 25"),
            ([TEXT, "--layer_flip_x", "--layer_toggle_visible", "--print=%{flip_x} %{flip_y} %{opacity}",
              "--layer_flip_x", "--layer_toggle_visible", "--print=%{flip_x} %{flip_y} %{opacity}"], "1 0 0", "0 0 100"),
            # Without a layer to work on, nothing happens.
            (["--layer_delete_selected", "--layer_move_left", "--layer_flip_x", "--layer_next_version", "--undo",
              "--layer_align_end", "--layer_duplicate_and_split", "--layer_rescan_sequence", "--layer_select_last",
              "--layer_position_after", "--clear_canvas", "--print=%{layer_count}"], "0"),
        ]
        for words, *out in cases:
            self.prints(words, *out)

    def test_versions_go_round(self):
        for version in "123":
            self.file(f"a_v00{version}.png", "convert -size 8x8 xc:red")
        self.prints(["a_v003.png", "--still_image", "--layer_next_version", "--print=%{version}",
                     "--layer_previous_version", "--layer_previous_version", "--print=%{version} %{name}",
                     "--layer_replace_with_next", "--layer_replace_with_next", "--print=%{name}"],
                    "v001", "v002 a_v002.png", "a_v001.png")

    def test_deleted_layers_come_back_as_they_were(self):
        self.file("still.png", "convert -size 40x30 gradient:red-blue")
        self.file("b.%02d.png", "convert -size 40x30 xc:red xc:green xc:blue gradient:red-blue")
        place = ["--position=7,-3", "--begin=1", "--in_point=1", "--opacity=50", "--time=2.5"]
        sources = {"still": ["still.png", "--still_image"], "sequence": ["b.00.png"], "text": ["--new_text_layer=60,20,9"]}
        for name, words in sources.items():
            self.prints(["--mask_size=80,60", *words, *place, f"--save_mask_as_image={name}1.png", "--layer_delete_selected",
                         f"--save_mask_as_image={name}2.png", "--undo", f"--save_mask_as_image={name}3.png"])
            pixels = [subprocess.run(["convert", f"{name}{i}.png", "rgba:-"], cwd=self.folder, check=True,
                                     capture_output=True).stdout for i in (1, 2, 3)]
            self.assertEqual(pixels[0], pixels[2], name)
            self.assertNotEqual(pixels[0], pixels[1], name)

    def test_cut_layers_come_back_with_their_pictures(self):
        self.file("still.png", "convert -size 40x30 gradient:red-blue")
        self.prints(["--mask_size=40,30", "still.png", "--still_image", "--embed_layer", "--save_mask_as_image=1.png",
                     "--clipboard_copy_layer", "--layer_delete_selected", "--clipboard_paste", "--save_mask_as_image=2.png"])
        self.assertEqual(*((self.folder / name).read_bytes() for name in ("1.png", "2.png")))

    def test_a_grade_goes_to_all_selected_layers(self):
        self.prints([TEXT, "--exposure=2", "--clipboard_copy_cc", TEXT, TEXT, "--selection=1,2", "--clipboard_paste",
                     "--print=%{1..-1:exposure} %{selection}"], "2,2,2 1,2")

    def test_there_are_no_cameras(self):
        self.prints(["--new_video_layer=x"], err='"--new_video_layer=x": Invalid option\n')


if __name__ == "__main__":
    main()
