#include "player/shell/heartbeat.h"

#include "player/shell/application.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QElapsedTimer>

#include <thread>

namespace {

int steps = 0;
int left = 0;

void run_until(int wanted)
{
    while (steps < wanted)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

TEST(heartbeat, jobs_go_on_without_a_rest)
{
    application_object();
    add_heartbeat_job([] {
        if (steps == 100) QCoreApplication::processEvents(); // as a dialog would
        ++steps;
        return --left > 0;
    });
    QElapsedTimer time;
    time.start();
    left = 1000;
    const heartbeat beats;
    run_until(1000);
    // A job that has to wait for others is called again once they are ready.
    for (int i = 1; i <= 100; ++i) {
        std::thread(wake).join();
        run_until(1000 + i);
    }
    EXPECT_LT(time.elapsed(), 20'000) << "a resting heart would need 275 s";
}

} // namespace
