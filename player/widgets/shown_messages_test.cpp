/*
 * Runs a real Qt event loop to check which errors reach the box: those reported directly on this
 * thread while a scope lives do, in order, and those of another thread, a nested loop or a later
 * time don't.
 */
#include "player/widgets/shown_messages.h"

#include "player/base/command_messages.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMessageBox>
#include <QTimer>

#include <thread>

namespace {

QString shown_box()
{
    const auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
    return box ? box->text() : QString();
}

TEST(command_messages_shown, one_box_for_what_an_action_itself_reports)
{
    int count = 1;
    char name[] = "test";
    char* words[] = {name};
    // Qt keeps referring to count and words, so both have to outlive the application.
    const QApplication application(count, words);
    {
        const command_messages_shown outer;
        report_open_error("<b>a</b>.png");
        std::thread([] { report_open_error("thread"); }).join();
        QEventLoop menu;
        QTimer::singleShot(0, &menu, [&] {
            report_open_error("playback");
            menu.quit();
        });
        menu.exec();
        // An inner scope opens no box of its own: its line joins that of the outer one.
        const command_messages_shown inner;
        report_open_error("b.png");
    }
    report_open_error("later");
    QString text;
    QTimer::singleShot(100, &application, [&] {
        text = shown_box();
        QApplication::closeAllWindows();
        // Quits only in a later turn of the loop, after the box was told to close.
        QTimer::singleShot(0, &application, &QCoreApplication::quit);
    });
    QApplication::exec();
    EXPECT_EQ(text, "\"<b>a</b>.png\": Open error\n\"b.png\": Open error");
    EXPECT_EQ(shown_box(), "");
    command_message_hook = nullptr;
}

} // namespace
