/*
 * Runs an HTTP or HTTPS server on its own threads and lets a test decide how each path is
 * answered, including slow, broken and stalled answers. The library passes every GET, POST and PUT
 * to State::Reply, which records the request, looks up an Answer and turns it into a response. The
 * test's thread changes the answers while the server's threads read them, so both go through the
 * mutex in State. Everything that waits does so on one condition variable, which lets the
 * destructor end the server at once.
 */
#include "support/WebServer.h"

#include "engine/base/Texts.h"

#include <httplib.h>
#include <openssl/x509.h>

#include <condition_variable>
#include <mutex>
#include <thread>

namespace lumora {

namespace {

// In seconds, more than eleven days. The end of the server cuts such a wait short.
constexpr double Forever = 1e6;

/// An HTTPS server with a new self-signed certificate.
std::unique_ptr<httplib::Server> MakeSelfSigned() {
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
    std::unique_ptr<X509, decltype(&X509_free)> certificate(X509_new(), X509_free);
    X509_set_version(certificate.get(), X509_VERSION_3);
    // The validity begins a minute before now, so that the certificate already holds in the second
    // in which it is made.
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -60);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_set_pubkey(certificate.get(), key.get());
    X509_NAME* name = X509_get_subject_name(certificate.get());
    auto host = reinterpret_cast<const unsigned char*>("127.0.0.1");
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, host, -1, -1, 0);
    // Issuer and subject are the same name, and the certificate's own key signs it: that makes it
    // self-signed.
    X509_set_issuer_name(certificate.get(), name);
    // The signature covers the fields set above, so it has to come after them.
    X509_sign(certificate.get(), key.get(), EVP_sha256());
    return std::make_unique<httplib::SSLServer>(certificate.get(), key.get());
}

std::string TypeOf(std::string_view path) {
    static const std::pair<std::string_view, const char*> types[] = {{".html", "text/html; charset=utf-8"},
                                                                     {".js", "text/javascript"},
                                                                     {".css", "text/css"},
                                                                     {".json", "application/json"},
                                                                     {".xml", "text/xml"},
                                                                     {".svg", "image/svg+xml"},
                                                                     {".png", "image/png"},
                                                                     {".jpg", "image/jpeg"},
                                                                     {".mp4", "video/mp4"},
                                                                     {".webm", "video/webm"},
                                                                     {".mp3", "audio/mpeg"},
                                                                     {".txt", "text/plain; charset=utf-8"}};
    for (auto& [ending, type] : types)
        if (EndsWithIgnoringCase(path, ending)) return type;
    return "application/octet-stream";
}

} // namespace

struct WebServer::State {
    std::unique_ptr<httplib::Server> server;
    std::string root;
    std::thread thread;

    // Guards the members below it. Those above are set up by the constructor.
    mutable std::mutex mutex;
    std::condition_variable ended;
    bool ending = false;
    Path folder;
    std::vector<std::pair<std::string, Answer>> answers;
    std::function<Answer(const Request&)> handler;
    std::vector<Request> requests;

    /// Waits; false if the server ends meanwhile.
    bool Wait(double seconds) {
        std::unique_lock lock(mutex);
        // wait_for returns what the predicate says, so a server that is already ending gives false
        // without any sleep. The mutex is free during the wait, and other requests go on.
        return !ended.wait_for(lock, std::chrono::duration<double>(seconds), [this] { return ending; });
    }

    Request Note(const httplib::Request& asked) {
        Request request{asked.method, asked.target, asked.body, {}};
        for (auto& header : asked.headers) request.headers.push_back(header);
        std::lock_guard lock(mutex);
        // The result is copied while the lock is held, because a later request may make the vector
        // move its elements.
        return requests.emplace_back(std::move(request));
    }

    // An exact path comes before the handler, and the handler before the folder, so files are not
    // reached once a handler is set. The path has no query: an answer for "/a" also serves
    // "/a?b=1".
    Answer Find(const std::string& path, const Request& request) {
        std::lock_guard lock(mutex);
        for (auto& [served, answer] : answers)
            if (served == path) return answer;
        // The handler runs under the lock. It must not call Serve, Requests or another method that
        // takes the same mutex, or it would wait for itself.
        if (handler) return handler(request);
        // A path such as "/a.png" is absolute and would replace the folder instead of being
        // appended, hence relative_path.
        auto content = folder.empty() ? std::nullopt : ReadFile(folder / Path(path).relative_path());
        return content ? Answer{*content} : Answer{"not found", 404};
    }

    void Reply(const httplib::Request& asked, httplib::Response& response) {
        Answer answer = Find(asked.path, Note(asked));
        if (answer.delay > 0 && !Wait(answer.delay)) return;
        // The library chooses between 200 and 206, for a part of a file.
        if (answer.status != 200) response.status = answer.status;
        // Afterwards the library cuts the answer to the requested range. So remove the range if the whole file is to be
        // sent.
        if (answer.whole) const_cast<httplib::Request&>(asked).ranges.clear();
        for (auto& [name, value] : answer.headers) response.set_header(name, value);
        auto type = answer.type.empty() ? TypeOf(asked.path) : answer.type;
        // One byte is announced but never delivered, so the client gets the headers and then a
        // broken connection.
        if (answer.cut && answer.stallsAfter == 0)
            return response.set_content_provider(1, type, [](auto, auto, auto&) { return false; });
        size_t size = answer.body.size();
        if (answer.stallsAfter > 0)
            return response.set_content_provider(
                size, type, [this, answer = std::move(answer)](size_t offset, size_t length, httplib::DataSink& sink) {
                    // With stallsAfter at 1000, a call at offset 900 may still send 100 bytes and
                    // one at 1000 none. The inner min keeps the unsigned subtraction from wrapping
                    // around.
                    size_t left = answer.stallsAfter - std::min(offset, answer.stallsAfter);
                    // When nothing is left, a cut answer fails at once and breaks the connection.
                    // Otherwise the thread waits here until the server ends.
                    return (left > 0 || (!answer.cut && Wait(Forever))) &&
                           sink.write(&answer.body[offset], std::min(length, left));
                });
        if (answer.duration == 0) {
            response.set_content(answer.body, type);
            return;
        }
        response.set_content_provider(
            size, type, [this, answer = std::move(answer)](size_t offset, size_t length, httplib::DataSink& sink) {
                // A body of 1000 bytes goes out as nine pieces of 101 and one of 91, each after a
                // tenth of the duration. The added 1 keeps a body of fewer than ten bytes from
                // giving empty pieces; 5 bytes take five pieces and half the time.
                size_t piece = std::min(length, answer.body.size() / 10 + 1);
                return Wait(answer.duration / 10) && sink.write(answer.body.data() + offset, piece);
            });
    }
};

WebServer::WebServer(Kind kind, int port, const std::string& machine) : state(std::make_unique<State>()) {
    state->server = kind == SelfSigned ? MakeSelfSigned() : std::make_unique<httplib::Server>();
    auto& server = *state->server;
    auto reply = [this](auto& request, auto& response) { state->Reply(request, response); };
    // The library's routes match every path; Find makes the real choice.
    server.Get(".*", reply).Post(".*", reply).Put(".*", reply);
    // An idle connection would delay the end of the test.
    server.set_keep_alive_max_count(1);
    // A delayed or stalled answer occupies its thread, so there must be enough of them to serve
    // other requests meanwhile.
    server.new_task_queue = [] { return new httplib::ThreadPool(24); };
    int socket = -1;
    server.set_socket_options([&](int opened) {
        // Lets a new server take the port of one that has just gone, although old connections may
        // still linger on it. The socket is also kept for the second listen below.
        int yes = 1;
        setsockopt(socket = opened, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    });
    if (port == 0)
        port = server.bind_to_any_port(machine);
    else if (!server.bind_to_port(machine, port))
        throw std::runtime_error("the port is taken");
    // The library's own queue holds 5 connections. With a page of tiles, the others would come a second late.
    listen(socket, 128);
    state->root = fmt::format("{}://{}:{}", kind == SelfSigned ? "https" : "http", machine, port);
    // The port is bound before the thread starts, so a taken port throws in the constructor and
    // not in here.
    state->thread = std::thread([&server] { server.listen_after_bind(); });
    while (!server.is_running()) std::this_thread::yield();
}

WebServer::~WebServer() {
    {
        // The flag is set under the lock, so that a thread between its check and its sleep can't
        // miss the wake-up. Waiting answers must be woken before the join, which would otherwise
        // last as long as their delays.
        std::lock_guard lock(state->mutex);
        state->ending = true;
    }
    state->ended.notify_all();
    state->server->stop();
    state->thread.join();
}

std::string WebServer::Address(std::string_view path) const { return state->root + std::string(path); }

void WebServer::ServeFolder(const Path& folder) {
    std::lock_guard lock(state->mutex);
    state->folder = folder;
}

void WebServer::Serve(std::string path, Answer answer) {
    std::lock_guard lock(state->mutex);
    // A later answer for the same path replaces the earlier one, also when it comes from Redirect
    // or Hang.
    std::erase_if(state->answers, [&](auto& entry) { return entry.first == path; });
    state->answers.emplace_back(std::move(path), std::move(answer));
}

void WebServer::Handle(std::function<Answer(const Request&)> handler) {
    std::lock_guard lock(state->mutex);
    state->handler = std::move(handler);
}

void WebServer::Redirect(std::string path, std::string target, int status) {
    Serve(std::move(path), {.status = status, .headers = {{"Location", std::move(target)}}});
}

void WebServer::Hang(std::string path) { Serve(std::move(path), {.delay = Forever}); }

std::vector<WebServer::Request> WebServer::Requests() const {
    std::lock_guard lock(state->mutex);
    return state->requests;
}

std::string WebServer::Request::Header(std::string_view name) const {
    // The first header of that name counts. A missing header and an empty one both give an empty
    // string.
    for (auto& [key, value] : headers)
        if (EqualsIgnoringCase(key, name)) return value;
    return {};
}

} // namespace lumora
