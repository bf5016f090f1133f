#pragma once

#include "engine/base/Json.h"
#include "engine/net/Http.h"
#include "engine/scene/Component.h"
#include "services/FileLane.h"

#include <list>
#include <set>

namespace lumora {

/// What must reach a server whatever happens. Each letter is a file before it leaves; they leave one at a time, those
/// for one server in their order, and what could not be sent goes out later, also after a restart.
class Outbox : public Component {
public:
    void OnQuit() override { Flush(); }
    /// How many have not arrived yet.
    size_t Waiting() const { return letters.size(); }

protected:
    enum class Outcome {
        Delivered,
        /// For good: it is set aside in the folder "Refused".
        Refused,
        Later
    };
    struct Letter {
        Path file;
        std::shared_ptr<const Json> content;
        bool written = false;
    };

    /// Once, before all else. What an earlier run has left in the folder comes first.
    void Open(Path folder);
    virtual void Opened() {}
    /// No secret may stand in it: RequestFor adds those.
    void Add(Json content);
    /// None: it can't leave now, and is passed over.
    virtual std::optional<HttpRequest> RequestFor(const Json& content) = 0;
    virtual Outcome Judge(const Json& content, const HttpResponse& answer) = 0;
    /// As most servers mean their answers.
    static Outcome UsualOutcome(const HttpResponse& answer);
    /// Takes it back unsent.
    void Withdraw(const Path& file);
    /// Ends the pause after a failure.
    void TryNow();
    /// The program ends: what can leave within a moment does.
    void Flush();

    std::list<Letter> letters;
    FileLane disk;

private:
    void SendNext();
    void Answered(const Letter& letter, const std::string& server, const HttpResponse& answer);
    Routine Rest();

    static constexpr double firstPause = 5, longestPause = 300;
    Path folder;
    std::optional<Pending<HttpResponse>> sending;
    /// Servers that have failed since the last pause.
    std::set<std::string> resting;
    RoutineHandle rest;
    double pause = firstPause;
    int64_t lastNumber = 0;
    bool open = false;
};

} // namespace lumora
