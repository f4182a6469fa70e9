"""The command language, as scripts on a render node use it."""

import os
import subprocess
from pathlib import Path

from harness import PlayerTest, main, programs

# What commands do that need no argument: words that make room for it, a field, and its values before and after. There
# are two layers, a picture and behind it a sequence, and the first one is selected.
effects = {
    "channel_a": "view_type rgb alpha",
    "channel_b": "view_type rgb b_grayscale",
    "channel_g": "view_type rgb g_grayscale",
    "channel_r": "view_type rgb r_grayscale",
    "channel_l": "view_type rgb luma",
    "channel_b_mode": "view_type rgb b_grayscale",
    "channel_g_mode": "view_type rgb g_grayscale",
    "channel_r_mode": "view_type rgb r_grayscale",
    "increase_zoom_factor": "zoom 100 200",
    "decrease_zoom_factor": "zoom 100 50",
    "reset_zoom_factor": "--zoom=200 zoom 200 100",
    "reset_pan_position": "--pan=3,4 pan 3,4 0,0",
    "reset_pan_and_zoom": "--pan=3,4 pan 3,4 0,0",
    "fit_to_mask": "zoom 100 1125",
    "toggle_grid": "grid 0 1",
    "toggle_mask": "mask_type none transparent",
    "toggle_timeline": "timeline_visible 1 0",
    "toggle_infobar": "infobar_visible 1 0",
    "toggle_property_panel": "pp_visible 1 0",
    "toggle_pv_pixel_info": "pv_tooltip_enabled 1 0",
    "switch_stereo_views": "switch_stereo_views 0 1",
    "toggle_automatic_preload": "automatic_preload 1 0",
    "toggle_disable_caching_globally": "global:disable_caching 0 1",
    "toggle_continue_playback_after_drag": "continue_playback_after_drag 0 1",
    "http_start": "http_active 0 1",
    "http_stop": "--http_start http_active 1 0",
    "http_toggle": "http_active 0 1",

    "play_forward": "playing_forward 0 1",
    "play_backward": "playing_backward 0 1",
    "toggle_pause": "playing 0 1",
    "reverse_playback_direction": "--playing_forward=1 playing_backward 0 1",
    "toggle_repeat": "repeat_type loop none",
    "increase_fps": "fps 25 26",
    "decrease_fps": "fps 25 24",
    "first_frame": "time 10 5",
    "last_frame": "time 10 50",
    "next_frame": "time 10 11",
    "prev_frame": "time 10 9",
    "workarea_set_begin": "wa_begin 5 10",
    "workarea_set_end": "wa_end 50 10",
    "workarea_set_to_selection": "wa_end 50 20",
    "timeline_fit_all_layers": "timeline 60 40",
    "timeline_trim_to_workarea": "timeline 60 45",

    "new_composition": "layer_count 2 0",
    "new_adjustment_layer": "selected:type image adjustment",
    "new_brush_layer": "selected:type image brush",
    "new_brush_sequence_layer": "selected:type image brush_sequence",
    "undo": "--layer_move_left position -1,0 0,0",
    "layer_delete_selected": "layer_count 2 1",
    "layer_delete_all": "layer_count 2 0",
    "layer_duplicate": "layer_count 2 3",
    "layer_duplicate_and_split": "layer_count 2 3",
    "layer_select_up": "--selection=2 selection 2 1",
    "layer_select_down": "selection 1 2",
    "layer_select_first": "--selection=2 selection 2 1",
    "layer_select_last": "selection 1 2",
    "layer_select_all": "selection 1 1,2",
    "layer_select_none": "selected 1 0",
    "layer_select_group": "--1,2:group_id=7,7 selection 1 1,2",
    "layer_assign_group": "--selection=1,2 2:group_id 0 100",
    "layer_move_selected_up": "--selection=2 selection 2 1",
    "layer_move_selected_down": "selection 1 2",

    "layer_go_to_begin": "time 10 0",
    "layer_go_to_end": "time 10 20",
    "layer_go_to_in": "--in_point=2 time 10 2",
    "layer_go_to_out": "--out_point=8 time 10 8",
    "layer_align_begin": "begin 0 10",
    "layer_align_end": "begin 0 -10",
    "layer_align_in": "--in_point=2 begin 0 8",
    "layer_align_out": "--out_point=8 begin 0 2",
    "layer_shift_left": "begin 0 -1",
    "layer_shift_right": "begin 0 1",
    "layer_set_in_at_current": "in_point 0 10",
    "layer_set_out_at_current": "out_point 20 10",
    "layer_position_after": "begin 0 40",
    "layer_resize_to_timeline": "length 20 60",
    "layer_resize_to_workarea": "begin 0 5",

    "layer_move_left": "position 0,0 -1,0",
    "layer_move_right": "position 0,0 1,0",
    "layer_move_up": "position 0,0 0,-1",
    "layer_move_down": "position 0,0 0,1",
    "layer_half_width_left": "position 0,0 -16,0",
    "layer_half_width_right": "position 0,0 16,0",
    "layer_half_height_up": "position 0,0 0,-8",
    "layer_half_height_down": "position 0,0 0,8",
    "reset_layer_position": "--position=5,6 position 5,6 0,0",
    "layer_flip_x": "flip_x 0 1",
    "layer_flip_y": "flip_y 0 1",
    "layer_toggle_visible": "opacity 100 0",
    "layer_toggle_crop": "crop none 0,0,32,16",
    "layer_toggle_difference": "blend normal difference",
    "layer_toggle_disable_cc": "disable_cc 0 1",
    "layer_toggle_autoupdate": "auto_update 0 1",
    "layer_toggle_disablecache": "disable_caching 0 1",
    "layer_resize_to_mask": "--new_text_layer=8,8,1 dimensions 8,8 960,540",

    "layer_next_version": "version v001 v002",
    "layer_previous_version": "version v001 v002",
    "layer_replace_with_next": "name s_v001.png s_v002.png",
    "layer_replace_with_previous": "name s_v001.png parts.exr",
    "layer_rescan_sequence": "--selection=2 --save_frame_as=f.0041.png selected:frames 40 41",
    "layer_scan_for_new_versions": "--save_frame_as=s_v003.png selected:versions v001,v002 v001,v002,v003",
    "embed_layer": "selected:type image clipboard_image",
    "expand_into_layers": "parts.exr layer_count 3 4",
    "add_other_stereo_view": "t_left.png --still_image layer_count 3 4",

    "clipboard_paste": "--clipboard_copy_frame layer_count 2 3",
    "clipboard_paste_image": "--clipboard_copy_mask layer_count 2 3",
    "clipboard_paste_frame": "--clipboard_copy_layer layer_count 2 3",
    "clipboard_paste_jivcmd": "--exposure=2 --clipboard_copy_cc --exposure=0 exposure 0 2",
}
with_dialogs = """add_layer execute_cmdfile export_composition_as help_about layer_replace_with new_text_layer
    open_composition save_composition_as save_frame_as save_layer_as save_mask_as_image save_mask_as_sequence
    save_screen_as"""
# Their work is to be seen elsewhere: in files, in other programs, in the window or in the frame cache.
without_field = """cache_clear cache_stop_preload clear_canvas clipboard_copy_cc clipboard_copy_frame
    clipboard_copy_layer clipboard_copy_layer_as_nk clipboard_copy_mask clipboard_copy_screen enable_ab_horizontal_wipe
    enable_ab_vertical_wipe enable_abcd_wipe exit launch_new_instance layer_preload_into_cache layer_remove_from_cache
    layer_update_frame layer_update_modified layer_watch_sequence locate_in_explorer mail_frame_as_jpeg
    mail_frame_as_png mail_mask_as_jpeg mail_mask_as_png mail_screen_as_jpeg mail_screen_as_png open_containing_folder
    preload_all_layers print_commands print_fields resize_window_to_fit reveal_in_finder save_composition toggle_ab_wipe
    toggle_fullscreen toggle_layer_stack toggle_metadata_viewer toggle_vsync transient update_all_layers"""
# The first ones count when the program starts; there are no external devices.
without_effect = "attach attach_nf enable_cpu_render try_existing_window use_existing_window toggle_ext_device"


class Commands(PlayerTest):
    maxDiff = None

    def run_words(self, *words, status=0, **environment):
        """What the words print, line by line: on standard output, and on standard error."""
        done = self.run_player("--transient", *words, "--exit", **environment)
        self.assertEqual(done.returncode, status, done)
        return done.stdout.splitlines(), done.stderr.splitlines()

    def prints(self, *words, out=(), err=(), **options):
        self.assertEqual(self.run_words(*words, **options), (list(out), list(err)), words)

    def test_fields_are_set_and_printed(self):
        set_them = ["--zoom=150", "--fps=29.97", "--back_color=50,50,50", "--mask_size=8,8"]
        fields = ["--print_field=global:" + name for name in ("zoom", "fps", "back_color", "mask_size")]
        expected = ["global:zoom=150", "global:fps=29.97", "global:back_color=dark_grey", "global:mask_size=960,540"]
        self.prints(*set_them, *fields, out=expected)

        locales = self.folder / "locales"
        locales.mkdir()
        subprocess.run(["localedef", "-i", "de_DE", "-f", "UTF-8", locales / "de_DE.UTF-8"], check=True)
        self.prints(*set_them, *fields, out=expected, LANG="de_DE.UTF-8", LC_ALL="de_DE.UTF-8", LOCPATH=str(locales))

    def test_workspaces(self):
        shown = "--print=%{pp_visible} %{infobar_visible}"
        self.prints("--playback-workspace", shown, "--pp_visible=1", shown, "--save_composition_as=a.zplcomp",
                    "--classic-workspace", shown, out=["0 0", "0 0", "1 1"])
        self.prints("--open_composition=a.zplcomp", shown, out=["1 1"])

    def test_expressions_and_references(self):
        self.prints("--zoom=7/2*10", "--print=%{zoom}", "--zoom+=5", "--print=%%{zoom} %%%{global:zoom} 50%%",
                    "--var:name=zoom", "--print=%{global:%{var:name}}",
                    out=["30", "%{zoom} %35 50%%", "35"])
        self.prints("--var:list=a,{b,c},d", "--print=%{var:list[1]}", "--var:list[0]=x,y", "--print=%{var:list}",
                    out=["b,c", "{x,y},{b,c},d"])
        out, _ = self.run_words("--var:a=1", "--print_fields=var", "--var:zoom=2", "--print_field=zoom", "--print_fields")
        self.assertEqual(out[:3], ["var:a=1", "global:zoom=100", "var:zoom=2"])
        self.assertIn(f"env:HOME={self.folder}", out[3:])
        self.prints("--expand_env_vars=1", "--print=%HOME% %{zoom}", "--expand_env_vars=0", "--print=%HOME% %{zoom}",
                    out=[f"{self.folder} %{{zoom}}", "%HOME% 100"])

    def test_mistakes_are_told(self):
        deep = "%{" * 200
        cases = {
            "--nonsense": ['"--nonsense": Invalid option'],
            "--nonsense=1": ['"--nonsense=1": Invalid option'],
            "--transient=2": ['"--transient=2": Invalid option'],
            "--window_size=800x600": ['"--window_size=800x600": Invalid option'],
            "--print=%{nothing}": ['"%{nothing}": Invalid field'],
            "--print=%{var:nothing": ['"%{var:nothing": Missing field closing bracket', '"%{var:nothing}": Invalid field'],
            f"--print={deep}": [f'"{deep}": Missing field closing bracket', f'"{deep}}}": Invalid field'],
            "--print_field=nothing": ['"nothing": Invalid field'],
            "--print_fields=nothing": ['"--print_fields=nothing": Invalid option'],
            "--nothing[0]=1": ["'global:nothing': invalid field", '"--nothing[0]=1": Invalid option'],
            "--var:a[5]=1": ["'x,y': invalid index 5", '"--var:a[5]=1": Invalid option'],
            "--zoom=1/0": ["'1/0': division by zero", 'Invalid value "1/0" for global field "zoom"'],
            "--test_eq=t,{x,y},{x,y}": [],
            "--test_eq=t,%{zoom},7": ["Test 't' failed: '100' != '7'"],
            "--test_eq=a,{x,y},x,y": ["'a,{x,y},x,y': invalid argument for --test_eq"],
            "nothing.mov": [f'"{self.folder}/nothing.mov": Open error: No such file or directory'],
            "--stdout=/nowhere/x": ['"/nowhere/x": Create error 2 (0x00000002): No such file or directory'],
        }
        self.assertEqual(self.run_words("--var:a=x,y", *cases, status=1)[1], sum(cases.values(), []))

    def test_layers(self):
        self.prints(*["--new_text_layer=100,100,25"] * 3, "--selection=1..-1!2", "--1,3:opacity=10,20",
                    "--print_field=global:selection", "--print_field=1..3:opacity", "--layer_align_to_mask=left",
                    out=["global:selection=1,3", "1..3:opacity=10,100,20"],
                    err=['"--layer_align_to_mask=left": Option requires a selected layer'])
        self.prints("--mask_size=1920,1080", "--new_adjustment_layer=100,50,25", "--layer_align_to_mask=right,-4",
                    "--print=%{selected:position}", "--layer_align_to_mask=bottom", "--print=%{position}",
                    "--layer_align_to_mask=centre", "--new_text_layer=640,0,25", "--new_brush_layer=100000,100000,1",
                    out=["906,0", "906,515"],
                    err=[f'"--{word}": Invalid option' for word in (
                        "layer_align_to_mask=centre", "new_text_layer=640,0,25", "new_brush_layer=100000,100000,1")])

    def test_files_become_layers(self):
        self.file("a.%04d.png", "convert -size 8x8 xc:red xc:red xc:red xc:red -scene 1")
        frames = [f"a.{i:04}.png" for i in range(1, 5)]
        cases = {  # what is opened: layers, length and current time
            (frames[2],): "1 4 2",
            (frames[2], "--still_image"): "1 25 0",
            (frames[2], "--range=2-3"): "1 2 0",
            ("a.#.png", "--fcheck", "--range=1-8"): "1 8 0",
            (frames[2], "--force_sequence"): "1 4 0",
            (".",): "1 4 0",
            (frames[0], frames[1]): "2 4 0",
            tuple(frames): "1 4 0",  # as a shell writes a.*.png
            (*frames, "--range=1-2"): "1 2 0",
        }
        for words, expected in cases.items():
            self.prints(*words, "--print=%{layer_count} %{1:length} %{time}", out=[expected])
        self.file("only.0007.png", "convert -size 8x8 xc:red")
        for name, told in ("only", []), ("coming", ["io::open_error: No such file or directory"]):
            self.prints(f"{name}.0007.png", "--force_sequence",  # the first frame of a running render
                        "--print=%{selected:type} %{selected:frames} %{length} %{selected:name}",
                        out=[f"sequence 1 1 {name}.####.png"],
                        err=[f'"{self.folder}/{name}.0007.png": {text}' for text in told])
        self.file("still.png", "convert -size 8x8 xc:red")
        self.prints("still.png", "--range=1-5", frames[0], "--range=x", "still.png", "--force_sequence", status=1,
                    err=[f'"--{word}": Invalid option' for word in ("range=1-5", "range=x", "force_sequence")])
        self.prints(frames[0], "--range=1..3", "--print=%{length}", status=1, out=["1"],
                    err=['"--range=1..3": Invalid option'])
        self.prints(frames[0], "--still_image", "--opacity=50", f"--layer_replace_with={frames[1]}",
                    "--print=%{1:path} %{1:frames} %{opacity}", f"--layer_replace_with_image={frames[2]}",
                    "--print=%{1:path} %{1:frames}",
                    out=[f"{self.folder}/{frames[0]} 4 50", f"{self.folder}/{frames[2]} 1"])

    def test_the_mask_is_saved_with_all_layers_in_it(self):
        self.file("a.png", "convert -size 100x50 xc:rgb(200,100,50)")
        self.prints("a.png", "--mask_size=320,200", "--position=110,0", "--new_text_layer=8,8,1", "--selected:text=",
                    "--save_mask_as_image=mask.png")
        box = subprocess.run(["convert", "mask.png", "-format", "%wx%h %@ %[pixel:p{300,100}]", "info:"],
                             cwd=self.folder, capture_output=True, text=True).stdout
        self.assertEqual(box, "320x200 100x50+220+75 srgba(200,100,50,1)")

    def test_a_file_that_fails_is_the_exit_status(self):
        picture = self.file("a.png", "convert -size 8x8 xc:red")
        cases = {
            (picture, "--save_frame_as=b.png"): (0, ""),
            (picture, "--save_frame_as=none/b.png", "--print=1"):
                (1, '"none/b.png": io::open_error: No such file or directory\n'),
            (picture, "--save_frame_as=b.txt"): (1, '"b.txt": io::invalid_format: Unrecognized file type\n'),
            (picture, "none.mov", "--save_frame_as=b.png"):
                (1, f'"{self.folder}/none.mov": Open error: No such file or directory\n'
                    '"--save_frame_as=b.png": Option requires a selected layer\n'),
            ("--save_frame_as=b.png",): (1, '"--save_frame_as=b.png": Option requires a selected layer\n'),
            ("--new_adjustment_layer=8,8,1", "--save_frame_as=b.png"):
                (1, '"--save_frame_as=b.png": There is no frame to save\n'),
            (self.file("s.1.png", "convert -size 8x8 xc:red").replace("s.1.", "s.2."), "--save_frame_as=b.png"):
                (1, f'"{self.folder}/s.2.png": Open error: No such file or directory\n'
                    '"--save_frame_as=b.png": There is no frame to save\n'),
            tuple(f"s.{number}.png" for number in (1, 2, 3)):
                (1, "".join(f'"{self.folder}/s.{number}.png": Open error: No such file or directory\n' for number in (2, 3))),
        }
        for words, expected in cases.items():
            done = self.run_player(*words, "--exit")
            self.assertEqual((done.returncode, done.stderr), expected, words)

    def test_whatever_names_a_file_fails_with_it(self):
        picture = self.file("a_v1.png", "convert -size 8x8 xc:red")
        gone = self.file("gone.png", "convert -size 8x8 xc:red")
        self.run_player(gone, picture, "--save_composition_as=c.zplcomp", "--exit")
        Path(gone).unlink()
        (self.folder / "bad.png").write_text("no picture")
        words = """none.zplcmd --cmdfile=none --lookup_table=none.cube --1:lookup_table=none.cube --version=v2
            --layer_replace_with= --layer_replace_with=none.png --layer_replace_with=none.mov --open_composition=
            --save_composition_as= --save_composition_as=a_v1.png --save_composition_as=b.mov,avc1
            --save_composition --export_composition_as=x.xyz --print=%{env:NONE} --print=%{7:name}
            --stdout=none/x --stdout=/dev/full --clipboard_copy_screen --mail_screen_as_png
            --open_composition=c.zplcomp bad.png""".split()
        for word in words:
            done = self.run_player(picture, word, "--print=1", "--save_mask_as_image=b.png", "--exit")
            self.assertEqual((done.returncode, bool(done.stderr)), (1, True), (word, done))

    def test_a_composition_replaces_no_other_file(self):
        for name in "film.mp4", "page.xml", "any.zplcomp", "new.xml", "new":
            (self.folder / name).write_text("" if "new" in name else "<p>precious</p>")
        for name in "film.mp4", "page.xml", "any.zplcomp", "new.xml", "new", "new.xml", "new":
            done = self.run_player(f"--save_composition_as={name}", "--exit")
            stays = name in ("film.mp4", "page.xml")
            self.assertEqual((done.returncode, b"precious" in (self.folder / name).read_bytes()), (stays, stays), done)

    def test_an_empty_word_is_no_file(self):
        picture = self.file("a.png", "convert -size 8x8 xc:red")
        for words, status in (([""], 1), (["", picture], 0), ([picture, ""], 0), ([], 0)):
            done = self.run_player(*words, "--save_mask_as_image=b.png", "--exit")
            self.assertEqual((done.returncode, bool(done.stderr)), (status, status == 1), (words, done))

    def test_a_frame_opens_where_its_folder_cannot_be_listed(self):
        frame = self.file("a.0001.png", "convert -size 8x8 xc:red")
        self.folder.chmod(0o300)
        as_anybody = [] if os.geteuid() else ["setpriv", "--bounding-set=-dac_override,-dac_read_search"]
        done = self.run_program(*as_anybody, programs / "zantorplayer", frame, "--print=%{selected:name}", "--exit")
        self.folder.chmod(0o700)
        self.assertEqual((done.returncode, done.stdout), (0, "a.0001.png\n"), done)

    def test_a_composition_comes_first(self):
        self.run_words("--save_composition_as=c.zplcomp")
        self.assertEqual(self.run_player("c.zplcomp", "--fps=24", "--exit").returncode, 0)
        self.prints("--fps=24", "c.zplcomp", status=1,
                    err=['"c.zplcomp": A composition has to come first, before all other words'])

    def test_exit_ends_the_command_line(self):
        done = self.run_player("--print=1", "--exit", "--print=2")
        self.assertEqual((done.returncode, done.stdout, done.stderr), (0, "1\n", ""))

    def test_command_files(self):
        (self.folder / "a.zplcmd").write_text("\ufeff// a note\r\n--print=1 a.zplcmd\r\n\r\n--print=\"2 3\"\n")
        self.prints("a.zplcmd", "--print=4", status=1, out=["1", "2 3", "4"],
                    err=[f'"{self.folder}/a.zplcmd": File includes itself'])
        (self.folder / "b.zplcmd").write_text("--exit --print=1")
        self.prints("--cmdfile=b.zplcmd", "--print=2")
        self.prints("none.zplcmd", status=1, err=[f'"{self.folder}/none.zplcmd": Open error'])

    def test_streams_go_to_files(self):
        self.prints("--print=1", "--stdout=out.txt", "--stderr=err.txt", "--print=2", "--nonsense", out=["1"])
        self.assertEqual((self.folder / "out.txt").read_text(), "2\n")
        self.assertEqual((self.folder / "err.txt").read_text(), '"--nonsense": Invalid option\n')

    def test_all_commands_are_listed(self):
        lines, _ = self.run_words("--print_commands")
        self.assertEqual(lines[lines.index("--window_size=W,H"):][:4],
                         ["--window_size=W,H", "", "  Set window size to W,H", ""])

    def test_commands_do_what_they_say(self):
        out, _ = self.run_words("--print_commands")
        names = [line[2:].split(" (")[0] for line in out if line.startswith("--")]
        names = [name for name in names if "=" not in name]
        others = f"{with_dialogs} {without_field} {without_effect}".split()
        self.assertEqual(sorted(names), sorted([*effects, *others]))

        for name in "s_v001.png", "s_v002.png", "t_left.png", "t_right.png":
            self.file(name, "convert -size 32x16 xc:red")
        self.file("f.%04d.png", "convert -size 64x48 xc:red -duplicate 39 -scene 1")
        part = "--create 8x8 3 --chnames {0}.R,{0}.G,{0}.B"
        self.file("parts.exr", f"oiiotool {part.format('a')} {part.format('b')} --chappend -o")

        words, expected = [], []
        for name, effect in effects.items():
            *before, field, old, new = effect.split()
            show = f'"--print={name}: %{{{field}}}"'
            words += ["--new_composition", "--view_type=rgb", "--playing_forward=1", "--playing=0", "--http_active=0",
                      "f.0001.png", "s_v001.png", "--still_image", "--length=20", "--timeline=60", "--wa_begin=5",
                      "--wa_end=50", "--time=10", *before, show, f"--{name}", show]
            expected += [f"{name}: {old}", f"{name}: {new}"]
        (self.folder / "all.zplcmd").write_text("\n".join(words))  # there "--attach" means nothing
        self.prints("all.zplcmd", out=expected)


if __name__ == "__main__":
    main()
