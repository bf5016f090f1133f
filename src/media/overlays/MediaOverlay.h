#pragma once

#include "engine/ui/Graphic.h"
#include "foundation/values/Record.h"
#include "scripts/ScriptTarget.h"

namespace lumora {

/// Where a picture, a film or a document stands: pinned into its node, or opened before the viewer. It knows what a
/// click does and how to be alone with the viewer; the medium itself is a component beside it.
class MediaOverlay : public Component, public ScriptTarget, public PointerClick, public PointerHover {
public:
    enum class Stand { Pinned, Opened, Framed };
    /// Straight ahead of the origin. Outside a headset an opened one lies on the screen.
    static MediaOverlay& Create(std::string name, Record options, float distance, Stand stand, int order = 0);
    /// It fills a rectangle of somebody's interface, with its bar, and ends with that.
    static MediaOverlay& CreateWithin(std::string name, Record options, Rectangle& frame);
    void OnDestroy() override;

    /// By the keys that a tour's media have: "url", "fov", "clickmode".
    Record options;
    Stand stand = Stand::Pinned;
    /// Whole, and in the tour's language.
    std::string Address() const;
    /// The tour's language has changed, and the address with it.
    Event<> onAddressChanged;

    /// Where the medium is drawn, and a point below it for its bar.
    Rectangle& Plane() const { return *mediaPlane; }
    Rectangle& BarPlace() const { return *barPlace; }
    /// It fills the plane, below what stands out of the bar.
    Rectangle& AddPicture(std::string name);
    /// It has come, with so many pixels.
    void Shown(glm::vec2 pixels);
    /// Tells the user, and ends the overlay.
    void Fail(const std::string& message);
    /// Only tells.
    void Complain(const std::string& message) const;
    void AddCloseButton();
    /// A few lines below the bar.
    void Describe(std::string_view text);
    /// Takes the viewer away from the node, to where a film is all around.
    void Surround();
    void Close();
    /// By the viewer: the other devices of a session close it too.
    void Dismiss();
    /// In space several may be open beside each other: the last one. False when none is.
    static bool DismissLast();
    /// Not when it ends with its node.
    Event<> onClosed;
    /// Whether it has put all else aside.
    bool IsIsolated() const { return isolated; }

    int clickMode = 0;
    /// The other eye's copy, which is clicked along.
    std::string linkedOverlayName;
    void OnPointerEnter(PointerEvent&) override;
    void OnPointerExit(PointerEvent&) override {}
    void OnPointerClick(PointerEvent& event) override;
    bool Click() override;
    bool SetOpen(bool open) override;
    void ButtonClick(bool firstClick);
    void PopBack();
    /// A click that neither closed nor moved it.
    Event<> onClicked;
    /// It comes to the viewer (true) or goes back; and a script wants it open or closed, though it does not move.
    Event<bool> onPopped, onOpenWanted;
    /// Whether pointers should meet its medium.
    bool TakesClicks() const;

private:
    void TakeOptions(Record given);
    void BuildCanvas(int order);
    void StandInView();
    void ChangeView();
    void BuildPlane(Rectangle& place);
    bool PopsOut() const { return clickMode == 1 || clickMode == 4; }
    void Isolate();
    void Darken();
    void MoveHolder(bool out, float seconds);
    void Fit();

    Ref<Object> holder, backdrop;
    Ref<Canvas> canvas;
    Ref<Rectangle> mediaPlane, barPlace, loader;
    std::string shownAddress;
    glm::vec2 shape{16, 9};
    float distance = 0, descriptionHeight = 0;
    bool mediaClicked = false, told = false, isolated = false, surrounds = false;
};

} // namespace lumora
