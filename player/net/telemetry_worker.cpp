#include "player/net/telemetry_worker.h"

#include <QNetworkReply>
#include <QNetworkRequest>
#include <QUrl>

#include <xxhash.h>

namespace detail {

telemetry_worker::telemetry_worker()
{
    home_.moveToThread(this);
}

void telemetry_worker::post(const QByteArray& report)
{
    ++pending_; // whoever asks from now on has to wait for it
    QMetaObject::invokeMethod(
        &home_, [this, report] { send(report); }, Qt::QueuedConnection);
}

void telemetry_worker::run()
{
    network_ = std::make_unique<QNetworkAccessManager>();
    network_->connectToHostEncrypted(ZANTOR_REPORT_HOST);
    exec();
    network_.reset();
}

void telemetry_worker::send(const QByteArray& report)
{
    const auto size = static_cast<std::size_t>(report.size());
    QNetworkRequest request(QUrl("https://" ZANTOR_REPORT_HOST "/sink"));
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/octet-stream");
    request.setHeader(QNetworkRequest::ContentLengthHeader, report.size());
    request.setRawHeader("X-Content-Hash",
                         QByteArray::number(qulonglong{XXH64(report.constData(), size, ZANTOR_REPORT_SEED)}));
    request.setRawHeader("Accept-Language", "*"); // else it's the user's languages
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    QNetworkReply* const reply = network_->post(request, report);
    connect(reply, &QNetworkReply::finished, &home_, [this, reply] {
        --pending_;
        reply->deleteLater();
    });
}

} // namespace detail
