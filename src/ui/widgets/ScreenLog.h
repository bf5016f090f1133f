#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Graphic.h"

#include <deque>
#include <string>

namespace lumora {

/// Shows the last lines of the log in a label.
class ScreenLog : public Component {
public:
    explicit ScreenLog(Label& where) : label(where) {}
    void Awake() override;
    void Add(std::string_view message);

private:
    Ref<Label> label;
    std::deque<std::string> lines;
    Subscription listening;
};

} // namespace lumora
