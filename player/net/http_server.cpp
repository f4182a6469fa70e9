#include "player/net/http_server.h"

#include "platform/system.h"
#include "platform/tcp.h"
#include "platform/thread.h"
#include "player/base/app_folders.h"
#include "player/net/http_answer.h"
#include "player/net/http_request.h"
#include "player/net/http_route.h"
#include "player/net/http_users.h"

#include <QSocketNotifier>
#include <QTimer>

#include <algorithm>
#include <atomic>
#include <stdexcept>

namespace {

constexpr int most_connections = 64;
constexpr int time_for_request = 10'000; // ms
constexpr int time_to_close = 1'000;
constexpr std::size_t stack_bytes = 512 << 10;

void request_image()
{
    if (http_image_requested) http_image_requested();
}

// A browser that has connected, and the thread that answers it.
class connection
{
  public:
    connection(platform::tcp_connection socket, std::shared_ptr<const http_users> users,
               http_pictures& pictures, std::function<void()> tell_end)
        : socket_(std::move(socket)), users_(std::move(users)), pictures_(pictures),
          tell_end_(std::move(tell_end))
    {
    }
    ~connection()
    {
        if (!runs_) return;
        socket_.shut_down();
        thread_.join();
    }
    connection(const connection&) = delete;
    connection& operator=(const connection&) = delete;

    bool start() { return runs_ = thread_.start(enter, this, stack_bytes) == 0; }

    bool has_ended() const { return stage_ == stage::ended; }
    bool is_busy() const { return stage_ == stage::reading || stage_ == stage::answering; }
    // Ends it unless its request is complete. Returns whether it did.
    bool drop()
    {
        stage expected = stage::reading;
        if (!stage_.compare_exchange_strong(expected, stage::dropped)) return false;
        socket_.shut_down();
        return true;
    }

  private:
    enum class stage { reading, answering, dropped, ended };

    static void enter(void* self) { static_cast<connection*>(self)->run(); }
    void run();
    void answer();
    void send_route(const http_route& route);

    platform::tcp_connection socket_;
    std::shared_ptr<const http_users> users_;
    http_pictures& pictures_;
    std::function<void()> tell_end_;
    std::int64_t last_moment_ = platform::clock_ms() + time_for_request; // for the request
    std::atomic<stage> stage_ = stage::reading;
    platform::thread thread_;
    bool runs_ = false;
};

void connection::run()
{
    platform::name_thread("web server");
    try {
        answer();
    } catch (const std::exception&) { // without memory, one browser gets no answer
    }
    socket_.finish(platform::clock_ms() < last_moment_ ? time_to_close : 0);
    stage_ = stage::ended;
    try {
        tell_end_();
    } catch (const std::exception&) { // the next connection notices as well
    }
}

void connection::answer()
{
    const auto request = read_http_request(
        [this](char* to, std::size_t size) { return socket_.receive(to, size, last_moment_); });
    stage expected = stage::reading;
    if (!stage_.compare_exchange_strong(expected, stage::answering)) return;
    if (!request)
        http_send_error_page(socket_, 400, "Bad request");
    else if (!users_->admit(request->user, request->password))
        http_send_error_page(socket_, 401, "Authorization failed");
    else
        send_route(route_http_path(request->path));
}

void connection::send_route(const http_route& route)
{
    if (route.error) return http_send_error_page(socket_, route.error, route.error_text);
    if (route.width > 0) {
        const auto jpeg = pictures_.wait_for(route.width, route.height, route.whole);
        if (!jpeg) return http_send_error_page(socket_, 500, "Image not available");
        return http_send_bytes(socket_, "image/jpeg", jpeg->data(), jpeg->size(), route.refresh_after);
    }
    const std::string folder = app_folder_path(app_folder::web);
    if (folder.empty()) return http_send_error_page(socket_, 500, "Root folder not found");
    http_send_file(socket_, folder + route.file, http_content_type(route.file), route.refresh_after);
}

class http_server : public QObject
{
  public:
    ~http_server() override
    {
        pictures.end();
        connections_.clear();
    }

    void start(int port);
    void stop();
    bool is_listening() const { return listener_.is_open(); }

    http_pictures pictures{request_image};

  private:
    void take_waiting();
    bool make_room();

    platform::tcp_listener listener_;
    std::unique_ptr<QSocketNotifier> notifier_; // off while nobody else can be let in
    std::shared_ptr<const http_users> users_;
    std::list<connection> connections_; // the oldest first
};

void http_server::start(int port)
{
    stop();
    users_ = http_users::read(app_folder_path(app_folder::web) + ".htpasswd");
    if (const int error = listener_.open(static_cast<std::uint16_t>(port)))
        throw std::runtime_error(platform::error_text(error));
    notifier_ = std::make_unique<QSocketNotifier>(listener_.descriptor(), QSocketNotifier::Read);
    connect(notifier_.get(), &QSocketNotifier::activated, this, [this] { take_waiting(); });
}

void http_server::stop()
{
    notifier_.reset();
    listener_.close();
}

// Whoever has kept its request back longest goes.
bool http_server::make_room()
{
    const auto busy = std::ranges::count_if(connections_, &connection::is_busy);
    return busy < most_connections || std::ranges::any_of(connections_, &connection::drop);
}

void http_server::take_waiting()
{
    connections_.remove_if([](const connection& one) { return one.has_ended(); });
    bool is_open = true;
    while (listener_.has_waiting() && (is_open = make_room())) {
        platform::tcp_connection socket = listener_.accept();
        const auto tell_end = [this] {
            QMetaObject::invokeMethod(
                this, [this] { take_waiting(); }, Qt::QueuedConnection);
        };
        if (socket) {
            connections_.emplace_back(std::move(socket), users_, pictures, tell_end);
            if (connections_.back().start()) continue;
            connections_.pop_back();
        }
        // The system has no more files or threads for now.
        QTimer::singleShot(time_to_close, this, [this] { take_waiting(); });
        is_open = false;
        break;
    }
    if (notifier_) notifier_->setEnabled(is_open);
}

std::unique_ptr<http_server> server;
int port = 8001;

} // namespace

void http_start_listening()
{
    if (!server) server = std::make_unique<http_server>();
    server->start(port);
}

void http_stop_listening()
{
    if (server) server->stop();
}

void http_toggle_listening()
{
    http_is_listening() ? http_stop_listening() : http_start_listening();
}

bool http_is_listening()
{
    return server && server->is_listening();
}

int http_port()
{
    return port;
}

void set_http_port(int wanted)
{
    if (wanted >= 1 && wanted <= 65535) port = wanted;
}

bool http_serve_image_requests(const http_pictures::renderer& render)
{
    return server && server->pictures.serve_one(render);
}

void http_end()
{
    server.reset();
}
