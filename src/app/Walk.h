#pragma once

#include "app/Options.h"
#include "engine/base/Json.h"
#include "engine/scene/Component.h"

#include <fstream>
#include <string>
#include <vector>

namespace lumora {

/// Watches a tour on behalf of the command line: visits its nodes one after another, leaves pictures of them, and writes
/// down what happens. Ends the program when it has seen everything, with 1 when something was missing.
class Walk : public Component {
public:
    explicit Walk(const Options& options) : options(options) {}

    void Awake() override;
    void Update() override;
    void OnQuit() override;

    /// What went wrong, the last thing last.
    const std::vector<std::string>& Problems() const { return problems; }
    /// Something that the user was told.
    void Problem(const std::string& text);

private:
    Routine VisitNodes();
    /// The node of a set that a tour would open: the left eye's.
    std::vector<std::string> NodesToVisit();
    Routine Visit(std::string nodeId);
    void TellNode(const std::string& nodeId);
    void TakePicture(const std::string& nodeId);
    void Write(const Json& event);

    Options options;
    std::ofstream report;
    std::vector<std::string> problems;
    /// Time that the node on its way has needed so far, without splash and fades.
    double loadingSeconds = 0;
    std::string loadingNode, shownNode;
};

} // namespace lumora
