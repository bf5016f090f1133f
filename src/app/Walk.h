#pragma once

#include "app/Options.h"
#include "app/WalkQuestions.h"
#include "engine/base/Json.h"
#include "engine/scene/Component.h"

#include <fstream>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace lumora {

/// Watches a tour on behalf of the command line: visits its nodes one after another, leaves pictures of them, and
/// writes down what happens. Ends the program when it has visited all that was asked for.
class Walk : public Component {
public:
    explicit Walk(const Options& options)
        : options(options), answers(options.answers ? ReadWalkAnswers(*options.answers) : WalkAnswers()) {}

    void Awake() override;

    /// After the last frame: says how it went, and gives the exit code.
    int Conclude();

private:
    void Listen();
    /// What they find to fail is a problem of this run.
    Routine AwaitSelfTests();
    Routine VisitNodes();
    Routine Visit(std::string nodeId);
    /// Ends when a node has been seen: this one, or the one that it leads on to by itself.
    Routine GoTo(std::string nodeId);
    Routine LookAtModels();
    Routine OpenMarks();
    /// From the moment when all of a node is there until it has been seen.
    Routine Witness(std::string nodeId);
    void TellNode(const std::string& nodeId, double seconds);
    /// Once the pictures of the skin have come, or have not.
    Routine TellElements();
    /// The same one for the same name, and for no other.
    const std::string& FileOf(const std::string& name);
    Routine TakePicture(std::string name, bool mustBeLit);
    void Problem(const std::string& text);
    void Write(const Json& event);

    Options options;
    WalkAnswers answers;
    std::ofstream report;
    /// What went wrong, the last thing last.
    std::vector<std::string> problems;
    std::set<std::string> shownNodes, mistakes;
    std::string lastShown;
    std::map<std::string, std::string> files;
    std::set<std::string> filesTaken;
    RoutineHandle visiting, witnessing;
    /// Real time at which the node on its way was asked for, moved on by the time that it waited for the splash.
    double askedAt = 0, tilesReadyAt = 0;
};

} // namespace lumora
