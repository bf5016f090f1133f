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

namespace {

constexpr std::string_view scheme = "http://", editionHost = "localhost";

/// The folders from which a host is answered, the first one first.
using ServedFolders = std::map<std::string, std::vector<std::string>, std::less<>>;

} // namespace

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

    void SetFolders(ServedFolders given) {
        std::lock_guard lock(mutex);
        folders = std::move(given);
    }

    /// The file behind a path, as browsers write it; empty for none.
    Path FileAt(std::string_view host, std::string_view path) {
        return Find(UnescapeUrl(path.substr(0, path.find_first_of("?#"))), FoldersOf(host));
    }

    int port = -1;

private:
    std::vector<std::string> FoldersOf(std::string_view host) {
        std::lock_guard lock(mutex);
        auto found = folders.find(host);
        return found == folders.end() ? std::vector<std::string>() : found->second;
    }

    void Answer(const httplib::Request& request, httplib::Response& response) {
        // Another tour's files under this tour's name would get what its pages have stored.
        std::string host = request.get_header_value("Host");
        std::vector<std::string> served = FoldersOf(std::string_view(host).substr(0, host.find(':')));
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

    /// Browsers take a page that doesn't name its letters for one in an old encoding. But what is said here counts more
    /// than what a page says of itself, so only what is surely UTF-8 is called so.
    static std::string TypeOf(const Path& file, ssize_t size) {
        constexpr ssize_t longestPage = 4 << 20; // what is longer is no page, and would be read for each of its parts
        std::string type = FileKinds::GetMimeType(file.extension().string());
        if (!type.starts_with("text/") || size > longestPage) return type;
        std::string text = ReadFile(file).value_or("");
        bool isPlain = std::ranges::all_of(text, [](char letter) { return static_cast<unsigned char>(letter) < 0x80; });
        return isPlain || !IsUtf8(text) ? type : type + "; charset=utf-8";
    }

    static void Send(const Path& file, const httplib::Request& request, httplib::Response& response) {
        std::error_code problem;
        auto size = ssize_t(file_size(file, problem));
        auto stream = std::make_shared<std::ifstream>(file, std::ios::binary);
        std::string type = TypeOf(file, size);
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
    ServedFolders folders;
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

/// An address of this server, without its token.
struct OwnAddress {
    std::string_view host, path;
};

std::optional<OwnAddress> ReadOwn(std::string_view address, std::string_view mark) {
    size_t end = address.find(mark);
    if (!address.starts_with(scheme) || end == address.npos) return {};
    std::string_view host = address.substr(scheme.size(), end - scheme.size());
    bool isOurs = host.ends_with(editionHost) && host.find_first_of("/?#@") == host.npos;
    return isOurs ? std::optional(OwnAddress{host, address.substr(end + mark.size())}) : std::nullopt;
}

} // namespace

SimpleTcpServer::SimpleTcpServer() = default;
SimpleTcpServer::~SimpleTcpServer() = default;

void SimpleTcpServer::Awake() {
    if (!Claim(*this)) return;
    token = Sha256(RandomBytes(32)).substr(0, 32);
    listener = std::make_unique<Listener>(token);
    if (listener->port < 0) Log::Error("[SimpleTcpServer] No port is to be had: a tour's own pages can't be shown");
    mark = fmt::format(":{}/{}/", std::max(listener->port, 0), token);
    EventManager::onResetTour.Add(*this, [this] { ServeTour(false); });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { ServeTour(true); });
}

void SimpleTcpServer::ServeTour(bool isOpen) {
    std::vector<std::string> ofEdition;
    std::error_code problem;
    for (auto& folder : Customization::Get().OwnFolders())
        if (is_directory(folder / "web", problem)) ofEdition.push_back((folder / "web" / "").string());
    ServedFolders folders{{std::string(editionHost), ofEdition}};
    tourHost = editionHost;
    if (isOpen && TourState::currentTourType == TourType::Storage && !TourState::loadingXmlPath.empty()) {
        std::string folder = (Path(lumora::GetLocalUrl(TourState::loadingXmlPath)) / "").string();
        // Pages tell others where they come from: so the name says nothing of the folder, and is new in each run.
        tourHost = fmt::format("{}.{}", Sha256(token + folder).substr(0, 16), editionHost);
        ofEdition.insert(ofEdition.begin(), folder);
        folders[tourHost] = std::move(ofEdition);
    }
    listener->SetFolders(std::move(folders));
}

std::string SimpleTcpServer::AddressOf(std::string_view path, bool ofEdition) {
    if (StartsWithIgnoringCase(path, "file://") || IsWebAddress(path)) return std::string(path);
    SimpleTcpServer& self = Instance() ? *Instance() : Object::Create("SimpleTcpServer").Add<SimpleTcpServer>();
    self.ServeTour(true);
    std::string address = fmt::format("{}{}{}{}", scheme, ofEdition ? editionHost : self.tourHost, self.mark,
                                      EscapeUnsafeLetters(path.substr(path.starts_with("./") ? 2 : 0)));
    Log::Info("[SimpleTcpServer GetLocalUrl] Constructed URL for local file: {}",
              WithoutSecrets(WithoutToken(address)));
    return address;
}

std::string SimpleTcpServer::GetLocalUrl(std::string_view path) { return AddressOf(path, false); }
std::string SimpleTcpServer::GetEditionUrl(std::string_view path) { return AddressOf(path, true); }

bool SimpleTcpServer::IsOwnAddress(std::string_view address) {
    return Instance() && ReadOwn(address, The().mark).has_value();
}

Failure SimpleTcpServer::WhyNotShown(std::string_view address) {
    if (!IsOwnAddress(address)) return {};
    auto own = ReadOwn(address, The().mark);
    Path file = The().listener->FileAt(own->host, own->path);
    if (file.empty()) return {Failure::Kind::Missing};
    if (!std::ifstream(file)) return {Failure::Kind::NotAllowed};
    return {Failure::Kind::UnknownKind, "files of this kind are not shown"};
}

std::string SimpleTcpServer::WithoutToken(std::string_view address) {
    return Instance() ? Replace(std::string(address), The().token, "...") : std::string(address);
}

std::string SimpleTcpServer::NameOf(std::string_view address) {
    return IsOwnAddress(address) ? UnescapeUrl(ReadOwn(address, The().mark)->path) : std::string(address);
}

} // namespace lumora
