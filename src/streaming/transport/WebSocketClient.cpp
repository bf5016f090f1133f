#include "streaming/transport/WebSocketClient.h"

#include <libwebsockets.h>

namespace lumora {

/// More is no message of ours.
static constexpr size_t longestMessage = 16 << 20;

struct WebSocketClient::State {
    lws_context* context = nullptr;
    lws* connection = nullptr;
    bool open = false, ended = false;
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
            state->ended = true;
            state->connection = nullptr;
            break;
        default: break;
        }
        return 0;
    }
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
        if (lws_write(connection, bytes, frame.data.size(), kind) < 0) return -1;
        if (!waiting.empty()) lws_callback_on_writable(connection);
        return 0;
    }
};

WebSocketClient::WebSocketClient() : state(std::make_unique<State>()) {}

WebSocketClient::~WebSocketClient() { Close(); }

void WebSocketClient::Connect(const Server& server) {
    Close();
    lws_set_log_level(0, nullptr);
    static const lws_protocols protocols[] = {{"", State::Hear, 0, 65536, 0, nullptr, 0},
                                              {nullptr, nullptr, 0, 0, 0, nullptr, 0}};
    lws_context_creation_info settings{};
    settings.port = CONTEXT_PORT_NO_LISTEN;
    settings.protocols = protocols;
    settings.options = LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT;
    settings.user = state.get();
    state->context = lws_create_context(&settings);
    if (!state->context) {
        state->ended = true;
        return;
    }
    lws_client_connect_info target{};
    target.context = state->context;
    target.address = target.host = target.origin = server.host.c_str();
    target.port = server.port;
    target.path = server.path.c_str();
    target.ssl_connection = server.secure ? LCCSCF_USE_SSL : 0;
    target.local_protocol_name = protocols[0].name;
    target.pwsi = &state->connection;
    if (!lws_client_connect_via_info(&target)) state->ended = true;
}

void WebSocketClient::Close() {
    if (state->context) lws_context_destroy(state->context);
    *state = {};
}

bool WebSocketClient::IsOpen() const { return state->open; }

bool WebSocketClient::HasEnded() const { return state->ended; }

void WebSocketClient::Send(Frame frame) {
    if (state->open) state->waiting.push_back(std::move(frame));
}

std::deque<WebSocketClient::Frame> WebSocketClient::Update() {
    if (!state->context) return {};
    if (state->open && !state->waiting.empty()) lws_callback_on_writable(state->connection);
    constexpr int withoutWaiting = -1;
    lws_service(state->context, withoutWaiting);
    return std::exchange(state->arrived, {});
}

} // namespace lumora
