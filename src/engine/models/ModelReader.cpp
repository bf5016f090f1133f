#include "engine/models/ModelReader.h"

#include "engine/base/Event.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/base/Xml.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace lumora {

namespace {

/// A file can make the reader send anything, so its answer is checked.
bool HoldsTogether(const ModelData& model) {
    constexpr size_t row = sizeof(ModelData::Vertex) / sizeof(float);
    auto partIsSound = [&](const ModelData::Part& part) {
        auto isVertex = [count = part.vertices.size() / row](uint32_t index) { return index < count; };
        return part.look < model.looks.size() && std::ranges::all_of(part.indices, isVertex);
    };
    auto lookIsSound = [&](auto& look) { return std::ranges::max(look.maps) < int(model.pictures.size()); };
    return !model.parts.empty() && model.parts.size() <= ModelData::mostParts &&
           model.pictures.size() <= ModelData::mostPictures && std::ranges::all_of(model.parts, partIsSound) &&
           std::ranges::all_of(model.looks, lookIsSound);
}

size_t BytesMoved(ssize_t result) {
    if (result > 0) return size_t(result);
    if (result < 0 && (errno == EAGAIN || errno == EINTR)) return 0;
    throw Failed(Failure::Kind::Damaged, "or too much work to read");
}

/// Of the reasons that a reader can send, only those for which a file can be at fault.
Failure::Kind Believable(Failure::Kind kind) {
    using enum Failure::Kind;
    return kind == Damaged || kind == TooLarge || kind == UnknownKind ? kind : Unknown;
}

} // namespace

void ModelReader::End() {
    if (line >= 0) close(std::exchange(line, -1));
    program.Kill();
}

void ModelReader::Start() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        throw std::system_error(errno, std::generic_category());
    line = ends[0];
    Subscription closing([other = ends[1]] { close(other); });
    program.Start("lumora-read-model", ends[1]);
}

ModelReader::Answer ModelReader::Begin(const std::string& name, const std::string& file, std::stop_token stop) {
    if (file.empty()) throw Failed(Failure::Kind::Damaged, "it is empty");
    if (IsWebPage(file)) throw Failed(Failure::Kind::UnknownKind, "it is a web page");
    Start();
    Send(name);
    return Supply(file, stop);
}

ModelReader::Answer ModelReader::Supply(const std::string& file, std::stop_token stop) {
    stopping = stop;
    Send(file);
    auto says = [this] {
        // Other jobs should not wait for a file that keeps the reader busy.
        Workers::Pause pause;
        return Receive<ReaderSays>();
    }();
    if (says == ReaderSays::NeedsFile) return Receive<std::string>();
    // A large process takes time to end, so that is awaited here on the worker and not on the main thread.
    Subscription ending([this] { End(); });
    if (says != ReaderSays::Model) {
        auto kind = Believable(Receive<Failure::Kind>());
        throw Failed(kind, CutUtf16(Receive<std::string>(), 200));
    }
    auto model = Receive<ModelData>();
    if (!HoldsTogether(model)) throw Failed(Failure::Kind::Damaged);
    return model;
}

void ModelReader::WaitFor(short what) const {
    constexpr int milliseconds = 20;
    if (stopping.stop_requested()) throw std::runtime_error("it is no longer wanted");
    pollfd watched{line, what, 0};
    poll(&watched, 1, milliseconds);
}

void ModelReader::Write(const char* bytes, size_t count) {
    for (size_t done = 0; done < count;
         done += BytesMoved(send(line, bytes + done, count - done, MSG_DONTWAIT | MSG_NOSIGNAL)))
        WaitFor(POLLOUT);
}

void ModelReader::Read(char* bytes, size_t count) {
    for (size_t done = 0; done < count; done += BytesMoved(recv(line, bytes + done, count - done, MSG_DONTWAIT)))
        WaitFor(POLLIN);
}

} // namespace lumora
