#include "installer/ui/console_ui.h"

#include "installer/run/operations.h"
#include "installer/run/page_actions.h"
#include "installer/ui/console_fields.h"
#include "installer/variables/variable_references.h"
#include "platform/environment.h"
#include "platform/system.h"
#include "utility/color_print.h"
#include "utility/integer_text.h"

#include <cstdio>
#include <set>
#include <utility>

namespace {

bool showsColours()
{
    static const bool shows = [] {
        const auto wish = platform::get_environment("ZANTOR_INSTALLER_COLOR_OUTPUT");
        return !wish || TUtils::parseInt(wish->c_str()) != 0;
    }();
    return shows;
}

} // namespace

int ConsoleUI::runMainLoop(const std::function<int()>& start)
{
    // Programs write into the same log, and what comes first has to stand there first.
    std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
    const int result = start();
    return exitCode_.value_or(result);
}

int ConsoleUI::startUI(TUtils::ErrorCode& error)
{
    if (!isChosen_) input_->expectAnswer();
    walk();
    if (input_->isCancelled() && !exitCode_) {
        std::string reason = "Nobody answers the questions.";
        if (!isChosen_) reason = reason + "\n" + adviceWithoutUser;
        error = TUtils::ErrorCode::make("ConsoleUI::startUI", -1, "%s", reason.c_str());
        walkResult_ = -1;
    }
    if (const auto advice = adviceOfPage()) {
        if (!advice->empty()) std::fprintf(stderr, "%s\n", advice->c_str());
        setExitCode(-1); // and nobody has to say more
    }
    if (walkResult_ == 0 && !ignoreErrors_) {
        walkResult_ = dialogManager_->lastOperationResult();
        // The page has said why.
        if (walkResult_ == 0 && !exitCode_ && dialogManager_->hasEndedBadly()) setExitCode(-1);
    }
    return walkResult_;
}

void ConsoleUI::walk()
{
    bool passes = dialogManager_->showFirstDialog() > 0;
    while (!isCancelled() && !dialogManager_->isFinished() && walkResult_ == 0) {
        const DialogRecord* dialog = installer_->getDialog(dialogManager_->currentDialogId());
        if (dialog && dialog->is(specialAutomated) && dialog->dialogCondition) {
            while (!isCancelled() && dialogManager_->evaluateDialogCondition() == 0)
                platform::sleep_ms(100);
            if (isCancelled()) return;
        }
        if (!std::exchange(passes, false) && endsHere()) return;
        // A check page that was entered again would only say the same once more.
        const bool isHeld =
            dialog && !dialog->is(specialWeakCondition) && dialogManager_->evaluateDialogCondition() == 0;
        walkResult_ = isHeld ? -1 : dialogManager_->shiftNext(1);
    }
}

// In a window nobody would come further than this page. Whoever isn't there to read it isn't stopped.
bool ConsoleUI::endsHere()
{
    const DialogPosition position = dialogManager_->currentDialogId();
    const DialogRecord* page = installer_->getDialog(position);
    if (!page || page->dialogCondition || doesWork(page->name.view()) || dialogManager_->isOnLastPage() ||
        !input_->isAsked() || wayOn(position) == WayOn::open)
        return false;
    std::fputs("There is no way on from here.\n", stderr);
    if (!dialogManager_->hasChangedSystem()) setExitCode(1); // nothing was installed
    return true;
}

bool ConsoleUI::isCancelled() const
{
    return dialogManager_->isCancelled() || input_->isCancelled();
}

// What the user has to do before the check page lets him go on; empty if that page has said it already.
std::optional<std::string> ConsoleUI::adviceOfPage() const
{
    const DialogRecord* page = installer_->getDialog(dialogManager_->currentDialogId());
    const bool isHeld = page && page->dialogCondition && walkResult_ != 0 &&
                        installer_->getInstallerState() == InstallerState::blocked;
    if (!isHeld) return {};
    if (!quiet_ && page->name.view() == "RunningApps") return "";
    return page->dialogCondition->advice(installer_->system());
}

// Later dialogs may have gone well, and still the product isn't there.
void ConsoleUI::finishStartUI()
{
    wipeProgressLine();
    const bool failed = walkResult_ != 0 || exitCode_.value_or(0) != 0 ||
                        (installer_->installationFailed() && !ignoreErrors_);
    const TextLineList& errors = *installer_->getErrorSummary();
    // Also what a successful run couldn't do, such as removing a file of the version before.
    if (quiet_ && errors.getCount() > 0)
        std::fprintf(stderr, "%s\n", firstLinesOf(errors).c_str()); // otherwise the pages have shown them
    const std::string idle = dialogManager_->isFinished() ? dialogManager_->nothingDone() : "";
    if (!idle.empty()) std::puts(idle.c_str());
    if (failed || idle.empty()) input_->finish(failed);
}

int ConsoleUI::showDialog(DialogPosition page)
{
    if (page_.dialog < 0 && !quiet_) {
        constexpr const char* stars = "*******************************";
        std::printf("%s\n%-30s*\n%s\n", stars,
                    uninstall_ ? "* Zantor Group uninstaller" : "* Zantor Group installer", stars);
        std::fflush(stdout);
    }
    return showSubDialog({page.dialog, -1});
}

int ConsoleUI::showSubDialog(DialogPosition page)
{
    const DialogRecord* dialog = installer_->getDialog(page);
    if (!dialog) return -1;
    saysWhy_ = dialog->dialogCondition || dialog->is(specialBadFinish);
    if (page != page_) shownControls_ = 0;
    page_ = page;
    validateFields(page);
    for (; shownControls_ < dialog->controls.length() && !isCancelled(); ++shownControls_) {
        const DialogControlRecord& control = dialog->controls[shownControls_];
        if (control.type == ControlType::text) showText(control);
        if (control.type == ControlType::richText || control.type == ControlType::htmlText ||
            control.type == ControlType::plainText)
            showLongText(control);
    }
    const bool isAnswered = askFields(page);
    if (!dialog->is(specialAutoNext) && !changesProducts(dialog->name.view()))
        isConfirmed_ = isAnswered || quiet_;
    return 0;
}

void ConsoleUI::confirmChange()
{
    if (!isConfirmed_) input_->waitForEnter("Press Enter to continue, or Ctrl+C to cancel...");
    isConfirmed_ = true;
    heedCancel();
}

void ConsoleUI::showText(const DialogControlRecord& control)
{
    VariableManager& variables = *installer_->getVariableManager();
    if ((quiet_ && !saysWhy_) || variables.evaluateCondition(control.condition.c_str()) == 0) return;
    std::string text(variables.expandToString(control.text.c_str()).view());
    std::erase_if(text, [](char c) {
        const auto byte = static_cast<unsigned char>(c);
        return (byte < 32 && (byte < '\t' || byte > '\r')) || byte == 127;
    });
    if (text.empty()) return;
    if (hasProgressLine_) wipeProgressLine();
    std::printf("%s\n", text.c_str());
    std::fflush(stdout);
}

// True when there was a question to answer.
bool ConsoleUI::askFields(DialogPosition page)
{
    bool isAnswered = false;
    for (bool isAgain = false; !isCancelled(); isAgain = true) {
        if (isAgain)
            std::puts("\nThis can't go on with these answers. Answer again, or press Ctrl+C to cancel.");
        hasQuestion_ = false;
        for (int i = 0; i < installer_->getFieldCount(page) && !isCancelled(); ++i) {
            const DialogFieldRecord& field = *installer_->getField(page, i);
            if (!askField(field, *input_, *installer_)) continue;
            isAnswered = true;
            hasQuestion_ |= field.type != FieldType::diskSpace;
            validateFields(page);
            if (!isCancelled()) dialogManager_->evaluateDialogTriggers(momentDynamic, page);
        }
        if (isCancelled() || !hasQuestion_ || wayOn(page) != WayOn::closed) break;
        dialogManager_->evaluateDialogTriggers(momentButton,
                                               page); // a window may have a button for the check
        if (wayOn(page) != WayOn::closed || !input_->canAnswerAgain()) break;
    }
    heedCancel();
    return isAnswered;
}

// Those of its dialog, too, which shares the screen with it.
bool ConsoleUI::validateFields(DialogPosition page)
{
    bool isValid = true;
    for (const DialogPosition place : {DialogPosition{page.dialog, -1}, page})
        for (int i = 0; i < installer_->getFieldCount(place); ++i)
            isValid &= validateField(*installer_->getField(place, i), *installer_->getVariableManager());
    return isValid;
}

// The walk has to know before a page does what it stands for.
void ConsoleUI::heedCancel()
{
    if (input_->isCancelled()) dialogManager_->performButtonActions("ExitConfirmed");
}

// What the fields and triggers of a page set, and those of its dialog, which shares the screen with it.
std::set<std::string> ConsoleUI::variablesOf(DialogPosition page, int moments) const
{
    std::set<std::string> names;
    for (const DialogPosition place : {page, DialogPosition{page.dialog, -1}}) {
        const DialogRecord* dialog = installer_->getDialog(place);
        if (!dialog) continue;
        names.merge(installer_->variablesSetBy(moments, dialog->triggers));
        for (int i = 0; i < installer_->getFieldCount(place); ++i) {
            names.emplace(installer_->getField(place, i)->variable.view());
            names.emplace(installer_->getField(place, i)->validationVariable.view());
        }
    }
    return names;
}

// What the page's buttons say. An answer, or what its triggers make of it, may close the way: who doesn't
// accept a licence gets no product. What earlier pages have asked can't be answered otherwise here.
ConsoleUI::WayOn ConsoleUI::wayOn(DialogPosition page)
{
    VariableManager& variables = *installer_->getVariableManager();
    const int whileShown = momentStart | momentDynamic | momentDialog;
    const std::set<std::string> own =
        variablesOf(page, hasQuestion_ ? whileShown | momentButton : whileShown);
    std::set<std::string> earlier;
    for (int dialog = 0; dialog < page.dialog; ++dialog) {
        for (int sub = -1; sub < installer_->getSubDialogCount(dialog); ++sub)
            earlier.merge(variablesOf({dialog, sub}, whileShown | momentEnd));
    }
    const auto names = [](std::string_view condition, const std::set<std::string>& some) {
        std::string_view before, name;
        while (takeBracketName(condition, before, name)) {
            name = name.substr(name.starts_with('?'), name.find(':')); // "?NAME", "NAME:START"
            if (some.contains(std::string(name))) return true;
        }
        return false;
    };
    const bool isValid = validateFields(page);
    bool hasButton = false, leadsOn = false;
    for (const DialogPosition place : {page, DialogPosition{page.dialog, -1}}) {
        for (int i = 0; i < installer_->getButtonCount(place); ++i) {
            const DialogButtonRecord& button = *installer_->getButton(place, i);
            if (variables.evaluateCondition(button.condition.c_str()) == 0) continue;
            hasButton = true;
            if (button.dialogShift <= 0) continue;
            const std::string_view condition = button.enableCondition.view();
            const bool isEnabled = variables.evaluateCondition(button.enableCondition.c_str()) != 0;
            const bool waits = !isValid && (button.flags & buttonDisableable);
            if (waits || (!isEnabled && names(condition, own))) return WayOn::closed;
            leadsOn |= isEnabled || !names(condition, earlier);
        }
    }
    return leadsOn || !hasButton ? WayOn::open : WayOn::none;
}

// On a thread of its own, while a question may wait for its answer.
bool ConsoleUI::onCancelRequest(DialogPosition page)
{
    if (!input_ || !installer_) return false;
    const auto isLast = [&](DialogPosition position) {
        const DialogRecord* record = installer_->getDialog(position);
        return record && record->is(specialFinish) && !record->is(specialBadFinish);
    };
    if (isLast(page) || isLast({page.dialog, -1})) { // all is done, and there is nothing left to abort
        setExitCode(0);
        input_->cancel();
        return true;
    }
    const InstallerState state = installer_->getInstallerState();
    const bool isRunning = state == InstallerState::running, isBusy = state == InstallerState::busy;
    int skip = 0;
    const TUtils::CharString message = installer_->getAbortMessage(state, skip);
    if (skip != 1) {
        if (!message.empty())
            std::printf("%s\n", message.c_str());
        else if (isRunning)
            std::fputs("\n[CTRL-C] The installation is running and can not be aborted!\n", stdout);
        else if (isBusy)
            std::fputs("\n[CTRL-C] The installer is busy and cannot be interrupted\n", stdout);
        else
            std::fputs("\n[CTRL-C] Aborting installation...\n", stdout);
        std::fflush(stdout);
    }
    if (isRunning || isBusy) return false;
    setExitCode(1); // nothing was installed
    input_->cancel();
    return true;
}

bool ConsoleUI::messageBox(const char* text, Question kind)
{
    if (!text || !*text) return false;
    if (quiet_) return true;
    std::putchar('\n');
    switch (kind) {
    case Question::okCancel:
        return input_->askChoice(text, 0, "OK", "Cancel", AnswerMatch::beginning) != 1;
    case Question::yesNo:
        return input_->askChoice(text, 0, "yes", "no", AnswerMatch::wholeWord) != 1;
    case Question::acknowledge:
        input_->showText(text);
        return true;
    }
    return true;
}

bool ConsoleUI::agrees(const char* text)
{
    return input_->askChoice(text, 1, "yes", "no", AnswerMatch::wholeWord) == 0;
}

void ConsoleUI::setStatusText(const char* text)
{
    if (quiet_ || !text || hasProgressLine_) return;
    std::string_view line = text;
    if (line.ends_with('\n')) line.remove_suffix(1);
    std::printf("%.*s\n", static_cast<int>(line.size()), line.data());
}

void ConsoleUI::appendLogText(const char* text, bool)
{
    if (!quiet_ && text) std::printf("%s\n", text);
}

int ConsoleUI::startProgressLine()
{
    hasProgressLine_ = true;
    return 0;
}

int ConsoleUI::endProgressLine()
{
    wipeProgressLine();
    return 0;
}

void ConsoleUI::wipeProgressLine()
{
    hasProgressLine_ = false;
    if (quiet_) return;
    std::printf("\r%78s\r", "");
    std::fflush(stdout);
    std::putchar('\n');
}

void ConsoleUI::showMessage(const char* text, const char* caption, MessageKind kind, int flags)
{
    constexpr struct {
        const char* colour;
        const char* caption;
    } kinds[] = {
        {"\33[0;32m", "Zantor Group Installer Information"},
        {"\33[0;33m", "Zantor Group Installer Warning"},
        {"\33[0;31m", "Zantor Group Installer Error"},
    };
    if (!text || !*text) return;
    const auto& usual = kinds[static_cast<int>(kind)];
    if ((!caption || !*caption) && !(flags & messageUntitled)) caption = usual.caption;
    std::string message;
    if (caption && *caption) message = std::string(usual.colour) + "[" + caption + "]\33[0m\n";
    message = message + text + "\n";
    tutils_cprint(showsColours(), message.data());
}
