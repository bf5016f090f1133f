#pragma once

#include "images/ImageView.h"
#include "skin/elements/SkinElementSubComponent.h"

#include <optional>
#include <vector>

namespace lumora {

/// A picture that an element has borrowed from the picture service, which loads each one once for all.
class SkinPicture : public ImageView {
public:
    using State = SkinElementSubComponent::PictureState;
    /// Where a picture may be found, the likeliest place first.
    using Sources = std::vector<ImageRequest>;

    /// As large as the element. Pointers meet it unless that is permeable.
    static SkinPicture& Create(SkinElement& element, std::string name);
    /// For a name in the skin's file: the script's picture of that name, else the file in "skin/" or in "images/".
    /// What is Base64 is the picture itself.
    static Sources SourcesOf(std::string_view name);

    /// Gives back what it had, and shows the first of them that is there. The skin does not wait for a `stealth` one.
    void Borrow(Sources sources, bool stealth = false);
    void GiveBack();
    State GetState() const { return state; }
    /// Pixels, as its file tells them.
    glm::vec2 OwnSize() const { return ownSize; }
    /// It has come, or has failed.
    Event<> onSettled;

private:
    State state = State::None;
    glm::vec2 ownSize{0};
};

} // namespace lumora
