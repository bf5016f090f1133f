#pragma once

#include "ui/look/Look.h"

#include <string>
#include <string_view>

namespace lumora {

/// How cards look in a menu: a picture with a name and a line about it, on a button as large as the card. Small tools
/// stand at the right of the words.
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
    /// In the colour of the words, and in sun under the pointer.
    void ShowTool(const Tool& tool, bool shown) const;
    static void PutInSlot(Rectangle& place, int slot, float side);
    /// The words get what so many tools leave. A name without a line about it stands in the middle.
    void LeaveRoomFor(int tools, bool withLine = true) const;

    /// Answers over the whole card, with its words still to come below them: a second click on a tool, or a look that
    /// rests there, meets nothing.
    struct Question {
        Rectangle* place = nullptr;
        VRButton *no = nullptr, *yes = nullptr;
    };
    static Question Ask(Rectangle& card, std::string_view heading, std::string_view no, std::string_view yes);

    /// Through the cache, which a web address may pass by with `fetchAnew`. What is there stays when it fails.
    static Routine LoadPicture(Picture& picture, std::string address, bool fetchAnew = false);

    /// For a picture that comes late, in half a second.
    static void FadeIn(Picture& picture);

    Ref<VRButton> button;
    Ref<Picture> picture;
    /// `reason` stands in place of the picture.
    Ref<Label> title, line, reason, noPicture;
};

/// For words that come from elsewhere: they hold no tags.
TextStyle Untagged(TextStyle style, int lines = 1);

} // namespace lumora
