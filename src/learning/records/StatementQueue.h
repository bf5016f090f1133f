#pragma once

#include "engine/base/Event.h"
#include "learning/records/Statement.h"
#include "services/Outbox.h"

#include <map>

namespace lumora {

/// Sends statements to their platforms, in the order that the profile requires whatever the order of the calls:
/// "initialized" first, "terminated" last, nothing twice. Launches are kept in the protected store until their last
/// statement was sent. A launch that a crash has left open is closed at the next start.
class StatementQueue : public Outbox {
public:
    void Awake() override;

    /// Ends the launch before. Statements that an expired launch of the same course could not deliver are sent with
    /// this one.
    Routine Begin(Cmi5Launch launch);
    /// The launch for new statements; null when there is none.
    const Cmi5Launch* Current() const;
    bool Initialized() const { return Current() && Knows(*Current(), current + "/initialized"); }
    /// Whether the current course already has a statement with this key.
    bool Knows(const std::string& key) const { return Current() && Knows(*Current(), key); }
    void Tell(Statement statement);
    /// These are told when the launch ends, also after a crash: unless others are foreseen until then, or told.
    void Foresee(std::vector<Statement> statements);
    void End();
    /// Whether the platform has refused something of the current launch. The next launch tells it again.
    bool IsRefused() const { return Current() && refused.contains(current); }
    /// The number of statements that could leave now, and have not arrived yet.
    size_t Waiting() const;
    using Outbox::Flush;

    /// Raised when the platform wants a new code.
    Event<> onExpired;
    Event<> onRefused;

private:
    /// The keys of a course's statements with their times, over all its launches on this device. The time is 0 for
    /// those that the platform has refused.
    using Course = std::map<std::string, int64_t>;

    void Opened() override;
    std::optional<HttpRequest> RequestFor(const Json& content) override;
    Outcome Judge(const Json& content, const HttpResponse& answer) override;

    bool Knows(const Cmi5Launch& launch, const std::string& key) const;
    /// Whether the profile still allows this statement in this launch.
    bool MayTell(const Cmi5Launch& launch, const Statement& statement) const;
    int64_t LatestTime(const Cmi5Launch& launch);
    void Put(const Cmi5Launch& launch, Statement statement, int64_t time);
    void Note(const Cmi5Launch& launch, const Statement& statement);
    void StoreCourse(const Cmi5Launch& launch);
    /// The statements that are held back for the end of this launch, with their files.
    std::vector<std::pair<Statement, Path>> Foreseen(const std::string& launchId) const;
    void Close(const Cmi5Launch& launch, int64_t time);
    void Refuse(const Statement& statement, const Failure& reason);
    void TakeOver(const std::string& expiredId);
    void Forget(const std::string& launchId);
    void StoreLaunches();

    struct Earlier {
        std::map<std::string, Cmi5Launch> launches;
        std::map<std::string, Course> courses;
    };
    /// What earlier runs have left, until it has been read.
    const std::shared_ptr<Earlier> earlier = std::make_shared<Earlier>();
    std::map<std::string, Cmi5Launch> launches;
    /// The ids of all launches that this player has had, also of those that are over.
    std::set<std::string> ownLaunches;
    /// The launches of which something was refused.
    std::set<std::string> refused;
    std::map<std::string, Course> courses;
    Path coursesFolder;
    std::string current;
    /// Whether the statements of earlier runs have been read.
    bool ready = false;
};

} // namespace lumora
