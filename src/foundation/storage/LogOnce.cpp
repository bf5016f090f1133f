#include "foundation/storage/LogOnce.h"

#include "engine/base/Log.h"

#include <map>
#include <string>

namespace lumora {

void LogOnce(std::string_view message, std::string_view key) {
    static std::map<std::string, std::string, std::less<>> lastMessages;
    if (key.empty()) {
        size_t bracket = message.find(']');
        key = message.substr(0, bracket == message.npos ? 8 : bracket + 1);
    }
    std::string& last = lastMessages[std::string(key)];
    if (last == message) return;
    last = message;
    Log::Info("{} [LogOnce]", message);
}

} // namespace lumora
