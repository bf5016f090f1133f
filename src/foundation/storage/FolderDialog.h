#pragma once

#include "engine/scene/Component.h"

#include <functional>
#include <string>
#include <sys/types.h>
#include <vector>

namespace lumora {

/// The desktop's own window for choosing a folder. Its object ends with the choice.
class FolderDialog : public Component {
public:
    using Chosen = std::function<void(const std::string&)>;
    /// `chosen` is not called when the user closes the window. False when this desktop has no such window.
    static bool Open(const std::string& title, const std::string& start, Chosen chosen);

    void Update() override;
    void OnDestroy() override;

private:
    bool Run(std::vector<std::string> command);
    Chosen chosen;
    std::string answer;
    int output = -1;
    pid_t process = 0;
};

} // namespace lumora
