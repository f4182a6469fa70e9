"""Products that are installed and removed again: their files go, old files return, nothing else is touched."""

import fcntl
import os
import re
import shlex
import signal
import subprocess
import unittest

from harness import main, programs, wait_for
from product import ProductTest, removed, removed_with_errors, success


class Installation(ProductTest):
    def test_two_products_side_by_side(self):
        packed = self.pack("<FN Dest='[DIR]/sub'>a</FN><FN Dest='[DIR]'>empty</FN>", {"a": b"\0" * 100000, "empty": ""})
        done = self.install(packed)
        self.assertEqual((done.stdout, done.returncode), (success, 0))
        self.assertEqual((self.place / "sub/a").read_bytes(), b"\0" * 100000)
        self.assertEqual((self.place / "empty").read_bytes(), b"")
        self.assertTrue(os.access(self.place / "installer", os.X_OK))
        self.assertIn(["DIR", "2", f"{self.place}/"], self.log())
        self.assertEqual((self.place / "install.log").stat().st_mode & 0o777, 0o600)
        self.assertEqual((self.place / "install.backup").stat().st_mode & 0o777, 0o600)
        other = self.target / "V" / "Q"
        self.run_installer("-auto", f"-VARIABLE_DIR={other}", installer=packed)
        (self.place / "mine").write_text("kept")
        before = sorted(other.rglob("*"))
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((os.listdir(self.place), sorted(other.rglob("*"))), (["mine"], before))
        self.assertEqual(self.uninstall(place=other), removed)
        self.assertEqual(self.left(), ["V", "V/P", "V/P/mine"])

    def session(self, *names, start='. "$script"; . "$script"', **environment):
        """What these variables are in a shell inside another one, which reads the script twice, or after another start."""
        registry = self.folder / "registry"
        words = "; ".join(f'echo "${name}"' for name in names)
        environment = {"PATH": "/bin", "script": registry / "zantor-installer.sh",
                       "desktop": registry / "Xsession.d/10zantor-installer", **environment}
        done = subprocess.run(["/bin/sh", "-c", f"{start}; {words}"], env=environment, capture_output=True, text=True)
        return done.stdout.splitlines()

    def test_environment_variables_of_two_products(self):
        for name in ("tools", "tools2", "both"):
            (self.target / name).mkdir()
        desktop = self.folder / "registry/Xsession.d"
        desktop.mkdir(parents=True)
        places, note = {}, """/say "it's $(a)" `b`"""
        for name, changes in (("tools2", ""), ("tools", f"<Replace VarName='NOTE'>{note}</Replace>"
                                          "<Append VarName='LIST'>x;y</Append><Insert VarName='LIST'>z</Insert>")):
            places[name] = self.target / "V" / name
            packed = self.pack("", {}, changes=f"""<Environment>
              <Append VarName='PATH' IsPath='1'>{self.target}//{name}</Append>{changes}
              <Append VarName='PATH' IsPath='1' Condition="'1'=='2'">/no</Append></Environment>""")
            for _ in range(2):  # the second one finds everything there
                done = self.run_installer("-auto", f"-VARIABLE_DIR={places[name]}", installer=packed)
                self.assertEqual(done.stdout, success)
        self.assertIn(["ENV", "ADD", "PATH", f"{self.target}/tools"], self.log(places["tools"]))
        values = [f"/bin:{self.target}/tools2:{self.target}/tools", note, "z:x:y"]
        self.assertEqual(self.session("PATH", "NOTE", "LIST"), values)
        # Desktops whose sessions have no login shell. What users have set in theirs stays.
        self.assertEqual(self.session("PATH", "NOTE", "LIST", start='. "$desktop"', NOTE="machine's"), values)
        self.assertEqual(self.session("NOTE", "LIST", start='. "$script"; NOTE=mine; LIST=; . "$desktop"'), ["mine", ""])
        self.assertEqual(self.session("NOTE", "LIST", start='. "$desktop"', NOTE="mine", SHLVL="1"), ["mine", "z:x:y"])
        script = self.folder / "registry/zantor-installer.sh"
        text = script.read_text()
        for word, other in ("export", "if ["), ("\n[", "\nexit 0\n["), ("ZANTOR_ENVIRONMENT", "OLDER_INSTALLER"):
            script.write_text(text.replace(word, other))
            self.assertEqual(self.session("PATH", start='. "$desktop"'), ["/bin"])
        self.assertEqual(self.uninstall(place=places["tools"]), removed)
        self.assertEqual(self.session("PATH", "NOTE"), [f"/bin:{self.target}/tools2", ""])
        self.assertEqual(self.uninstall(place=places["tools2"]), removed)
        self.assertFalse((self.folder / "registry/zantor-installer.sh").exists())
        self.assertEqual(os.listdir(desktop), [])

    def test_environment_variables_that_the_machine_has(self):
        packed = self.pack("", {}, changes="""<Environment>
          <Append VarName='LD_LIBRARY_PATH'>/p/lib</Append><Append VarName='XDG_DATA_DIRS'>/p/share</Append>
          <Append VarName='PATH'>"/p"/last</Append><Insert VarName='PATH'>/p/2</Insert><Insert VarName='PATH'>/p/1</Insert>
          <Replace VarName='HOST'>/p</Replace></Environment>""")
        self.assertEqual(self.install(packed).stdout, success)
        names = "LD_LIBRARY_PATH", "XDG_DATA_DIRS", "PATH", "HOST"
        path = "/p/1:/p/2:/bin:/p/last"
        self.assertEqual(self.session(*names), ["/p/lib", "/usr/local/share:/usr/share:/p/share", path, "/p"])
        self.assertEqual(self.session(*names, LD_LIBRARY_PATH="/m", XDG_DATA_DIRS="/p/share:/m", HOST="/m"),
                         ["/m:/p/lib", "/p/share:/m", path, "/p"])
        self.assertEqual(self.uninstall(), removed)
        self.assertFalse((self.folder / "registry/machine.registry").exists())

    def test_products_installed_at_the_same_time(self):
        conf, ini = self.target / "host.conf", self.target / "app.ini"
        conf.write_text("a\n")
        numbers = range(8)
        for i in numbers:
            keys = "".join(f"<Add FileName='{ini}' Section='S{key}' Key='P{i}'>1</Add>" for key in range(5))
            packed = self.pack("<FN Dest='[DIR]'>lines</FN>", {"lines": f"1\na\n1\nline {i}\n"}, name=f"P{i}", changes=f"""
              <Environment><Append VarName='PATH'>/p{i}</Append></Environment><IniFiles>{keys}</IniFiles>
              <ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>
              <Installation><Cleanup><Add><File>/p{i}/cache</File></Add></Cleanup></Installation>""")
            packed.rename(self.folder / f"packed{i}")

        def together(command):
            running = [subprocess.Popen([*self.as_root, *command(i)], stdout=subprocess.DEVNULL, env=self.environment()) for i in numbers]
            self.assertEqual([process.wait(60) for process in running], [0] * len(running))

        together(lambda i: [self.folder / f"packed{i}", "-auto", f"-VARIABLE_DIR={self.target}/{i}"])
        self.assertEqual(ini.read_text().count("=1"), 40)
        self.assertEqual(conf.read_text().count("line"), 8)
        self.assertEqual(sorted(self.session("PATH")[0].split(":")), ["/bin", *(f"/p{i}" for i in numbers)])
        self.assertEqual((self.folder / "registry/ZantorGroup/zantor_installs_cleanup.log").read_text().count("cache"), 8)
        together(lambda i: [self.target / str(i) / "installer", "-auto", f"-uninstall={self.target}/{i}/install.log", f"-uninstallApp=P{i}"])
        self.assertEqual((conf.read_text(), ini.exists() and "=1" in ini.read_text()), ("a\n", False))
        self.assertFalse((self.folder / "registry/machine.registry").exists())

    def test_another_installer_was_stopped_half_way(self):
        """Who has waited for it once doesn't do so again."""
        self.assertEqual(self.install(self.pack("", {}, dialogs="<RegisterApplication Special='AutoNext'/>")).stdout, success)
        mark = (self.folder / "registry/zantor-installer.lock").read_text()
        for name in ("zantor-installer.lock", "machine.registry.lock"):
            lock = open(self.folder / "registry" / name)
            self.addCleanup(lock.close)
            fcntl.flock(lock, fcntl.LOCK_EX)
        self.assertEqual(self.uninstall(ZANTOR_STUCK_INSTALLER=mark), removed)
        self.assertEqual(self.left(), [])

    def test_ini_values_return(self):
        ini = self.target / "app.ini"
        old = "[Net]\r\nHost=" + "long\t" * 120 + "end\r\nPort=1\r\n"
        ini.write_bytes(old.encode())
        packed = self.pack("", {}, changes=f"""<IniFiles>
          <Add FileName='{ini}' Section='Net' Key='Host' BeforeKey='Port'>http://host/x</Add>
          <Add FileName='{ini}' Section='Net' Key='New' BeforeKey='Port'>1</Add>
          <Add FileName='{ini}' Section='Ours' Key='a'>1</Add><Add FileName='{self.target}/new.ini' Section='Ours' Key='a'>1</Add>
          <Add FileName='{self.target}/none/x.ini' Section='S' Key='K' IgnoreErrors='1'>1</Add></IniFiles>""")
        for _ in range(2):
            self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(ini.read_bytes(), b"[Net]\r\nHost=http://host/x\r\nNew=1\r\nPort=1\r\n[Ours]\r\na=1\r\n")
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((ini.read_bytes().decode(), self.left()), (old, ["app.ini"]))

    def test_lines_are_added_to_a_file_and_taken_back(self):
        """Those of the last group have no place there."""
        conf, groups = self.target / "host.conf", "2\nb\nc\n2\nnew 1\nnew 2\n1\nend\n1\nlast\n1\nnone\n1\nnever\n"
        old = b"a\r\nb\r\n" + b"x" * 3000 + b"\r\nb\r\nc\r\nd\r\nend"
        changes = f"<ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>"
        packed = self.pack("<FN Dest='[DIR]'>lines</FN>", {"lines": groups}, changes=changes)
        conf.write_bytes(old)
        for _ in range(2):
            self.assertEqual(self.install(packed).stdout, success)
        new = old.replace(b"c\r\nd", b"c\r\nnew 1\r\nnew 2\r\nd") + b"\r\nlast"
        self.assertEqual(conf.read_bytes(), new)
        conf.write_bytes(new.replace(b"new 2", b"mine"))
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(conf.read_bytes(), old.replace(b"c\r\nd", b"c\r\nnew 1\r\nmine\r\nd"))
        old += b"\r\nlast"  # as its owner has it, too
        conf.write_bytes(old)
        for text in (groups, groups.replace("2\nnew 1", "3\nnewer\nnew 1")):
            packed = self.pack("<FN Dest='[DIR]'>lines</FN>", {"lines": text}, changes=changes)
            self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(conf.read_bytes(), old)

    def test_a_plugin_goes_after_its_host(self):
        host = self.target / "host"
        host.mkdir()
        for name in ("host.conf", "host.ini"):
            (host / name).write_text("a\n")
        packed = self.pack("<FN Dest='[DIR]'>lines</FN>", {"lines": "1\na\n1\nb\n"}, changes=f"""
          <IniFiles><Add FileName='{host}/host.ini' Section='S' Key='K'>1</Add></IniFiles>
          <ModifyFiles><File Path='{host}/host.conf' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>
          <Shortcuts><Add Type='File' Dest='{host}' Target='/bin/echo'>P.desktop</Add></Shortcuts>""")
        self.assertEqual(self.install(packed).stdout, success)
        subprocess.run(["rm", "-r", host], check=True)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), [])

    def test_ports_of_the_firewall(self):
        packed = self.pack("", {}, changes="""<Firewall Condition="'1'=='2'"><Port Port='10'>Never</Port></Firewall><Firewall>
          <Port Port='22' Protocol='TCP'>SSH of P</Port><Port Port='8080'>Web</Port>
          <Port Port='9' Condition="'1'=='2'">Never</Port>
          <Application Target='[DIR]/installer'>P</Application></Firewall>""")
        off = "Firewall: Service is NOT switched on and no exceptions can be added!"
        done = self.run_installer("-gui=0", f"-VARIABLE_DIR={self.place}", installer=packed)
        self.assertIn(off, done.stdout)
        self.assertEqual(done.returncode, 0)
        self.assertNotIn("FIREWALL", str(self.log()))

        rules, path = self.firewall()
        others = "22/tcp (OpenSSH)  LIMIT IN  Anywhere\n8080/tcp  ALLOW IN  10.0.0.0/8\n"
        (self.folder / "rules.broken").write_text("8080/udp")
        rules.write_text(others)
        self.assertNotEqual(self.install(packed, **path).returncode, 0)
        self.assertEqual(rules.read_text(), others.replace("8080/tcp  ALLOW IN  10.0.0.0/8\n", ""))

        (self.folder / "rules.broken").write_text("")
        others = "22/tcp (OpenSSH)  LIMIT IN  Anywhere\n"
        for _ in range(2):
            done = self.install(packed, **path)
            self.assertEqual(done.stdout, success)
            self.assertNotIn("NOT switched on", done.stderr)
            self.assertIn("no exceptions for applications, only for ports", done.stderr)
        self.assertIn("8080/tcp  ALLOW IN  Anywhere  # Web TCP\n8080/udp  ALLOW IN  Anywhere  # Web UDP\n", rules.read_text())
        self.assertEqual([line[1:] for line in self.log() if line[0] == "FIREWALL"], [["PORT", "22", "", "SSH of P"], ["PORT", "8080", "TCP;UDP", "Web"]])
        others += "8080/udp  ALLOW IN  Anywhere  # Somebody else's\n"
        rules.write_text(rules.read_text().replace("Web UDP", "Somebody else's"))
        self.assertEqual(self.uninstall(**path), removed)
        self.assertEqual(rules.read_text(), others)

    def test_speaks_of_misspelt_options(self):
        packed = self.pack("", {}, values="<Value Name='BACKUPS' DataType='cmdlinearg'/>")
        told = "-cofigFile: there is no such option. Is -configFile meant?\n"
        self.assertEqual(self.install(packed, "-cofigFile=x", "-backups=1", "-pin=1", "-quiet").stderr, told)

    def test_without_its_folder_a_path_is_no_place(self):
        packed = self.pack(f"<FN Dest='[HOST]{self.target}/lib'>a</FN>", {"a": ""}, values="<Value Name='HOST' DataType='value'/>", changes=f"""
          <IniFiles><Add FileName='[HOST]{self.target}/host.ini' Section='S' Key='K'>1</Add></IniFiles>
          <Shortcuts><Add Type='File' Dest='[HOST]{self.target}/menu' Target='[DIR]/installer'>P.desktop</Add></Shortcuts>
          <Installation><Cleanup><Add><Dir>[HOST]{self.target}/data</Dir></Add></Cleanup></Installation>
          <AdditionalInstall><CopyFile Dest='[HOST]{self.target}/copy'>[DIR]/installer</CopyFile></AdditionalInstall>""")
        done = self.install(packed, "-VARIABLE_HOTS=/srv/host")
        self.assertNotEqual(done.returncode, 0)
        self.assertEqual(done.stderr.count("HOST is empty"), 4, done.stderr)
        self.assertIn("the product has no variable HOTS", done.stderr)
        self.assertEqual([path for path in self.left() if not path.startswith("V")], [])
        self.assertNotIn("data", (self.folder / "registry/ZantorGroup/zantor_installs_cleanup.log").read_text())
        self.place = ""
        self.assertIn("DIR is empty", self.install(packed).stderr)

    def test_file_that_cannot_be_written_stays(self):
        conf = self.target / "host.conf"
        conf.write_bytes(b"a\n" * 100000)
        lines = self.target / "lines"
        lines.write_text("1\na\n1\nb\n")
        packed = self.pack("", {}, changes=f"<ModifyFiles><File Path='{conf}' Command='AddAfter'>{lines}</File></ModifyFiles>")
        done = self.run_program(*self.as_root, "bash", "-c", 'ulimit -f 100; exec "$0" "$@"', packed, "-auto",
                                f"-VARIABLE_DIR={self.place}")
        self.assertEqual(conf.read_bytes(), b"a\n" * 100000)
        self.assertNotEqual(done.returncode, 0)
        for missing, reason in (lines, "lines to add can't be read"), (conf, "cannot find the file"):
            lines.write_text("1\na\n1\nb\n")
            missing.unlink()
            self.assertIn(reason, self.install(packed).stderr)
        done = self.run_installer("-gui=0", f"-uninstall={self.place}/install.log", "-uninstallApp=P", installer=self.place / "installer")
        self.assertNotIn("Missing", done.stdout)

    def test_shortcuts(self):
        menu = self.target / "menu" / "P"
        menu.mkdir(parents=True)
        programs_menu = self.target / "applications/P"
        (menu / "Site.desktop").write_text("another product's")
        packed = self.pack("", {}, changes=f"""<Shortcuts>
          <Add Type='File' Dest='{menu}' Target='/bin/echo' Arguments='"50% $HOME" a\\b' Description='Says it'>Über echo.desktop</Add>
          <Add Type='URL' Dest='{menu}' Target='https://example.org//x'>Site.desktop</Add>
          <Add Type='Uninstall' Dest='{menu}'>Remove.desktop</Add>
          <Add Type='File' Dest='{programs_menu}' Target='[DIR]/install.xml'>Guide.desktop</Add>
          <Add Type='URL' Dest='{programs_menu}' Target='https://example.org'>Page.desktop</Add>
          <Add Type='file' Dest='{menu}' Target='/bin/echo'>Skipped</Add></Shortcuts>""")
        for _ in range(2):
            self.assertEqual(self.install(packed).stdout, success)
        names = ["Remove.desktop", "Site.desktop", "Über echo.desktop"]
        self.assertEqual(sorted(os.listdir(menu)), names)
        for name in names:
            done = self.run_program("desktop-file-validate", menu / name)
            self.assertEqual((done.stdout, done.returncode), ("", 0))
            self.assertEqual((menu / name).stat().st_mode & 0o777, 0o755)
        self.assertIn('Exec="/bin/echo" "50%% \\\\$HOME" "a\\\\\\\\b"\n', (menu / names[2]).read_text())
        self.assertIn("URL=https://example.org//x\n", (menu / names[1]).read_text())
        for name, target in (("Guide", self.place / "install.xml"), ("Page", "https://example.org")):
            self.assertIn(f'Exec="xdg-open" "{target}"\n', (programs_menu / f"{name}.desktop").read_text())
        self.assertIn(f'"-uninstall={self.place}/install.log" "-uninstallApp=P"', (menu / names[0]).read_text())
        # An administrator's program has the windows of whoever clicks. Without pkexec a terminal asks for a password.
        command = re.search("Exec=(.*)", (menu / names[0]).read_text())[1].replace("\\\\", "\\").replace("\\$", "$")
        tools = self.folder / "tools"
        tools.mkdir()
        for name in ("sh", "env", "setsid"):
            (tools / name).symlink_to(f"/usr/bin/{name}")
        for name, line in (("x-terminal-emulator", 'echo terminal; shift; exec "$@"'), ("id", "echo users $GROUP"),
                           ("sudo", 'echo sudo; exec env -i "$@"'), ("su", 'echo su; shift 8; exec env -i "$@"'),
                           ("pkexec", 'echo pkexec; exec env -i "$@"')):
            (tools / name).write_text(f"#!/bin/sh\n{line}\n")
            (tools / name).chmod(0o755)
        for way, group in (["pkexec"], "sudo"), (["terminal", "sudo"], "sudo"), (["terminal", "su"], ""):
            shown = self.run_program(*shlex.split(command)[:4], "/bin/sh", "-c", 'echo "$DISPLAY $XAUTHORITY $0"', "a  b",
                                     PATH=str(tools), GROUP=group, DISPLAY=":7", XAUTHORITY="/a")
            told = [line for line in shown.stdout.splitlines() if "password" not in line]
            self.assertEqual(told, [*way, ":7 /a a  b"], shown.stderr)
            (tools / "pkexec").unlink(missing_ok=True)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), ["menu", "menu/P", "menu/P/Site.desktop"])
        self.assertEqual((menu / "Site.desktop").read_text(), "another product's")

    def test_uninstalling_can_be_repeated_to_its_end(self):
        self.place.parent.mkdir()
        packed = self.pack("", {"a": "1", "b": "2"},
                           "</DefValues><FileSet Name='first'><FN Dest='[DIR]'>a</FN><FN Dest='[DIR]'>b</FN></FileSet><DefValues>")
        self.assertEqual(self.install(packed).stdout, success)
        done = self.run_installer("-gui=0", f"-uninstall={self.place}/install.log", "-uninstallApp=P", installer=self.place / "installer")
        self.assertEqual(re.findall("Delete .*/(.*)", done.stdout), ["a", "b", "installer", "install.xml"])
        self.assertEqual(self.left(), ["V"], "that folder was there")

    def test_uninstalling_that_fails_in_part_can_be_repeated(self):
        """Once more, as nobody may ever mend what is in its way."""
        disk = self.target / "disk"
        disk.mkdir()
        packed = self.pack(f"<FN Dest='{disk}' BackupExisting='1'>old</FN><FN Dest='{disk}'>data</FN><FN Dest='[DIR]'>a</FN>",
                           dict.fromkeys(("old", "data", "a"), "new"), after="<RegisterApplication Special='AutoNext'/>")
        remove = f"{self.place}/installer -auto -uninstall={self.place}/install.log -uninstallApp=P"
        for mode, end, old in (("rw", removed, "mine"), ("ro", removed_with_errors, "new")):
            done = self.run_program(*self.mounting(), "sh", "-c", f"""
              mount -t tmpfs none {disk} && printf mine >{disk}/old || exit
              {packed} -auto -VARIABLE_DIR={self.place}
              mount -o remount,ro none {disk}; {remove}; printf 'mine, too' >{self.place}/a
              mount -o remount,{mode} none {disk}; {remove}; cat {disk}/old""")
            self.assertEqual(done.stdout, success + removed_with_errors + end + old, done.stderr)
            self.assertFalse((self.folder / "registry/machine.registry").exists(), "it had this product alone")
            self.assertEqual((self.place / "a").read_text(), "mine, too")
            self.assertFalse((self.place / "installer").exists())
            self.assertEqual((self.place / "install.backup").exists(), old == "new")

    def test_older_values_of_a_product_wait_for_its_newer_one(self):
        """What the first version had replaced returns when the second one's value can be taken back."""
        disk = self.target / "disk"
        disk.mkdir()
        first, second = (self.pack("", {}, changes=f"<IniFiles><Add FileName='{disk}/app.ini' Section='S' Key='K'>{text}</Add></IniFiles>",
                                   after="<RegisterApplication Special='AutoNext'/>").rename(self.folder / text) for text in ("one", "two"))
        remove = f"{self.place}/installer -auto -uninstall={self.place}/install.log -uninstallApp=P"
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          mount -t tmpfs none {disk} && printf '[S]\nK=mine\n' >{disk}/app.ini || exit
          {first} -auto -VARIABLE_DIR={self.place}; {second} -auto -VARIABLE_DIR={self.place}
          mount -o remount,ro none {disk}; {remove}; mount -o remount,rw none {disk}; {remove}; cat {disk}/app.ini""")
        self.assertEqual(done.stdout, success * 2 + removed_with_errors + removed + "[S]\nK=mine\n", done.stderr)

    def test_uninstalling_while_a_disk_is_away(self):
        """What can't be looked at isn't gone. Once more, as the disk may never come back."""
        store, disk, link = (self.target / name for name in ("store", "disk", "link"))
        for folder in (store, disk):
            folder.mkdir()
        link.symlink_to(disk / "host")
        packed = self.pack(f"<FN Dest='{link}' BackupExisting='1'>old</FN><FN Dest='[DIR]'>a</FN>", {"old": "new", "a": "1"}, changes=f"""
          <IniFiles><Add FileName='{disk}/app.ini' Section='S' Key='K'>new</Add></IniFiles>""", after="<RegisterApplication Special='AutoNext'/>")
        remove = f"{self.place}/installer -auto -uninstall={self.place}/install.log -uninstallApp=P"
        for comes_back, end, old in ((True, removed, "mine"), (False, removed_with_errors, "new")):
            done = self.run_program(*self.mounting(), "sh", "-c", f"""
              mount -t tmpfs none {store} && mkdir {store}/host && printf mine >{store}/host/old && printf '[S]\\nK=mine\\n' >{store}/app.ini || exit
              mount --bind {store} {disk}; {packed} -auto -VARIABLE_DIR={self.place}; {packed} -auto -VARIABLE_DIR={self.place}
              umount {disk}; {remove}; ls {disk}; {"mount --bind " + str(store) if comes_back else "true"} {disk}; {remove}
              cat {store}/host/old {store}/app.ini""")
            self.assertEqual(done.stdout, success * 2 + removed_with_errors + end + f"{old}[S]\nK={old}\n", done.stderr)
            self.assertIn(f"in {disk}: no disk is mounted there", done.stderr)
            self.assertFalse((self.folder / "registry/machine.registry").exists(), "it had this product alone")
            self.assertEqual((self.place / "install.backup").exists(), old == "new")

    def test_a_cut_off_installation_waits_for_its_disk(self):
        """What it had replaced there doesn't come back below the disk, whoever is installed meanwhile."""
        store, disk = (self.target / name for name in ("store", "disk"))
        for folder in (store, disk):
            folder.mkdir()
        other = self.pack("", {}, name="Q").rename(self.folder / "other.run")
        dying = self.pack(f"<FN Dest='{disk}' BackupExisting='1'>old</FN>", {"old": "new"}, changes=f"""
          <IniFiles><Add FileName='{disk}/app.ini' Section='S' Key='K'>new</Add></IniFiles>
          <AdditionalInstall><RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram></AdditionalInstall>""")
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          mount -t tmpfs none {store} && printf mine >{store}/old && printf '[S]\nK=mine\n' >{store}/app.ini || exit
          mount --bind {store} {disk}; {dying} -auto -VARIABLE_DIR={self.place}; umount {disk}
          {other} -auto -VARIABLE_DIR={self.place}2; {dying} -auto -VARIABLE_DIR={self.place}; ls {disk}
          mount --bind {store} {disk}; {other} -auto -VARIABLE_DIR={self.place}2; cat {store}/old
          {self.place}/installer -auto -uninstall={self.place}/install.log -uninstallApp=P; cat {store}/app.ini""")
        self.assertEqual(done.stdout, f"{success}The automatic installer has encountered an ERROR!\n{success}mine" + removed + "[S]\nK=mine\n", done.stderr)
        self.assertIn(f"no disk is mounted in {disk}", done.stderr)

    def test_a_product_stays_below_a_cut_off_installation(self):
        """As long as that one's disk is away: only its records say what there was between the two."""
        store, disk, old, ini = (self.target / name for name in ("store", "disk", "old", "app.ini"))
        for folder in (store, disk):
            folder.mkdir()
        old.write_text("mine")
        ini.write_text("[S]\nK=mine\n")
        shared = f"<FN Dest='{self.target}' BackupExisting='1'>old</FN>"
        value = f"<IniFiles><Add FileName='{ini}' Section='S' Key='K'>{{}}</Add></IniFiles>"
        self.pack(shared, {"old": "Q"}, name="Q", changes=value.format("Q")).rename(self.folder / "Q")
        self.pack(f"{shared}<FN Dest='{disk}'>a</FN>", {"old": "P", "a": ""}, changes=value.format("P") + """
          <AdditionalInstall><RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram></AdditionalInstall>""").rename(self.folder / "P")
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          remove() {{ {self.target}/$1/installer -auto -uninstall={self.target}/$1/install.log -uninstallApp=$1; }}
          mount -t tmpfs none {store} && mount --bind {store} {disk} || exit
          for name in Q P; do {self.folder}/$name -auto -VARIABLE_DIR={self.target}/$name; done
          umount {disk}; remove Q; mount --bind {store} {disk}; remove Q; remove P""")
        self.assertEqual(done.stdout, success + removed_with_errors + removed * 2, done.stderr)
        self.assertIn(f"The product stays, as another installation was cut off there. FAILED to bring back what the last installation has replaced: no disk is mounted in {disk}", done.stderr)
        self.assertEqual((old.read_text(), ini.read_text()), ("mine", "[S]\nK=mine\n"))

    def test_what_two_products_share_on_a_disk_that_is_away(self):
        """Nothing is written below it, and later each old file returns, also where a link leads on to another disk."""
        store, disk, other = (self.target / name for name in ("store", "disk", "other"))
        for folder in (store, disk, other):
            folder.mkdir()
        for name in "PQ":
            self.pack(f"<FN Dest='{disk}' BackupExisting='1'>old</FN><FN Dest='{disk}/link'>a</FN>", {"old": name, "a": ""}, name=name, changes=f"""
              <UninstallWildcards><File Dest='{disk}/{name}'>cache</File><File Dest='[DIR]'>install.*</File></UninstallWildcards>""",
                      after="<RegisterApplication Special='AutoNext'/>").rename(self.folder / name)
        remove = f'remove() {{ {self.target}/$1/installer -auto -uninstall={self.target}/$1/install.log -uninstallApp=$1; }}'
        done = self.run_program(*self.mounting(), "sh", "-c", f"""{remove}
          mount -t tmpfs none {store} && mount -t tmpfs none {other} && ln -s {other} {store}/link && printf mine >{store}/old || exit
          mkdir {store}/P {store}/Q; mount --bind {store} {disk}
          for name in P Q; do {self.folder}/$name -auto -VARIABLE_DIR={self.target}/$name; touch {store}/$name/cache; done
          umount {disk}; remove Q; ls {disk}; mount --bind {store} {disk}; remove Q; cat {store}/old; remove P; cat {store}/old
          find {store} {other} -type f""")
        self.assertEqual(done.stdout, success * 2 + removed_with_errors + removed + "P" + removed + f"mine{store}/old\n", done.stderr)

    def test_product_in_a_folder_of_another_one(self):
        outer = self.target / "outer"
        self.run_installer("-auto", f"-VARIABLE_DIR={outer}", installer=self.pack("", {}))
        (self.target / "a").write_text("mine")
        self.place = outer / "inner"
        packed = self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>a</FN>", {"a": "new"})
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(self.uninstall(place=outer), removed)
        self.assertEqual(sorted(os.listdir(outer)), ["inner"])
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((self.left()[0], (self.target / "a").read_text()), ("a", "mine"))

    def test_registry_values(self):
        store = self.folder / "registry" / "machine.registry"
        key = "HKEY_LOCAL_MACHINE"

        def action(name, path, text="", **attributes):
            words = " ".join(f"{name}='{value}'" for name, value in attributes.items())
            return f"<{name} Place='{key}' Path='{path}' {words}>{text}</{name}>"

        def pack(*actions, values=""):
            return self.pack("", {}, values, changes=f"<AdditionalInstall><Registry>{''.join(actions)}</Registry></AdditionalInstall>")

        self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/other",
                           installer=pack(action("AddValue", "Software/Other", "kept", Value="V")))
        before = store.read_text()
        packed = pack(action("AddValue", "Software/Other/P/Setup", "ff", Value="Size", Type="REG_DWORD"),
                      action("AddValue", "Software/Other", "xyz", Value="V", Type="REG_BINARY"),
                      action("AddValue", "Software/Other", "xyz", Value="V", Type="REG_ODD"),
                      values=f"""<Value Name="SIZE" DataType="registry" RegPlace="{key}" RegKey="Software\\Other\\*\\Setup"
                        Default="none">Size</Value>""")
        for size in ("none", "FF"):
            self.assertEqual(self.install(packed).stdout, success)
            self.assertIn(["VAR", "SIZE", size], self.log())
        self.assertIn(["REGKEY", "2", key, "Software/Other/P/Setup"], self.log())
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(store.read_text(), before)

    def test_old_files_return(self):
        """Also when the installation goes on to change the new ones."""
        conf = self.target / "app.conf"
        packed = self.pack(f"<FN Dest='{self.target}' BackupExisting='1' ExpandVarsInFile='1'>app.conf</FN><FN Dest='[DIR]'>lines</FN>",
                           {"app.conf": "[S]\ndir=[DIR]\n", "lines": "1\n[S]\n1\nplugin=1\n"}, changes=f"""
                             <IniFiles><Add FileName='{conf}' Section='S' Key='size'>2</Add></IniFiles>
                             <ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>""")
        for times, edited in ((1, False), (2, False), (2, True)):
            conf.write_text("mine")
            conf.chmod(0o640)
            for _ in range(times):
                self.assertEqual(self.install(packed).stdout, success)
            self.assertEqual(conf.read_text(), f"[S]\nplugin=1\ndir={self.place}\nsize=2\n")
            self.assertIn(["FILE", "OVER", str(conf)], self.log())
            if edited:
                conf.write_text("edited")
            self.assertEqual(self.uninstall(), removed)
            self.assertEqual((conf.read_text(), conf.stat().st_mode & 0o777), ("edited" if edited else "mine", 0o640))
            self.assertEqual(self.left(), ["app.conf"])

    def test_what_a_repeated_installation_leaves_out_is_still_removed(self):
        packed = self.pack("<FN Dest='[DIR]/docs' Condition=\"'[DOCS]'=='1'\">doc</FN><FN Dest='[DIR]'>part</FN>",
                           {"doc": "text", "part": "1"}, values="<Value Name='DOCS' DataType='value'>1</Value>")
        self.assertEqual(self.install(packed).stdout, success)
        (self.place / "part").unlink()
        (self.place / "part").mkdir()
        done = self.install(packed, "-VARIABLE_DOCS=0")
        self.assertRegex(done.stderr, f"FAILED to Overwrite {self.place}/part .*directory")
        self.assertNotEqual(done.returncode, 0)
        (self.place / "part").rmdir()
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), [])

    def test_installation_that_is_cut_off(self):
        names = [f"f{i}" for i in range(200)]
        sets = "".join(f"<FN Dest='{self.target}' BackupExisting='1'>{name}</FN>" for name in names)
        packed = self.pack(sets + "<FN Dest='[DIR]/once'>first</FN>", {name: "new" for name in [*names, "first"]})
        for name in names:
            (self.target / name).write_text("mine")
        self.run_program(*self.as_root, *"strace -f -qqq -o /dev/null -e inject=renameat:signal=KILL:when=150".split(),
                         packed, "-auto", f"-VARIABLE_DIR={self.place}")
        self.assertEqual(len({(self.target / name).read_text() for name in names}), 2, "not amid the files")
        self.assertTrue((self.place / "install.backup.part").exists())
        self.assertTrue((self.place / "once/first").exists())
        packed = self.pack(sets, {name: "new" for name in names})
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual([name for name in os.listdir(self.place) if "part" in name or "tmp" in name], [])
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual({(self.target / name).read_text() for name in names}, {"mine"})
        self.assertEqual(self.left(), sorted(names))

    def test_disk_that_knows_no_locks(self):
        """Old files return there, too, also when an installation was cut off before."""
        self.as_root = [*self.as_root, *"strace -f -qqq -o /dev/null -e inject=flock:error=ENOLCK".split()]
        (self.target / "theme").write_text("mine")
        dies = "<RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram>"
        for program in (dies, "", ""):
            packed = self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>theme</FN>", {"theme": "new"},
                               changes=f"<AdditionalInstall>{program}</AdditionalInstall>")
            self.assertEqual(self.install(packed).stdout, "" if program else success)
            self.assertEqual((self.target / "theme").read_text(), "new")
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((self.target / "theme").read_text(), "mine")
        self.assertEqual(self.left(), ["theme"])

    def test_installation_that_is_cut_off_near_its_end(self):
        conf, ini, menu = self.target / "host.conf", self.target / "app.ini", self.target / "menu"
        conf.write_text("a\n")
        ini.write_text("[S]\nA=1\n")
        menu.mkdir()
        (menu / "Old.desktop").write_text("another product's")
        before = {path: path.read_bytes() for path in self.target.rglob("*") if path.is_file()}
        packed = self.pack("<FN Dest='[DIR]'>lines</FN>", {"lines": "1\na\n1\nb\n1\nnone\n1\nnever\n"}, changes=f"""
          <IniFiles><Add FileName='{ini}' Section='S' Key='B'>1</Add></IniFiles>
          <ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>
          <Shortcuts><Add Type='File' Dest='{menu}' Target='/bin/echo'>New.desktop</Add>
            <Add Type='File' Dest='{menu}' Target='/bin/echo'>Old.desktop</Add></Shortcuts>
          <AdditionalInstall><RunProgram Wait='1' Arguments='{self.target}/wait'>/bin/cat</RunProgram></AdditionalInstall>""")
        os.mkfifo(self.target / "wait")
        running = subprocess.Popen([*self.as_root, packed, "-auto", f"-VARIABLE_DIR={self.place}"], env=self.environment())
        with open(self.target / "wait", "w"):  # the program reads there
            running.kill()
            running.wait()
        (self.target / "wait").unlink()
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(conf.read_text(), "a\nb\n")
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual({path: path.read_bytes() for path in self.target.rglob("*") if path.is_file()}, before)

    def test_folder_that_was_deleted_by_hand(self):
        conf, ini, menu = self.target / "host.conf", self.target / "app.ini", self.target / "menu"
        conf.write_text("a\n")
        ini.write_text("[S]\nA=1\n")
        menu.mkdir()
        before = self.left()
        packed = self.pack(f"<FN Dest='[DIR]'>lines</FN><FN Dest='{self.target}' BackupExisting='1'>out</FN>",
                           {"lines": "1\na\n1\nb\n", "out": "1"}, after="<RegisterApplication Special='AutoNext'/>", changes=f"""
          <Environment><Append VarName='PATH'>/p</Append><Insert VarName='LIST'>/p</Insert><Replace VarName='NOTE'>1</Replace></Environment>
          <IniFiles><Add FileName='{ini}' Section='S' Key='B'>1</Add></IniFiles>
          <ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>
          <Shortcuts><Add Type='File' Dest='{menu}' Target='/bin/echo'>P.desktop</Add></Shortcuts>
          <AdditionalInstall><Registry><AddValue Place='HKEY_LOCAL_MACHINE' Path='Software/Studio' Value='Home'>1</AddValue></Registry></AdditionalInstall>""")
        self.assertEqual(self.install(packed).stdout, success)
        subprocess.run(["rm", "-r", self.place.parent], check=True)
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((conf.read_text(), ini.read_text(), self.left()), ("a\n", "[S]\nA=1\n", before))
        self.assertFalse((self.folder / "registry/zantor-installer.sh").exists())
        registry = (self.folder / "registry/machine.registry").read_text()
        self.assertNotIn("Home", registry)
        self.assertIn("Studio]", registry)  # nobody knows whose empty key it is

    def test_folder_that_was_moved_by_hand(self):
        """The product is installed once more where its folder is, and knows what it has changed."""
        conf, ini, old = self.target / "host.conf", self.target / "app.ini", self.target / "old"
        for path, text in ((conf, "a\n"), (ini, "[S]\nA=1\n"), (old, "the user's")):
            path.write_text(text)
        packed = self.pack(f"<FN Dest='[DIR]'>lines</FN><FN Dest='{self.target}' BackupExisting='1'>old</FN>",
                           {"lines": "1\na\n1\nb\n", "old": "new"}, after="<RegisterApplication Special='AutoNext'/>", changes=f"""
          <IniFiles><Add FileName='{ini}' Section='S' Key='A'>2</Add></IniFiles>
          <ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>""")
        self.assertEqual(self.install(packed).stdout, success)
        self.place = self.place.rename(self.target / "moved")
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(conf.read_text(), "a\nb\n")
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual([path.read_text() for path in (conf, ini, old)], ["a\n", "[S]\nA=1\n", "the user's"])

    def test_failed_first_installation_brings_everything_back(self):
        """Also files that an uninstallation wouldn't bring back. Nobody else may read them meanwhile."""
        mode, names = self.target / "mode", ("plain", "unlogged")
        sets = f"<FN Dest='{self.target}'>plain</FN><FN Dest='{self.target}' Log='None'>unlogged</FN>"
        packed = self.pack(
            sets, dict.fromkeys(names, "new"), after="<RevertInstallation Special='AutoNext'/>",
            changes=f"""<AdditionalInstall><RunProgram Wait='1' Arguments='-c &quot;stat -c %a [DIR]/*.old &gt;{mode}&quot;'>/bin/sh</RunProgram></AdditionalInstall>""")
        for name in names:
            (self.target / name).write_text("the user's")
            (self.target / name).chmod(0o600)
        self.assertNotEqual(self.install(packed).returncode, 0)
        self.assertEqual(mode.read_text(), "600\n")
        self.assertEqual([(self.target / name).read_text() for name in names], ["the user's"] * 2)
        self.assertEqual(self.left(), ["mode", *names])

    def test_failed_installation_after_others_were_cut_off(self):
        before = {"plain": "the user's", "same": "new"}
        for name, text in before.items():
            (self.target / name).write_text(text)
        sets = "".join(f"<FN Dest='{self.target}'>{name}</FN>" for name in before)
        cut_off = "<AdditionalInstall><RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram></AdditionalInstall>"
        for more, changes in (f"<FN Dest='{self.target}'>first</FN>", cut_off), ("", cut_off), ("", ""):
            packed = self.pack(sets + more, dict.fromkeys([*before, "first"], "new"), changes=changes, after="<RevertInstallation Special='AutoNext'/>")
            self.assertNotEqual(self.install(packed).returncode, 0)
        self.assertEqual({path.name: path.read_text() for path in self.target.iterdir()}, before)

    def test_two_of_three_at_the_same_time_are_cut_off(self):
        """Each has replaced the file of the one before."""
        old, running = self.target / "old", []
        old.write_text("mine")
        for name in "ABC":
            waits = f"<AdditionalInstall><RunProgram Wait='1' Arguments='{self.folder}/wait{name}'>/bin/cat</RunProgram></AdditionalInstall>"
            packed = self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>old</FN>", {"old": name}, name=name, changes=waits * (name != "C"))
            words = [packed.rename(self.folder / name), "-auto", f"-VARIABLE_DIR={self.target}/{name}"]
            if name == "C":
                self.assertEqual(self.run_program(*self.as_root, *words).stdout, success)
                continue
            os.mkfifo(self.folder / f"wait{name}")
            process = subprocess.Popen([*self.as_root, *words], env=self.environment())
            running.append((process, open(self.folder / f"wait{name}", "w")))  # the program reads there
        for process, wait in running:
            process.kill()
            process.wait()
            wait.close()
        for name in "CAB":
            place = self.target / name
            self.run_installer("-auto", f"-uninstall={place}/install.log", f"-uninstallApp={name}", installer=place / "installer")
        self.assertEqual((self.left(), old.read_text()), (["old"], "mine"))

    def test_cut_off_installation_is_repeated_in_another_folder(self):
        sets, ini = f"<FN Dest='[DIR]/a/b'>own</FN><FN Dest='{self.target}'>out</FN>", self.target / "app.ini"
        last = "<AdditionalInstall><RunProgram Wait='1' Arguments='-c &quot;{}&quot;'>/bin/sh</RunProgram></AdditionalInstall>"
        for place, program in (self.target / "first", "kill -9 $PPID"), (self.place, "true"):
            packed = self.pack(sets, {"own": "", "out": ""}, changes=f"<IniFiles><Add FileName='{ini}' Section='S' Key='Home'>[DIR]</Add></IniFiles>" + last.format(program))
            done = self.run_installer("-auto", f"-VARIABLE_DIR={place}", installer=packed)
        self.assertEqual((done.stdout, self.uninstall(), self.left()), (success, removed, []))

    def test_damaged_backup(self):
        names = [f"f{i}" for i in range(20)]
        packed = self.pack("".join(f"<FN Dest='{self.target}' BackupExisting='1'>{name}</FN>" for name in names),
                           {name: "new" for name in names})
        for name in names:
            (self.target / name).write_text("old" * 1000)
        self.assertEqual(self.install(packed).stdout, success)
        backup = self.place / "install.backup"
        os.truncate(backup, backup.stat().st_size // 2)
        self.assertEqual(self.uninstall(), removed_with_errors)
        kept = [name for name in names if (self.target / name).exists()]
        self.assertEqual({(self.target / name).read_text() for name in kept}, {"old" * 1000})
        self.assertIn(len(kept), (9, 10))

    def test_damaged_log(self):
        packed = self.pack("<FN Dest='[DIR]'>a</FN>", {"a": "new"})
        self.assertEqual(self.install(packed).stdout, success)
        log = self.place / "install.log"
        os.truncate(log, log.stat().st_size - 5)
        self.assertEqual(self.uninstall(), removed_with_errors)
        self.assertTrue(log.exists())

    def test_records_that_are_missing_or_damaged(self):
        packed = self.pack("<FN Dest='[DIR]'>a</FN>", {"a": ""}, after="<RegisterApplication Special='AutoNext'/>")
        for name in ("install.xml", "install.log"):
            for fault, end in [("missing", ""), ("damaged", ""), ("damaged", "<UninstallDialogs>")][:3 if name == "install.xml" else 2]:
                with self.subTest(name, fault=fault, end=end):
                    self.assertEqual(self.install(packed).stdout, success)
                    record = self.place / name
                    text = record.read_text()
                    record.unlink() if fault == "missing" else record.write_text(text[:text.find(end) + len(end)])
                    done = self.run_installer("-auto", f"-uninstall={self.place}/install.log", "-uninstallApp=P", installer=self.place / "installer")
                    self.assertIn(f"Nothing was removed, as {record} is {fault}. Install the product again", done.stdout + done.stderr)
                    self.assertEqual(self.install(packed).stdout, success)
                    self.assertEqual(self.uninstall(), removed)
                    self.assertFalse((self.place / "a").exists())

    def test_product_that_cannot_leave_the_list(self):
        packed = self.pack("<FN Dest='[DIR]'>a</FN>", {"a": ""}, dialogs="<UnregisterApplication Special='AutoNext'/>",
                           after="<RegisterApplication Special='AutoNext'/>")
        self.assertEqual(self.install(packed).stdout, success)
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          cd {self.folder} && mount --bind registry registry && mount -o remount,ro,bind registry || exit
          {self.place}/installer -auto -uninstall={self.place}/install.log -uninstallApp=P""",
                                ZANTOR_REGISTRY=str(self.folder / "registry"))
        self.assertEqual(done.stdout, removed_with_errors)
        self.assertIn("FAILED to take the product out of the list of installed ones\n", done.stderr)

    def test_nothing_changes_without_room_for_the_log(self):
        ini = self.target / "app.ini"
        ini.write_text("[S]\nK=mine\n")
        packed = self.pack("", {}, changes=f"<IniFiles><Add FileName='{ini}' Section='S' Key='K'>1</Add></IniFiles>")
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          mkdir {self.target}/V && mount -t tmpfs -o size=4k none {self.target}/V || exit
          cat /dev/zero >{self.target}/V/full 2>/dev/null
          {packed} -auto -VARIABLE_DIR={self.place}; ls {self.target}/V""")
        self.assertIn(f"There is not enough space in {self.place}/\n", done.stderr)
        self.assertEqual((ini.read_text(), done.stdout.splitlines()[-1]), ("[S]\nK=mine\n", "full"))

    def test_uninstalling_on_a_full_disk(self):
        ini = self.target / "app.ini"
        packed = self.pack("<FN Dest='[DIR]'>a</FN>", {"a": "1" * 10000}, changes=f"""<IniFiles>
          <Add FileName='{ini}' Section='S' Key='K'>1</Add></IniFiles>""")
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          mount -t tmpfs -o size=40m none {self.target} && mkdir {self.target}/tmp && printf '[S]\\nA=1\\n' >{ini} || exit
          {packed} -auto -VARIABLE_DIR={self.place}
          head -c 50m /dev/zero >{self.target}/full 2>/dev/null
          {self.place}/installer -auto -uninstall={self.place}/install.log -uninstallApp=P
          cat {ini}; ls {self.target}/* -d""", TMPDIR=f"{self.target}/tmp")
        self.assertEqual(done.stdout, f"{success}{removed}[S]\nA=1\n{ini}\n{self.target}/full\n{self.target}/tmp\n")

    def test_old_files_return_to_a_full_disk(self):
        """At once where the product's own files leave room for them, and else when there is some."""
        small = self.target / "small"
        data = {f"data{i}": os.urandom(5 << 18) for i in range(4)}
        packed = self.pack("".join(f"<FN Dest='[DIR]'>{name}</FN>" for name in data) + f"<FN Dest='{small}' BackupExisting='1'>old</FN>", {"old": "", **data},
                           changes=f"""<IniFiles><Add FileName='{small}/app.ini' Section='S' Key='K'>1</Add></IniFiles>
                             <Environment><Append VarName='PATH'>/p</Append></Environment>""",
                           after="<RegisterApplication Special='AutoNext'/>")
        remove = f"{self.place}/installer -auto -uninstall={self.place}/install.log -uninstallApp=P"
        for mount, tries in (("true", 0), (f"mount -t tmpfs -o size=5m none {small}", 3)):
            done = self.run_program(*self.mounting(), "sh", "-c", f"""
              mount -t tmpfs -o size=50m none {self.target} && mkdir {self.target}/tmp {small} && {mount} || exit
              head -c 3m /dev/zero >{small}/old; printf '[S]\\nK=mine\\n' >{small}/app.ini
              {packed} -auto -VARIABLE_DIR={self.place}
              head -c 60m /dev/zero >{small}/full 2>/dev/null
              for try in $(seq {tries}); do {remove}; done
              {"rm " + str(small) + "/full;" if tries else ""} {remove}
              wc -c <{small}/old; cat {small}/app.ini; ls {self.target}""", TMPDIR=f"{self.target}/tmp")
            self.assertEqual(done.stdout, success + removed_with_errors * tries + removed + f"{3 << 20}\n[S]\nK=mine\nsmall\ntmp\n",
                             done.stderr)
            self.assertFalse((self.folder / "registry/zantor-installer.sh").exists())

    def test_old_version_finds_room_in_the_temporary_folder(self):
        """On its own disk there is some for the new one alone."""
        other = self.folder / "other"
        older, newer = (self.pack(f"<FN Dest='{other}'>big</FN>", {"big": text}, after="<RegisterApplication Special='AutoNext'/>", changes="""
          <InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall></InstallerControlVariables>""").rename(self.folder / name)
                        for name, text in (("older", bytes(30 << 20)), ("newer", "new")))
        done = self.run_program(*self.mounting(), "sh", "-c", f"""mount -t tmpfs -o size=45m none {self.target} || exit
          for version in {older} {newer}; do $version -auto -VARIABLE_DIR={self.place}; done""")
        self.assertEqual((done.stdout, (other / "big").read_text()), (success * 2, "new"), done.stderr)

    def test_backup_that_fails_leaves_the_old_file(self):
        packed = self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>big</FN>", {"big": "new"})
        (self.target / "big").write_bytes(b"x" * 200000)
        done = self.run_program(*self.as_root, "bash", "-c", 'ulimit -f 100; exec "$0" "$@"', packed, "-auto",
                                f"-VARIABLE_DIR={self.place}")
        self.assertEqual((self.target / "big").read_bytes(), b"x" * 200000)
        self.assertNotEqual(done.returncode, 0)

    def test_log_that_cannot_be_written(self):
        (self.target / "file").write_text("")
        packed = self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>a</FN>", {"a": "new"},
                           log=f"{self.target}/file/install.log")
        (self.target / "a").write_text("old")
        done = self.install(packed)
        self.assertNotEqual(done.returncode, 0)
        self.assertIn("The automatic installer has encountered an ERROR!\n", done.stdout)
        log = re.search(r"keep these files:\n  (\S+)", done.stdout)[1]
        self.assertEqual(self.uninstall(log), removed)
        self.assertEqual((self.left(), (self.target / "a").read_text()), (["a", "file"], "old"))

    def test_records_of_others_in_an_old_folder_stay(self):
        others = self.place / "others"
        others.mkdir(parents=True)
        (others / "install.log").write_text("its user's")
        self.assertEqual(self.install(self.pack("", {})).stdout, success)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), ["V", "V/P", "V/P/others", "V/P/others/install.log"])

    def test_nothing_is_removed_that_was_not_installed(self):
        packed = self.pack(f"<FN Dest='{self.target}' OkIfMissing='1' Alias='none'>absent</FN>", {},
                           values="<Value Name='NOTE' DataType='value'/>")
        for name in ("keep", "absent"):
            (self.target / name).write_text("mine")
        self.assertEqual(self.install(packed, f"-VARIABLE_NOTE=x\nFILE\tCREATE\t{self.target}/keep").stdout, success)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), ["absent", "keep"])

    def test_relative_folder(self):
        for field in ("", "<Where><Field Type='Directory' Label='Folder'>DIR</Field></Where>"):
            packed = self.pack("", {}, dialogs=field)
            for folder in ("t/V//P/", "~/t/V/P"):
                self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={folder}", installer=packed).stdout, success)
                self.assertEqual(self.uninstall(), removed)
                self.assertFalse(self.place.exists())

    def test_folder_in_other_words(self):
        packed = self.pack("<FN Dest='[DIR]'>a</FN>", {"a": "new"})
        for folder in (f"{self.place}/", f"{self.target}/V/./P"):
            done = self.run_program(*self.as_root, "bash", "-c", 'umask 002; exec "$@"', "", packed, "-auto", f"-VARIABLE_DIR={folder}")
            self.assertEqual(done.stdout, success, done.stderr)
            self.assertEqual(self.uninstall(), removed, folder)
            self.assertEqual(self.left(), [], folder)

    def test_misspelt_folder(self):
        for packed in (self.pack("<FN Dest='[DIRR]/a'>a</FN>", {"a": ""}), self.pack("", {}, log="[DIRR]/install.log")):
            self.assertNotEqual(self.install(packed).returncode, 0)
        self.assertNotIn("[DIRR]", os.listdir(self.folder))

    def test_values_say_where_files_go(self):
        follow = "".join(f"<Value Name='{name}' DataType='value' Recalculate='1'>{text}</Value>" for name, text in [
            ("BIN_DIR", "$DIR/bin"), ("PLUGIN_DIR", "$BIN_DIR/p"), ("LIB_DIR", "$PLUGIN_DIR/l")])
        usual = self.target / "usual"
        usual.mkdir()
        (usual / "install.log").write_text("mine")
        packed = self.pack("<FN Dest='[LIB_DIR]'>a</FN><FN Dest='[DIR]' Condition=\"'[DIR]'==''\">b</FN>",
                           {"a": "a", "b": "b"}, f"<Value Name='DIR' DataType='value'>{usual}</Value>{follow}")
        self.place = self.target / "o'brien"
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual((self.place / "bin/p/l/a").read_text(), "a")
        self.assertFalse((self.place / "b").exists())
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), ["usual", "usual/install.log"])

    def test_passwords_stay_out_of_sight(self):
        answers = self.folder / "answers.xml"
        answers.write_text("<DefValues><Value Name='SECRET' DataType='value' Literal='1'>open//$sesame</Value></DefValues>")
        secret = ("<Value Name='SECRET' DataType='value'/>", "<Ask><Field Type='Password'>SECRET</Field></Ask>")
        for hidden in (False, True):
            more = "</DefValues><InstallerExcludeVariables><V>SECRET</V></InstallerExcludeVariables><DefValues>"
            packed = self.pack("", {}, secret[0] + more * hidden, dialogs=secret[1])
            done = self.install(packed, f"-configFile={answers}", "-debug=2")
            self.assertIn(success, done.stdout)
            debug, = self.folder.rglob("installer_debug_*.log")
            self.assertIn('[SECRET] = "***"', debug.read_text())
            self.assertNotIn("sesame", debug.read_text())
            debug.unlink()
            self.assertEqual(["VAR", "SECRET", "open//$sesame"] in self.log(), not hidden)
            self.assertEqual(self.uninstall(), removed)

    def test_questions(self):
        fields = "".join(f"<Field Type='{kind}' Label='{label}' {more}>{name}</Field>" for kind, label, name, more in [
            ("CheckBox", "D&amp;ocs &amp; more", "DOCS", ""), ("RadioButtons", "Kind", "KIND", "Content='a;&amp;b;c' Enable=\"1|'a'=='b'|1\""),
            ("EditBox", "Not for you", "DOCS", "Enable=\"'a'=='b'\""), ("Password", "Secret", "SECRET", "")])
        values = "".join(f"<Value Name='{name}' DataType='value'>{value}</Value>"
                         for name, value in [("DOCS", 1), ("KIND", 1), ("SECRET", "old")])
        packed = self.pack("", {}, values, dialogs=f"<Ask>{fields}</Ask>")
        command = [*self.as_root, packed, "-gui=0", f"-VARIABLE_DIR={self.place}"]
        done = subprocess.run(command, input="y\nNO\n2\n3\na//b\n", capture_output=True, text=True,
                              env=self.environment(), timeout=60)
        for text in ("Docs & more (no or [yes]): Please, answer with no or yes: ", "  2) b\n", "Enter your choice [1-3]: ",
                     "Choice 2 is disabled, choose something else!", "Secret [***]:"):
            self.assertIn(text, done.stdout)
        self.assertNotIn("Not for you", done.stdout)
        self.assertEqual(done.returncode, 0, done.stdout)
        for name, value in (("DOCS", "0"), ("KIND", "2"), ("SECRET", "a//b")):
            self.assertIn(["VAR", name, value], self.log())
        subprocess.run(["rm", "-rf", self.place], check=True)
        done = subprocess.run(command, stdin=subprocess.DEVNULL, capture_output=True, env=self.environment(), timeout=60)
        self.assertNotEqual(done.returncode, 0, "there is no usual answer for Kind, and nobody to ask")
        self.assertIn("\n[CTRL-C] Aborting installation...\n", self.interrupt(command)[1])
        self.assertFalse(self.place.exists())

    def test_what_closes_a_page_closes_it_on_a_console(self):
        serial = "<Field Type='EditBox' Label='Serial'>SERIAL</Field>"
        check = "<Trigger EvaluateOn='Start;Dynamic' Type='{}' Condition=\"{}\"/>"
        following = check.format("VarChange' Variable='OK' Value='1", "'[SERIAL]'=='RIGHT'")
        program = check.format("RunActions' Value='Check", "")
        button = "<Button Name='{}' EnableCondition='[OK]==1' x='9' y='9'>B</Button>"
        name = "<Field Type='EditBox' Label='Name' ValidationVariable='OK'>NAME</Field>"
        waiting = "<Button Name='Next' Disableable='1' x='9' y='9'>B</Button>"
        for page, answers, status in (
                (serial + following + button.format("Next"), "WRONG\nRIGHT\n", 0),
                (serial + following + button.format("Next"), "WRONG\n", -1),
                (serial + program + button.format("Next"), "0\n1\n", 0),
                (program + button.format("Next"), "\n" * 9, 1),  # there is nothing to answer
                (button.format("Cancel"), "\n" * 9, 1),
                (serial + program.replace("Start;Dynamic", "Button") + button.format("Next"), "0\n1\n", 0),
                (f"""<Ask Special='HasSubDialogs'>{program}{button.format('Next')}
                     <SubDialogs><Sub>{serial}</Sub></SubDialogs></Ask>""", "0\n1\n", 0),
                (f"<Ask>{serial}{program}</Ask><Told>{button.format('Next')}</Told>", "0\n" * 9, 1),
                (name + button.format("Next"), "\n\nX\n", 0),
                (name + button.format("Next"), "\n\n", -1),
                (name + waiting, "\n\n", -1),
                (name, "\n", 0),  # the usual button takes an empty text
                (name.replace("Label", "Condition='0' Label") + serial + waiting, "1\n", 0)):
            packed = self.pack("", {}, "".join(f"<Value Name='{name}' DataType='value'>0</Value>" for name in ("SERIAL", "OK")),
                               dialogs=page if page.startswith("<Ask") else f"<Ask>{page}</Ask>", changes="""<Check><RunProgram Wait="1" ResultVariable="OK"
                                 Arguments='-c "exit [SERIAL]"'>/bin/sh</RunProgram></Check>""")
            with self.subTest(page=page, answers=answers):
                command = [*self.as_root, packed, "-gui=0", f"-VARIABLE_DIR={self.place}"]
                done = subprocess.run(command, input=answers, capture_output=True, text=True, env=self.environment(), timeout=60)
                self.assertEqual((done.returncode, self.place.exists()), (status % 256, status == 0), done.stdout)
                self.assertNotIn("startup failed", done.stdout)  # beside what says why
                self.assertEqual(self.install(packed).stdout, success)  # nobody is asked
                subprocess.run(["rm", "-rf", self.place], check=True)

    def interrupt(self, command):
        """Answers the first question with Ctrl+C: the program's status and output."""
        asking = subprocess.Popen(command, stdin=subprocess.PIPE, stdout=subprocess.PIPE, env=self.environment())
        while asking.stdout.read(1) != b":":
            pass
        asking.send_signal(signal.SIGINT)
        status = asking.wait(60)  # with its input still open
        return status, asking.communicate()[0].decode()

    def test_console_says_why_and_not_too_often(self):
        packed = self.pack("", {}, changes=f"""<Shortcuts><Add Type='File' Dest='/proc' Target='[DIR]/a'>P.desktop</Add></Shortcuts>
          <IniFiles><Add FileName='/proc/p.ini' Section='a' Key='a'>1</Add></IniFiles>""")
        said = self.install(packed).stderr
        for line in "shortcut /proc/P.desktop", "[a]/a in /proc/p.ini":
            self.assertRegex(said, f"FAILED to create {re.escape(line)} \\(.+\\)")
        names = [str(number) for number in range(30)]
        packed = self.pack("".join(f"<FN Dest='/proc/none'>{name}</FN>" for name in names), dict.fromkeys(names, ""))
        lines = self.install(packed).stderr.splitlines()
        self.assertEqual((len(lines), lines[-1]), (13, "... and 18 more"), lines)

    def test_what_was_refused_is_no_success(self):
        for last, status in ("BadFinish;Finish", 255), ("Finish", 0):
            page = (f"""<Refused Special="{last}" Condition="'[SERIAL]'!='ABC'"><Text>The serial number is wrong.</Text>"""
                    "</Refused>")
            packed = self.pack("", {}, dialogs=page, values='<Value Name="SERIAL" DataType="cmdlinearg"></Value>')
            for option in "-auto", "-gui=0":
                done = self.run_installer(option, f"-VARIABLE_DIR={self.place}", installer=packed)
                self.assertEqual((done.returncode, self.left()), (status, []), done.stdout)
                self.assertIn("Nothing was installed.", done.stdout)
                self.assertEqual("is wrong" in done.stdout, status != 0 or option != "-auto")
        self.assertEqual(self.install(packed, "-SERIAL=ABC").stdout, success)

    def test_last_question_changes_nothing(self):
        packed = self.pack("", {}, "<Value Name='MORE' DataType='value'>1</Value>",
                           after="<Done Special='Finish'><Field Type='EditBox' Label='More'>MORE</Field></Done>")
        status, output = self.interrupt([*self.as_root, packed, "-gui=0", f"-VARIABLE_DIR={self.place}"])
        self.assertEqual((status, "Aborting" in output), (0, False), output)
        self.assertEqual(self.uninstall(), removed)

    def test_cancelled_while_it_starts(self):
        packed = self.pack('<FN Dest="[DIR]">large</FN>', {"large": os.urandom(1 << 24)})

        def interrupt():  # the installer finds the signal when it begins
            signal.pthread_sigmask(signal.SIG_BLOCK, [signal.SIGINT])
            os.kill(os.getpid(), signal.SIGINT)

        done = subprocess.run([*self.as_root, packed, "-auto", f"-VARIABLE_DIR={self.place}"], preexec_fn=interrupt,
                              stdin=subprocess.DEVNULL, capture_output=True, env=self.environment(), timeout=60)
        self.assertEqual((done.returncode, done.stdout), (1, b"\n[CTRL-C] Aborting installation...\n"))
        self.assertFalse(self.place.exists())


if __name__ == "__main__":
    main()
