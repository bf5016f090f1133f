#include "content/SimpleTcpServer.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/LocalFile.h"
#include "engine/scene/Object.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/FileKinds.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>
#include <httplib.h>

#include <fstream>

namespace lumora {

/// The part that the server's threads use.
class SimpleTcpServer::Listener {
public:
    explicit Listener(const std::string& token) : start("/" + token + "/") {
        // By default the library would let other programs share the port. And an idle browser must not hold up the
        // program's end.
        server.set_socket_options([](auto) {});
        server.set_keep_alive_max_count(1).set_keep_alive_timeout(1).set_payload_max_length(0);
        // The referrer is cut to the host, so that the token is not told to others. Video services refuse a page that
        // names no host at all.
        server.set_default_headers({{"Cache-Control", "no-store"}, {"Referrer-Policy", "strict-origin"}});
        server.set_pre_routing_handler([this](auto& request, auto& response) {
            Answer(request, response);
            return httplib::Server::HandlerResponse::Handled;
        });
        port = server.bind_to_any_port("127.0.0.1");
        if (port < 0) return;
        thread = std::thread([this] {
            server.listen_after_bind();
            ended = true;
        });
    }
    ~Listener() {
        if (!thread.joinable()) return;
        while (!server.is_running() && !ended) std::this_thread::yield();
        server.stop();
        thread.join();
    }

    void SetFolders(std::vector<std::string> given) {
        std::lock_guard lock(mutex);
        folders = std::move(given);
    }

    /// The file behind a path, as browsers write it; empty for none.
    Path FileAt(const std::string& path) {
        std::unique_lock lock(mutex);
        std::vector<std::string> served = folders;
        lock.unlock();
        return Find(UnescapeUrl(path.substr(0, path.find_first_of("?#"))), served);
    }

    int port = -1;

private:
    void Answer(const httplib::Request& request, httplib::Response& response) {
        std::unique_lock lock(mutex);
        std::vector<std::string> served = folders;
        lock.unlock();
        // A service worker would outlive its tour, and answer for the pages of the next.
        if (!request.path.starts_with(start) || request.has_header("Service-Worker")) {
            response.status = 403;
        } else if (request.method != "GET" && request.method != "HEAD") {
            response.status = 405;
        } else if (served.empty()) {
            response.status = 503;
        } else if (Path file = Find(request.path.substr(start.size()), served); file.empty()) {
            response.status = 404;
        } else {
            Send(file, request, response);
        }
    }

    static Path Find(std::string name, const std::vector<std::string>& served) {
        if (name.empty() || name.ends_with('/')) name += "index.html";
        for (auto& folder : served) {
            std::error_code problem;
            Path file = FindLocalFile(folder + Replace(name, "%", "%25"));
            if (is_regular_file(file, problem) && IsPathAllowed(file.string(), folder)) return file;
        }
        return {};
    }

    static void Send(const Path& file, const httplib::Request& request, httplib::Response& response) {
        std::error_code problem;
        auto size = ssize_t(file_size(file, problem));
        auto stream = std::make_shared<std::ifstream>(file, std::ios::binary);
        std::string type = FileKinds::GetMimeType(file.extension().string());
        auto& ranges = const_cast<httplib::Ranges&>(request.ranges);
        // The library would promise bytes behind the end of the file.
        for (auto& [first, last] : ranges) last = std::min(last, first < 0 ? size : size - 1);
        if (ranges.size() > 1 || size <= 0) ranges.clear();
        if (problem || !*stream) {
            response.status = 404;
        } else if (!ranges.empty() && ranges[0].first >= size) {
            ranges.clear();
            response.status = 416;
        } else if (size == 0) {
            response.set_content("", type.c_str());
        } else {
            response.set_header("Accept-Ranges", "bytes");
            response.set_content_provider(size_t(size), type.c_str(), [stream](size_t at, size_t count, auto& sink) {
                std::vector<char> piece(std::min<size_t>(count, 1 << 16));
                stream->seekg(std::streamoff(at)).read(piece.data(), std::streamsize(piece.size()));
                return *stream && sink.write(piece.data(), piece.size());
            });
        }
    }

    const std::string start;
    std::mutex mutex;
    std::vector<std::string> folders;
    httplib::Server server;
    std::atomic<bool> ended = false;
    std::thread thread;
};

namespace {

/// Escapes that are there already, such as %20, stay as they are.
std::string EscapeUnsafeLetters(std::string_view path) {
    std::string escaped;
    for (size_t i = 0; i < path.size(); i++) {
        auto letter = static_cast<unsigned char>(path[i]);
        bool unsafe = letter <= ' ' || letter >= 0x7f || std::strchr("\"<>^`{|}", letter) ||
                      (letter == '%' && UnescapeUrl(path.substr(i, 3)).size() != 1);
        escaped += unsafe ? fmt::format("%{:02X}", letter) : std::string(1, letter == '\\' ? '/' : path[i]);
    }
    return escaped;
}

} // namespace

SimpleTcpServer::SimpleTcpServer() = default;
SimpleTcpServer::~SimpleTcpServer() = default;

void SimpleTcpServer::Awake() {
    if (!Claim(*this)) return;
    token = Sha256(RandomBytes(32)).substr(0, 32);
    listener = std::make_unique<Listener>(token);
    if (listener->port < 0) Log::Error("[SimpleTcpServer] No port is to be had: a tour's own pages can't be shown");
    base = fmt::format("http://localhost:{}/{}/", std::max(listener->port, 0), token);
    EventManager::onResetTour.Add(*this, [this] { ServeTour(false); });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { ServeTour(true); });
}

void SimpleTcpServer::ServeTour(bool isOpen) {
    std::vector<std::string> folders;
    if (isOpen && TourState::currentTourType == TourType::Storage && !TourState::loadingXmlPath.empty())
        folders.push_back((Path(lumora::GetLocalUrl(TourState::loadingXmlPath)) / "").string());
    std::error_code problem;
    for (auto& folder : Customization::Get().OwnFolders())
        if (is_directory(folder / "web", problem)) folders.push_back((folder / "web" / "").string());
    listener->SetFolders(std::move(folders));
}

std::string SimpleTcpServer::GetLocalUrl(std::string_view path) {
    for (std::string_view scheme : {"http://", "https://", "file://"})
        if (StartsWithIgnoringCase(path, scheme)) return std::string(path);
    SimpleTcpServer& self = Instance() ? *Instance() : Object::Create("SimpleTcpServer").Add<SimpleTcpServer>();
    self.ServeTour(true);
    std::string address = self.base + EscapeUnsafeLetters(path.substr(path.starts_with("./") ? 2 : 0));
    Log::Info("[SimpleTcpServer GetLocalUrl] Constructed URL for local file: {}",
              WithoutSecrets(WithoutToken(address)));
    return address;
}

bool SimpleTcpServer::IsOwnAddress(std::string_view address) { return Instance() && address.starts_with(The().base); }

Failure SimpleTcpServer::WhyNotShown(std::string_view address) {
    if (!IsOwnAddress(address)) return {};
    Path file = The().listener->FileAt(std::string(address.substr(The().base.size())));
    if (file.empty()) return {Failure::Kind::Missing};
    if (!std::ifstream(file)) return {Failure::Kind::NotAllowed};
    return {Failure::Kind::UnknownKind, "files of this kind are not shown"};
}

std::string SimpleTcpServer::WithoutToken(std::string_view address) {
    return Instance() ? Replace(std::string(address), The().token, "...") : std::string(address);
}

std::string SimpleTcpServer::NameOf(std::string_view address) {
    return IsOwnAddress(address) ? UnescapeUrl(address.substr(The().base.size())) : std::string(address);
}

} // namespace lumora
