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

/// Examines a tour for the command line: visits its nodes one after another, takes pictures of them, and writes down
/// what happens. Ends the program when it has visited all nodes in the options.
class Walk : public Component {
public:
    explicit Walk(const Options& options)
        : options(options), answers(options.answers ? ReadWalkAnswers(*options.answers) : WalkAnswers()) {}

    void Awake() override;

    /// Call this after the last frame: prints a summary, and returns the exit code.
    int Conclude();

private:
    void Listen();
    /// A failed self-test counts as a problem of this run.
    Routine AwaitSelfTests();
    Routine VisitNodes();
    Routine Visit(std::string nodeId);
    /// Opens a node, and ends when it has been seen, or another node to which it leads on by itself.
    Routine GoTo(std::string nodeId);
    Routine LookAtModels();
    Routine OpenMarks();
    /// A name for the mark's picture. Tours repeat ids within a node, so it counts them.
    std::string NameInNode(const std::string& nodeId, const std::string& id);
    /// Runs from the moment when everything of a node is there until it has been seen.
    Routine Witness(std::string nodeId);
    void TellNode(const std::string& nodeId, double seconds);
    /// Reports the skin's elements once its pictures have come, or have failed.
    Routine TellElements();
    /// The file's name for a picture: different names always get different files.
    const std::string& FileOf(const std::string& name);
    Routine TakePicture(std::string name, bool mustBeLit);
    void Problem(const std::string& text);
    void Write(const Json& event);

    Options options;
    WalkAnswers answers;
    std::ofstream report;
    /// All problems, in their order.
    std::vector<std::string> problems;
    std::set<std::string> shownNodes;
    /// The mistakes that were told, each with its node.
    std::set<std::pair<std::string, std::string>> mistakes;
    /// How many marks with this id were seen in the present node.
    std::map<std::string, int> marksSeen;
    /// `lastFailed` shows nothing, or was not shown.
    std::string lastShown, lastFailed;
    std::map<std::string, std::string> files;
    std::set<std::string> filesTaken;
    RoutineHandle visiting, witnessing;
    /// The real time at which the node was requested. Time that it has to wait for the splash is added.
    double askedAt = 0, tilesReadyAt = 0;
};

} // namespace lumora
