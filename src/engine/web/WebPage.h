#pragma once

#include "engine/base/Event.h"
#include "engine/base/Pending.h"
#include "engine/graphics/Image.h"

#include <functional>
#include <memory>
#include <string>

namespace lumora {

struct PageFailure {
    enum Kind { NoBrowser, NotLoaded, Hangs, Crashed } kind = NotLoaded;
    /// In the browser's words.
    std::string detail;
};

/// A key, by the name that pages know it by ("Enter", "ArrowLeft"), or any other text, which is typed.
struct PageKey {
    std::string name;
    bool shift = false, control = false;
};

/// One web page, away from the scene: pictures come from it, pointers and keys go to it. It takes orders from the
/// start, and after a failure the next load begins anew. It opens only web addresses: no file, no window, no download.
/// Points count the page's own pixels from its upper left.
class WebPage : public Referable {
public:
    virtual ~WebPage() = default;
    /// In the machine's browser, unless `opener` is set.
    static std::unique_ptr<WebPage> Open();
    static inline std::function<std::unique_ptr<WebPage>()> opener;

    struct Looks {
        glm::ivec2 size{800, 600};
        /// Pixels of its pictures for each of its own.
        float density = 1;
        /// No white lies behind it.
        bool transparent = false;
        /// Pictures come only while it is.
        bool seen = false;
        /// Of all that sounds in it and in its frames.
        float volume = 1;
        bool operator==(const Looks&) const = default;
    };
    virtual void SetLooks(const Looks& looks) = 0;

    /// With `html`, that is shown as if it had come from the address.
    virtual void Load(const std::string& address, const std::string& html = {}) = 0;
    /// Answers with the script's value as text; empty when it has failed.
    virtual Pending<std::string> Run(const std::string& script) = 0;

    enum class Touch { Move, Down, Up };
    /// `clicks` is 2 for the second of a double click.
    virtual void Point(Touch touch, glm::vec2 point, int clicks = 1) = 0;
    /// To the right and down.
    virtual void Scroll(glm::vec2 point, glm::vec2 pixels) = 0;
    virtual void Press(const PageKey& key) = 0;

    /// Of the document that it shows now.
    std::string address, title;
    /// Asked before it or one of its frames goes anywhere.
    std::function<bool(const std::string&)> mayOpen;
    /// A link that wants a new window gets this one.
    bool followsNewWindows = true;
    /// It has failed when one of its own frames has.
    bool needsFrames = false;
    /// Sites give it what they have for phones. Before the first load.
    bool asPhone = false;

    /// For each document, also one that a link has led to. A picture follows, if it is seen.
    Event<> onLoaded;
    Event<const PageFailure&> onFailed;
    Event<const Image&> onPicture;
    /// What the document has given to `lumora.postMessage`. Its frames are not heard.
    Event<const std::string&> onMessage;
    /// Something to type into has got the focus, or lost it.
    Event<bool> onFieldFocus;
};

} // namespace lumora
