#pragma once

#include "engine/base/Files.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

/// A web server for one test: only on this machine, on a free port, with its own threads. Unknown paths are answered
/// with 404.
class WebServer {
public:
    struct Answer {
        std::string body;
        int status = 200;
        /// Seconds before the answer begins, and seconds for its body, which is sent in ten pieces.
        double delay = 0, duration = 0;
        std::vector<std::pair<std::string, std::string>> headers;
        /// The content type. Empty: chosen by the path's ending.
        std::string type;
        /// If true, the connection breaks before the body, or where it would stall.
        bool cut = false;
        /// If not 0, only this many bytes of the body come.
        size_t stallsAfter = 0;
        /// If true, requests for a part of the file also get the whole file.
        bool whole = false;
    };
    struct Request {
        std::string method;
        /// The requested path with its query.
        std::string target;
        std::string body;
        std::vector<std::pair<std::string, std::string>> headers;
        std::string Header(std::string_view name) const;
    };

    enum Kind { Plain, SelfSigned };
    /// `SelfSigned` uses HTTPS with a certificate that nobody trusts. `port` is that of a server that has gone and
    /// comes back; 0: a free one. `machine` is an address of this machine in an OwnNetwork.
    explicit WebServer(Kind kind = Plain, int port = 0, const std::string& machine = "127.0.0.1");
    ~WebServer();

    /// The path's address, such as "http://127.0.0.1:PORT" and the path.
    std::string Address(std::string_view path = "/") const;

    /// Serves every file below the folder, and supports range requests.
    void ServeFolder(const Path& folder);
    void Serve(std::string path, Answer answer);
    /// Answers all other requests. The handler is called on the server's threads.
    void Handle(std::function<Answer(const Request&)> handler);
    void Redirect(std::string path, std::string target, int status = 302);
    /// Accepts requests for this path but never answers.
    void Hang(std::string path);

    /// All requests so far, in order.
    std::vector<Request> Requests() const;

private:
    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
