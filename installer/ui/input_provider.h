#pragma once

#include "platform/console_input.h"

#include <atomic>
#include <string>
#include <vector>

enum class AnswerMatch { wholeWord, beginning }; // without regard to case, and with it

// Who answers the questions of a console run.
class InputProvider
{
  public:
    virtual ~InputProvider() = default;
    virtual bool init() { return true; }

    struct TextQuestion {
        const char* text;
        std::string usual;     // the answer of an empty line
        std::string otherwise; // the same when `usual` is empty
        bool isSecret = false;
    };
    virtual bool askText(const TextQuestion& question, std::string& answer) = 0; // false when cancelled
    // 0 or 1, -1 when cancelled. A usual answer of -1 is none.
    virtual int askChoice(const char* question, int usual, const char* first, const char* second,
                          AnswerMatch match) = 0;
    struct Option {
        std::string text;
        bool enabled = true;
    };
    // The option's number, -1 when cancelled or, if the question allows that, for none.
    virtual int askRadio(const char* question, int usual, const std::vector<Option>& options,
                         bool allowsNone) = 0;
    virtual void showText(const char* text) = 0;
    virtual void waitForEnter(const char*) {}
    virtual void finish(bool) {} // true after a failure

    virtual bool isAsked() const { return false; } // somebody reads the pages
    // The run is cancelled when the input ends before the first answer.
    virtual void expectAnswer() {}
    // False when the same questions would get the same answers. A user who has left cancels the run then.
    virtual bool canAnswerAgain() { return false; }
    virtual void cancel() {} // from any thread
    virtual bool isCancelled() const { return false; }
};

// The user at the terminal.
class User : public InputProvider
{
  public:
    bool askText(const TextQuestion& question, std::string& answer) override;
    int askChoice(const char* question, int usual, const char* first, const char* second,
                  AnswerMatch match) override;
    int askRadio(const char* question, int usual, const std::vector<Option>& options,
                 bool allowsNone) override;
    void showText(const char* text) override;
    void waitForEnter(const char* text) override;
    bool isAsked() const override { return true; }
    void expectAnswer() override { isExpected_ = true; }
    bool canAnswerAgain() override;
    void cancel() override;
    bool isCancelled() const override { return cancelled_; }

  private:
    bool readLine(std::string& line, bool isSecret = false);

    platform::console_input input_;
    std::atomic<bool> cancelled_ = false;
    bool hasLeft_ = false; // the input has ended
    bool isExpected_ = false;
    int lineCount_ = 0;
};

// Nobody: each question has its usual answer.
class Automated : public InputProvider
{
  public:
    // The answers file is read by the engine; here it is only checked. The path may be empty.
    Automated(const char* answersFile, bool uninstall) : answersFile_(answersFile), uninstall_(uninstall) {}
    bool init() override;
    bool askText(const TextQuestion& question, std::string& answer) override;
    int askChoice(const char* question, int usual, const char* first, const char* second,
                  AnswerMatch match) override;
    int askRadio(const char* question, int usual, const std::vector<Option>& options,
                 bool allowsNone) override;
    void showText(const char* text) override;
    void finish(bool failed) override;

  private:
    const std::string answersFile_;
    const bool uninstall_;
};
