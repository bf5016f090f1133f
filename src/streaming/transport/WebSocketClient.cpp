#include "streaming/transport/WebSocketClient.h"

#include "engine/net/LocalAddress.h"

#include <libwebsockets.h>

namespace lumora {

/// A longer message is not accepted.
static constexpr size_t longestMessage = 16 << 20;

struct WebSocketClient::State {
    /// The server to connect to, until its address is known.
    std::optional<Server> server;
    Pending<std::string> address;
    lws_context* context = nullptr;
    lws* connection = nullptr;
    bool open = false;
    std::string partial;
    std::deque<Frame> arrived, waiting;

    static int Hear(lws* connection, lws_callback_reasons reason, void*, void* data, size_t size) {
        auto* state = static_cast<State*>(lws_context_user(lws_get_context(connection)));
        if (!state || connection != state->connection)
            return lws_callback_http_dummy(connection, reason, nullptr, data, size);
        switch (reason) {
        case LWS_CALLBACK_CLIENT_ESTABLISHED: state->open = true; break;
        case LWS_CALLBACK_CLIENT_RECEIVE: return state->Take(static_cast<const char*>(data), size);
        case LWS_CALLBACK_CLIENT_WRITEABLE: return state->Write();
        case LWS_CALLBACK_CLIENT_CONNECTION_ERROR:
        case LWS_CALLBACK_CLIENT_CLOSED:
            state->open = false;
            state->connection = nullptr;
            break;
        default: break;
        }
        return 0;
    }
    void Open(const Server& to, const std::string& at);
    int Take(const char* data, size_t size) {
        partial.append(data, size);
        if (partial.size() > longestMessage) return -1;
        if (!lws_is_final_fragment(connection) || lws_remaining_packet_payload(connection) > 0) return 0;
        arrived.push_back({lws_frame_is_binary(connection) != 0, std::exchange(partial, {})});
        return 0;
    }
    int Write() {
        if (waiting.empty()) return 0;
        Frame frame = std::move(waiting.front());
        waiting.pop_front();
        std::string buffer(LWS_PRE, '\0');
        buffer += frame.data;
        auto* bytes = reinterpret_cast<unsigned char*>(buffer.data()) + LWS_PRE;
        auto kind = frame.isBinary ? LWS_WRITE_BINARY : LWS_WRITE_TEXT;
        return lws_write(connection, bytes, frame.data.size(), kind) < 0 ? -1 : 0;
    }
};

WebSocketClient::WebSocketClient() : state(std::make_unique<State>()) {}

WebSocketClient::~WebSocketClient() { Close(); }

void WebSocketClient::Connect(const Server& server) {
    Close();
    state->server = server;
    state->address = LookUpHost(server.host);
}

/// The name is looked up before this: the library would do so itself, and hold up the frame.
void WebSocketClient::State::Open(const Server& to, const std::string& at) {
    lws_set_log_level(0, nullptr);
    static const lws_protocols protocols[] = {{"", State::Hear, 0, 65536, 0, nullptr, 0},
                                              {nullptr, nullptr, 0, 0, 0, nullptr, 0}};
    lws_context_creation_info settings{};
    settings.port = CONTEXT_PORT_NO_LISTEN;
    settings.protocols = protocols;
    // Reading the certificates takes longer than a frame.
    if (to.secure) settings.options = LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT;
    settings.user = this;
    context = lws_create_context(&settings);
    if (!context) return;
    lws_client_connect_info target{};
    target.context = context;
    target.address = at.c_str();
    target.host = target.origin = to.host.c_str();
    target.port = to.port;
    target.path = to.path.c_str();
    target.ssl_connection = to.secure ? LCCSCF_USE_SSL : 0;
    target.local_protocol_name = protocols[0].name;
    target.pwsi = &connection;
    lws_client_connect_via_info(&target);
}

void WebSocketClient::Close() {
    if (state->context) lws_context_destroy(state->context);
    *state = {};
}

bool WebSocketClient::LooksUpHost() const { return state->server && !state->address.Ready(); }

bool WebSocketClient::IsOpen() const { return state->open; }

void WebSocketClient::Send(Frame frame) {
    if (state->open) state->waiting.push_back(std::move(frame));
}

std::deque<WebSocketClient::Frame> WebSocketClient::Update() {
    if (state->server && state->address.Ready()) {
        Server server = *std::exchange(state->server, {});
        if (!state->address.Value().empty()) state->Open(server, state->address.Value());
    }
    if (!state->context) return {};
    // The library writes one message at a time, as long as the connection takes them.
    size_t left;
    do {
        left = state->waiting.size();
        if (state->open && left > 0) lws_callback_on_writable(state->connection);
        constexpr int withoutWaiting = -1;
        lws_service(state->context, withoutWaiting);
    } while (state->waiting.size() < left);
    return std::exchange(state->arrived, {});
}

} // namespace lumora
