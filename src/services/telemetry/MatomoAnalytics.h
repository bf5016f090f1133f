#pragma once

#include "engine/scene/Component.h"

#include <string>
#include <utility>
#include <vector>

namespace lumora {

/// Counts visited places, films, pages and clicks with the Matomo server that the edition names, for users who agreed
/// to be counted.
class MatomoAnalytics : public Component {
public:
    /// Does nothing in an edition that counts nothing.
    static void Build();
    void OnEnable() override;
    void OnDisable() override;

private:
    using Parameters = std::vector<std::pair<std::string, std::string>>;

    void PanoramaEvent(const std::string& node);
    void MediaEvent(const char* category, const std::string& address, const std::string& title,
                    const std::string& action, float seconds);
    void ClickEvent(const std::string& action, const std::string& title);
    void Track(std::string page, Parameters parameters);
    Routine Send(std::string address);

    /// The visitor's id, 16 hexadecimal digits; empty until the first event.
    std::string visitor;
};

} // namespace lumora
