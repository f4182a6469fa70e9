#include "installer/ui/input_provider.h"
#include "platform/console.h"
#include "utility/ascii.h"

#include <charconv>
#include <cstdio>

using TUtils::sameIgnoringCase;

// False when there is nothing more to come: the run is cancelled then, or the input has ended.
bool User::readLine(std::string& line, bool isSecret)
{
    using Outcome = platform::console_input::outcome;
    std::fflush(stdout);
    const Outcome outcome = isSecret ? input_.read_hidden(line) : input_.read_line(line);
    if (isSecret) std::putchar('\n');
    hasLeft_ |= outcome == Outcome::end;
    constexpr int mostLines = 1000; // "yes" answers for ever, and "y" is no answer to some questions
    const bool isEndless = ++lineCount_ > mostLines && !platform::input_is_terminal();
    if (outcome == Outcome::cancelled || (hasLeft_ && isExpected_) || isEndless) cancelled_ = true;
    isExpected_ = false;
    while (line.ends_with('\r'))
        line.pop_back();
    return outcome == Outcome::line;
}

void User::cancel()
{
    cancelled_ = true;
    input_.cancel();
}

bool User::canAnswerAgain()
{
    if (hasLeft_) cancelled_ = true;
    return !cancelled_;
}

bool User::askText(const TextQuestion& question, std::string& answer)
{
    const std::string& usual = question.usual.empty() ? question.otherwise : question.usual;
    std::fputs(question.text, stdout);
    if (usual.empty())
        std::fputs(":", stdout);
    else
        std::printf(" [%s]:", question.isSecret ? "***" : usual.c_str());
    const bool isAnswered = readLine(answer, question.isSecret);
    if (cancelled_) return false;
    if (!isAnswered && usual.empty()) cancelled_ = true; // nobody is there to answer
    if (answer.empty()) answer = usual;
    return !cancelled_;
}

int User::askChoice(const char* question, int usual, const char* first, const char* second, AnswerMatch match)
{
    const auto answers = [&](const std::string& line, std::string_view answer) {
        return match == AnswerMatch::wholeWord ? sameIgnoringCase(line, answer) : answer.starts_with(line);
    };
    const auto mark = [&](int index, const char* answer) {
        return index == usual ? "[" + std::string(answer) + "]" : std::string(answer);
    };
    const auto ask = [&] {
        std::printf("%s (%s or %s): ", question, mark(0, first).c_str(), mark(1, second).c_str());
    };
    ask();
    for (std::string line;;) {
        const bool isAnswered = readLine(line);
        if (cancelled_) return -1;
        if (line.empty()) {
            if (usual == 0 || usual == 1) return usual;
            if (!isAnswered) {
                cancelled_ = true;
                return -1;
            }
            ask();
            continue;
        }
        const bool isFirst = answers(line, first), isSecond = answers(line, second);
        if (isFirst != isSecond) return isFirst ? 0 : 1;
        std::printf("Please, answer with %s or %s: ", first, second);
    }
}

int User::askRadio(const char* question, int usual, const std::vector<Option>& options, bool allowsNone)
{
    const int count = static_cast<int>(options.size());
    const auto isEnabled = [&](int i) {
        return i >= 0 && i < count && options[static_cast<std::size_t>(i)].enabled;
    };
    const bool hasUsual = isEnabled(usual);
    std::printf("%s\n", question);
    for (int i = 0; i < count; ++i)
        std::printf("  %d) %s\n", i + 1, options[static_cast<std::size_t>(i)].text.c_str());
    for (std::string line;;) {
        std::printf("Enter your choice [1-%d", count);
        if (hasUsual) std::printf(", default is %d", usual + 1);
        std::fputs("]: ", stdout);
        const bool isAnswered = readLine(line);
        if (cancelled_) return -1;
        if (line.empty()) {
            if (hasUsual || allowsNone) return hasUsual ? usual : -1;
            if (isAnswered) continue;
            cancelled_ = true;
            return -1;
        }
        int choice = 0;
        const auto parsed = std::from_chars(line.data(), line.data() + line.size(), choice);
        if (parsed.ptr != line.data() + line.size() || choice < 1 || choice > count)
            std::printf("Please, answer with a number (1 to %d)\n", count);
        else if (!isEnabled(choice - 1))
            std::printf("Choice %d is disabled, choose something else!\n", choice);
        else
            return choice - 1;
    }
}

void User::showText(const char* text)
{
    std::printf("%s\n", text);
    waitForEnter("Press Enter to continue...");
}

void User::waitForEnter(const char* text)
{
    std::string line;
    std::fputs(text, stdout);
    readLine(line);
}
