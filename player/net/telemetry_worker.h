#pragma once

#include <QByteArray>
#include <QNetworkAccessManager>
#include <QThread>

#include <atomic>
#include <memory>

namespace detail {

// The thread that posts reports. Whether they arrive, nobody looks at, and none is sent twice.
class telemetry_worker : public QThread
{
  public:
    telemetry_worker();

    // From the interface thread.
    void post(const QByteArray& report);
    int pending() const { return pending_; }

  private:
    void run() override;
    void send(const QByteArray& report);

    QObject home_; // lives on this thread: what is to be done here goes through it
    std::unique_ptr<QNetworkAccessManager> network_; // made here, too: one that has moved misbehaves
    std::atomic<int> pending_ = 0;
};

} // namespace detail
