"""The end of the session: desktops ask their programs first, and then their user, who may call it off."""

import ctypes

from harness import ViewTest, main, wait_for

ice, sm = ctypes.CDLL("libICE.so.6"), ctypes.CDLL("libSM.so.6")
pointer = ctypes.c_void_p
for function in ice.IceAcceptConnection, ice.IceComposeNetworkIdList, sm.SmsGenerateClientID:
    function.restype = pointer


class Desktop:
    """A session manager with one program."""

    def __init__(self):
        self.said, self.callbacks = [], []  # by the program; the library's
        fault, count, ways = ctypes.create_string_buffer(256), ctypes.c_int(), ctypes.POINTER(pointer)()
        anybody = self.callback(lambda *_: 1)
        assert sm.SmsInitialize(b"desktop", b"1", self.callback(self.meet), None, anybody, 256, fault), fault.value
        assert ice.IceListenForConnections(ctypes.byref(count), ctypes.byref(ways), 256, fault), fault.value
        self.way = pointer(ways[count.value - 1])  # the others are for other machines
        ice.IceSetHostBasedAuthProc(self.way, anybody)
        self.address = ctypes.string_at(ice.IceComposeNetworkIdList(1, ctypes.byref(self.way))).decode()

    def callback(self, function):
        self.callbacks.append(ctypes.CFUNCTYPE(ctypes.c_int, *[pointer] * 5)(function))
        return self.callbacks[-1]

    def meet(self, program, _, mask, table, __):
        self.program = pointer(program)
        answers = {"is here": lambda: sm.SmsRegisterClientReply(self.program, pointer(sm.SmsGenerateClientID(self.program))),
                   "wants to ask": lambda: sm.SmsInteract(self.program)}
        sayings = "is here", "wants to ask", "has asked", "", "", "is ready", "", "", "", ""
        for i, words in enumerate(sayings):
            def hear(*_, words=words):
                self.said.append(words)
                answers.get(words, int)()
                return 1
            ctypes.cast(table, ctypes.POINTER(pointer))[2 * i] = ctypes.cast(self.callback(hear), pointer).value
        ctypes.cast(mask, ctypes.POINTER(ctypes.c_ulong))[0] = (1 << len(sayings)) - 1
        return 1

    def accept(self):
        self.connection = pointer(ice.IceAcceptConnection(self.way, ctypes.byref(ctypes.c_int())))
        self.wait("is here")

    def wait(self, words):
        while words not in self.said:
            ice.IceProcessMessages(self.connection, None, None)

    def ask(self):
        self.said.clear()
        everything, shutdown, any_question, in_no_hurry = 0, 1, 2, 0
        sm.SmsSaveYourself(self.program, everything, shutdown, any_question, in_no_hurry)
        self.wait("is ready")


class Logout(ViewTest):
    def test_closes_nothing_until_it_comes_and_keeps_all_work_then(self):
        desktop = Desktop()
        self.player = self.start_player("--new_text_layer=9,9,25", SESSION_MANAGER=desktop.address)
        desktop.accept()
        self.player.window()
        desktop.ask()
        sm.SmsShutdownCancelled(desktop.program)
        self.expect("1", "layer_count")

        self.tell("--new_text_layer")
        self.player.window("^Text$").tool("xdotool type --window WINDOW 'a note'")
        desktop.ask()
        sm.SmsDie(desktop.program)
        self.assertEqual(self.player.wait(), 0)
        kept = sorted((self.folder / ".zantorplayer/unsaved").glob("*.zplcomp"))
        self.assertEqual(self.run_player(str(kept[-1]), "--print=%{layer_count} %{1:text}", "--exit").stdout, "2 a note\n")


if __name__ == "__main__":
    main()
