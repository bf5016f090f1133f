/*
 * Runs a web server as a child process for as long as an object lives. The constructor returns
 * only once the server has printed its port, so Address can be used at once.
 */
#pragma once

#include "engine/base/Files.h"

#include <fmt/format.h>

#include <csignal>
#include <cstdio>
#include <stdexcept>

namespace lumora {

/// Python's own web server. Its queue for new connections is short.
class SmallServer {
public:
    explicit SmallServer(const Path& folder) {
        // The shell prints its own process number and exec keeps that number for Python, so it is
        // the one to signal later. Port 0 lets the system choose a free port.
        auto command =
            fmt::format("echo $$; exec python3 -u -m http.server -b 127.0.0.1 -d '{}' 0 2>/dev/null", folder.string());
        output = popen(command.c_str(), "r");
        if (!output || std::fscanf(output, "%d Serving HTTP on 127.0.0.1 port %d", &process, &port) != 2)
            throw std::runtime_error("python3 does not serve");
    }
    ~SmallServer() {
        kill(process, SIGTERM);
        // This waits for the child to end, so the signal has to come first.
        pclose(output);
    }
    std::string Address() const { return fmt::format("http://127.0.0.1:{}/", port); }

private:
    std::FILE* output = nullptr;
    int process = 0, port = 0;
};

} // namespace lumora
