#pragma once

#include "engine/base/Files.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

/// A web server for one test: on this machine only, on a free port, answering from threads of its own. What it was
/// not told to serve is answered with 404.
class WebServer {
public:
    struct Answer {
        std::string body;
        int status = 200;
        /// Seconds before the answer begins, and for its body, which then comes in ten pieces.
        double delay = 0, duration = 0;
        std::vector<std::pair<std::string, std::string>> headers;
        /// Empty: as the path's ending says.
        std::string type;
        /// The connection breaks before the body.
        bool cut = false;
    };
    struct Request {
        std::string method;
        /// As it was asked for, with its query.
        std::string target;
        std::string body;
        std::vector<std::pair<std::string, std::string>> headers;
        std::string Header(std::string_view name) const;
    };

    enum Kind { Plain, SelfSigned };
    /// `SelfSigned` speaks HTTPS with a certificate that nobody trusts.
    explicit WebServer(Kind kind = Plain);
    ~WebServer();

    /// "http://127.0.0.1:PORT" and the path.
    std::string Address(std::string_view path = "/") const;

    /// Every file below the folder, with parts of files for those who ask for them.
    void ServeFolder(const Path& folder);
    void Serve(std::string path, Answer answer);
    /// Answers all that is not served otherwise. It is called on the server's threads.
    void Handle(std::function<Answer(const Request&)> handler);
    void Redirect(std::string path, std::string target, int status = 302);
    /// Takes the request and never answers.
    void Hang(std::string path);

    /// All that was asked so far, in the order of arrival.
    std::vector<Request> Requests() const;

private:
    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
