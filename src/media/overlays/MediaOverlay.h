#pragma once

#include "engine/net/Address.h"
#include "engine/ui/Graphic.h"
#include "foundation/values/Record.h"
#include "scripts/ScriptTarget.h"

namespace lumora {

class ScrollingText;

/// The place for a picture, a film or a document: pinned into its node, or opened before the viewer. It decides what a
/// click does, and whether the medium is shown alone. The medium itself is a component beside it.
class MediaOverlay : public Component, public ScriptTarget, public PointerClick, public PointerHover {
public:
    enum class Stand { Pinned, Opened, Framed };
    /// Makes an overlay straight ahead of the origin. Outside a headset, an opened overlay lies on the screen.
    static MediaOverlay& Create(std::string name, Record options, float distance, Stand stand, int order = 0);
    /// Makes an overlay that fills a rectangle of an interface, with its bar, and ends with that rectangle.
    static MediaOverlay& CreateWithin(std::string name, Record options, Rectangle& frame);
    void OnDestroy() override;

    /// The options by the keys of a tour's media: "url", "fov", "clickmode".
    Record options;
    Stand stand = Stand::Pinned;
    /// The medium's address in the tour's language.
    lumora::Address Address() const { return AddressIn(options); }
    static lumora::Address AddressIn(const Record& options);
    /// The tour's language has changed, and the address with it.
    Event<> onAddressChanged;

    /// The plane on which the medium is drawn, and a point below it for its bar.
    Rectangle& Plane() const { return *mediaPlane; }
    Rectangle& BarPlace() const { return *barPlace; }
    /// Adds a rectangle that fills the plane and lies below the parts of the bar.
    Rectangle& AddPicture(std::string name);
    /// Call this when the medium has come; `pixels` is its size.
    void Shown(glm::vec2 pixels);
    /// Tells the user with `message`, and the tour's author with `reason` if that is the tour's fault. Then ends the
    /// overlay.
    void Fail(const std::string& message, const Failure& reason = {});
    /// The same; the overlay stays.
    void Complain(const std::string& message, const Failure& reason = {}) const;
    void AddCloseButton();
    /// Shows a few lines below the bar.
    void Describe(std::string_view text);
    /// Moves the viewer away from the node, to the place for films all around.
    void Surround();
    void Close();
    /// Closes the overlay for the viewer: the other devices of a session close it too.
    void Dismiss();
    /// Of those that lie before the viewer, the foremost, or else the last one: a pinned medium may be popped out, and
    /// in a headset several may be open beside each other. Null when there is none.
    static MediaOverlay* Foremost();
    /// Closes it, or sends it back to its place; false when there is none.
    static bool DismissForemost();
    /// Whether the viewer sees an opened or popped-out medium, or a page. One all around doesn't count.
    static bool IsOneInView();
    /// Not raised when the overlay ends with its node.
    Event<> onClosed;
    /// Whether the medium is shown alone, and everything else is put aside.
    bool IsIsolated() const { return isolated; }
    /// Whether a key is pressed for this medium, since it is shown alone.
    bool Hears(Key key) const;

    int clickMode = 0;
    /// The name of the other eye's copy, which is clicked too.
    std::string linkedOverlayName;
    void OnPointerEnter(PointerEvent&) override;
    void OnPointerExit(PointerEvent&) override {}
    void OnPointerClick(PointerEvent& event) override;
    bool Click() override;
    bool SetOpen(bool open) override;
    void ButtonClick(bool firstClick);
    void PopBack();
    /// Whether the medium is in its place, from where a click brings it to the viewer.
    bool WaitsInPlace() const { return PopsOut() && !mediaClicked; }

    // What is shown, as JSON, for a user who watches this device: the page, the film's time, and whether the overlay
    // has come to the viewer.
    std::string GetState() const;
    void SetState(std::string_view json);

    /// Raised for a click that has neither closed nor moved the overlay.
    Event<> onClicked;
    /// `onPopped`: the overlay comes to the viewer (true) or goes back. `onOpenWanted`: a script wants it open or
    /// closed, but it does not move.
    Event<bool> onPopped, onOpenWanted;
    /// Whether pointers should meet the medium.
    bool TakesClicks() const;

private:
    void TakeOptions(Record given);
    void BuildCanvas();
    void StandInView();
    void ChangeView();
    void BuildPlane(Rectangle& place);
    bool IsPoppedOut() const { return mediaClicked && GetObject().Layer() != Layer::RightEye; }
    void SendClick() const;
    bool PopsOut() const { return clickMode == 1 || clickMode == 4; }
    void Isolate();
    void Darken();
    void MoveHolder(bool out, float seconds);
    /// Where the holder stands, seen from the medium's own object.
    struct Stance {
        glm::vec3 place{0};
        glm::quat turn{1, 0, 0, 0};
    };
    Stance BeforeViewer(float& width, float away) const;
    void Fit();
    void FitDescription();

    Ref<Object> holder, backdrop;
    Ref<Canvas> canvas;
    Ref<Rectangle> mediaPlane, barPlace, loader;
    Ref<ScrollingText> description;
    lumora::Address shownAddress;
    glm::vec2 shape{16, 9};
    float distance = 0, descriptionHeight = 0;
    int pinnedOrder = 0;
    bool mediaClicked = false, told = false, isolated = false, surrounds = false;
};

} // namespace lumora
