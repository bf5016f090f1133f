/*
 * Collects names and values in the order they are added and turns them into a URL-encoded POST
 * request.
 */
#pragma once

#include "engine/base/Texts.h"
#include "engine/net/Http.h"

namespace lumora {

/// Names and values in the form that the older server interface and log services take.
struct Form {
    std::vector<std::pair<std::string, std::string>> fields;

    void Add(std::string name, std::string value) { fields.emplace_back(std::move(name), std::move(value)); }
    // Without this overload a string literal would be taken as a bool and sent as "True", because
    // C++ prefers the built-in conversion from pointer to bool over the one to std::string.
    void Add(std::string name, const char* value) { Add(std::move(name), std::string(value)); }
    void Add(std::string name, bool value) { Add(std::move(name), value ? "True" : "False"); }
    void Add(std::string name, int value) { Add(std::move(name), std::to_string(value)); }

    HttpRequest PostTo(const std::string& address, double timeout) const {
        HttpRequest request{.address = Address::OfProgram(address), .method = "POST", .timeout = timeout};
        request.headers = {{"Content-Type", "application/x-www-form-urlencoded"}};
        for (auto& [name, value] : fields)
            request.body += (request.body.empty() ? "" : "&") + EscapeUrl(name) + "=" + EscapeUrl(value);
        return request;
    }
};

} // namespace lumora
