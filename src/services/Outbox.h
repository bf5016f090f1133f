#pragma once

#include "engine/base/FolderLock.h"
#include "engine/base/Json.h"
#include "engine/net/Http.h"
#include "engine/scene/Component.h"
#include "services/FileLane.h"

#include <list>
#include <set>

namespace lumora {

/// For data that must reach a server whatever happens. A letter becomes a file before it is sent. Letters are sent one
/// at a time, those for the same server in their order. When sending fails, it is tried again later, also after a
/// restart.
class Outbox : public Component {
public:
    void OnQuit() override { Flush(); }
    /// How many letters have not arrived yet.
    size_t Waiting() const { return letters.size(); }

protected:
    enum class Outcome {
        Delivered,
        /// The server will never take the letter: it is moved to the folder "Refused".
        Refused,
        Later,
        /// Only another address or key can help. The letter stays on the disk until the next start, which may bring a
        /// corrected edition, and holds up no other.
        NextStart
    };
    struct Letter {
        Path file;
        std::shared_ptr<const Json> content;
        bool written = false;
    };

    /// Call this once, before anything else. Letters that an earlier run has left in the folder come first. Before they
    /// are listed, `readWithThem` is called on another thread, to read what belongs to them. While another player uses
    /// the folder, all that lies there is left to that one.
    void Open(Path folder, std::function<void()> readWithThem = {});
    virtual void Opened() {}
    /// `content` must not hold secrets: RequestFor adds them.
    void Add(Json content);
    /// The request for a letter; none when it can't be sent now, and must be skipped.
    virtual std::optional<HttpRequest> RequestFor(const Json& content) = 0;
    virtual Outcome Judge(const Json& content, const HttpResponse& answer) = 0;
    /// The outcome for the usual meaning of a server's answers.
    static Outcome UsualOutcome(const HttpResponse& answer);
    /// The same for a service that the edition names, since its address or key may be wrong.
    static Outcome OutcomeAtEditions(const HttpResponse& answer);
    /// Whether this edition has written the letter, as its member "edition" says. Earlier versions noted only the
    /// program's name as "app_name", which a newer edition may change.
    static bool IsOwn(const Json& content);
    /// Removes a letter without sending it.
    void Withdraw(const Path& file);
    /// Ends the pause after a failure.
    void TryNow();
    /// Call this when the program ends: sends the letters that can leave within a moment.
    void Flush();

    std::list<Letter> letters;
    FileLane disk;

private:
    void SendNext();
    void Answered(const Letter& letter, const std::string& server, const HttpResponse& answer);
    Routine Rest();

    static constexpr double firstPause = 5, longestPause = 300;
    Path folder;
    std::shared_ptr<FolderLock> inUse = std::make_shared<FolderLock>();
    std::optional<Pending<HttpResponse>> sending;
    /// Servers that have failed since the last pause: nothing is sent to them before the next one.
    std::set<std::string> resting;
    RoutineHandle rest;
    double pause = firstPause;
    int64_t lastNumber = 0;
    bool open = false;
};

} // namespace lumora
