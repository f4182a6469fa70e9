#include "installer/front/patched_blocks.h"
#include "installer/front/program_main.h"
#include "installer/window/wx_gui.h"

// What the program without windows hands over to.
extern "C" [[gnu::visibility("default")]] int runWithWindows(int count, char** words,
                                                             const volatile void* blocks)
{
    takePatchedBlocks(blocks);
    return programMain(count, words, [](bool uninstall) -> std::unique_ptr<GenericUI> {
        if (!WxGUI::hasDisplay()) return nullptr;
        return std::make_unique<WxGUI>(uninstall);
    });
}
