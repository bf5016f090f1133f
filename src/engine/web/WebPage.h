#pragma once

#include "engine/base/Event.h"
#include "engine/base/Failure.h"
#include "engine/base/Pending.h"
#include "engine/graphics/Image.h"
#include "engine/net/Address.h"

#include <functional>
#include <memory>
#include <string>

namespace lumora {

struct PageFailure {
    enum Kind { NoBrowser, NotLoaded, Hangs, Crashed } kind = NotLoaded;
    /// Why the page was not loaded.
    Failure reason;
    /// The address to which a link of the page has led in vain; empty when the page itself has failed.
    std::string link;
};

/// A key, by the name that pages use for it ("Enter", "ArrowLeft"). Any other text is typed as it is.
struct PageKey {
    std::string name;
    bool shift = false, control = false;
};

/// A web page away from the scene: pictures come from it, pointers and keys go to it. It takes orders from the start,
/// and after a failure the next load begins anew. It opens only web addresses: no file, no window, no download. Points
/// count the page's own pixels from its upper left.
class WebPage : public Referable {
public:
    virtual ~WebPage() = default;
    /// Opens the page in the machine's browser, unless `opener` is set.
    static std::unique_ptr<WebPage> Open();
    static inline std::function<std::unique_ptr<WebPage>()> opener;

    struct Looks {
        glm::ivec2 size{800, 600};
        /// Pixels of the pictures for each pixel of the page.
        float density = 1;
        /// On: no white lies behind the page.
        bool transparent = false;
        /// Pictures come only while this is on.
        bool seen = false;
        /// The volume of the page and all its frames.
        float volume = 1;
        bool operator==(const Looks&) const = default;
    };
    virtual void SetLooks(const Looks& looks) = 0;

    /// With `html`, that text is shown as if it had come from the address. All that the page asks is asked on behalf of
    /// whoever asks for the address.
    virtual void Load(const Address& address, const std::string& html = {}) = 0;
    /// The answer is the script's value as text; empty when the script has failed.
    virtual Pending<std::string> Run(const std::string& script) = 0;

    enum class Touch { Move, Down, Up };
    /// `clicks` is 2 for the second press of a double click.
    virtual void Point(Touch touch, glm::vec2 point, int clicks = 1) = 0;
    /// Scrolls by this many pixels to the right and down.
    virtual void Scroll(glm::vec2 point, glm::vec2 pixels) = 0;
    virtual void Press(const PageKey& key) = 0;

    /// Address and title of the document that is shown now.
    std::string address, title;
    /// With which status its server has sent it; 0 when that is not known.
    int status = 0;
    /// Whether a film or sound plays in it that will end by itself.
    bool plays = false;
    /// Asked before the page or one of its frames goes to an address.
    std::function<bool(const std::string&)> mayOpen;
    /// Gets what the page tells or asks its user, and answers each once, at any time. The page's scripts stand still
    /// until then. What is only told needs no "no". Without it, the answer to a question is no.
    std::function<void(const std::string& text, bool isQuestion, std::function<void(bool)> answer)> ask;
    /// On: a link that wants a new window opens in this one.
    bool followsNewWindows = true;
    /// On: the page counts as failed when one of its own frames fails.
    bool needsFrames = false;
    /// On: sites send the page that they have for phones. Set it before the first load.
    bool asPhone = false;

    /// Raised for every document, also one that a link has led to. A picture follows, if the page is seen.
    Event<> onLoaded;
    Event<const PageFailure&> onFailed;
    Event<const Image&> onPicture;
    /// A message that the document has given to `lumora.postMessage`. Its frames can't send any.
    Event<const std::string&> onMessage;
    /// A field for typing has got the focus, or lost it.
    Event<bool> onFieldFocus;
    /// One of the page's lists is open: Escape is for that.
    bool listIsOpen = false;
};

} // namespace lumora
