#pragma once

#include "engine/net/Address.h"
#include "ui/look/Look.h"

#include <string>
#include <string_view>

namespace lumora {

/// The look of cards in a menu: a picture with a name and a line about it, on a button as large as the card. Small
/// tools are at the right of the texts.
struct CardFace {
    static constexpr glm::vec2 size{270, 224};
    static constexpr float toolIconSize = 22;

    static CardFace Build(Rectangle& card);

    struct Tool {
        Ref<VRButton> button;
        Ref<Label> icon;
    };
    /// Slots count from the right.
    Tool AddTool(std::string name, std::string_view words, const char* icon, int slot) const;
    /// A tool has the texts' colour, and is yellow under the pointer.
    void ShowTool(const Tool& tool, bool shown) const;
    static void PutInSlot(Rectangle& place, int slot, float side);
    /// Gives the texts the room beside this many tools. A name without a line about it is centred.
    void LeaveRoomFor(int tools, bool withLine = true) const;

    /// A question over the whole card, with its answers below the text. They are not where the tools are: so a second
    /// click on a tool, or a look that rests there, answers nothing.
    struct Question {
        Rectangle* place = nullptr;
        VRButton *no = nullptr, *yes = nullptr;
    };
    static Question Ask(Rectangle& card, std::string_view heading, std::string_view no, std::string_view yes);
    /// Answers the question that was asked last with no; false when it is no longer open.
    static bool CloseQuestion();

    /// Loads a picture through the cache; `fetchAnew` fetches one from the web again. When that fails, the present
    /// picture stays.
    static Routine LoadPicture(Picture& picture, Address address, bool fetchAnew = false);

    /// Fades in a picture that comes late, within half a second.
    static void FadeIn(Picture& picture);

    Ref<VRButton> button;
    Ref<Picture> picture;
    /// `reason` is shown instead of the picture.
    Ref<Label> title, line, reason, noPicture;
};

/// For texts from outside, of so many lines at the most.
TextStyle Untagged(TextStyle style, int lines = 1);

} // namespace lumora
