#pragma once

#include "engine/net/Http.h"
#include "engine/scene/Object.h"

#include <optional>
#include <string>

namespace lumora {

/// On a hotspot that leads to another tour, by its file or by a web page that shows it. The open tour is left only when
/// the other one has been found. Until then, and when it is not found, the hotspot's title says so.
class ExternalTour : public Component {
public:
    /// Starts that tour, at this node unless it is empty. The address is checked once, and later calls get the same
    /// answer, unless its server could not be reached.
    void Follow(Address address, std::string node);

private:
    /// Goes on when the mark is gone: a tour that leads on by itself doesn't end what its visitor has chosen.
    static Routine FindTourXML(Ref<ExternalTour> mark, bool byTour, Address& tour, HttpResponse& file);
    void NotATour(const Failure& why);
    void RunTour(const std::string& node);
    void Show(const std::string& message);

    std::string error;
    Address finalUrl;
    std::optional<std::string> ownTitle;
    bool checkedUrl = false;
};

} // namespace lumora
