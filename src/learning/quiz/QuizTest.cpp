#include "learning/quiz/QuizTest.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/Graphic.h"
#include "learning/quiz/dialog/QuestionCanvas.h"
#include "xr/pointing/PointerRay.h"

#include <glm/gtx/color_space.hpp>

namespace lumora {

[[maybe_unused]] static const bool quizTestMethods[] = {
    MethodTable::Add<QuizTest>("QuestionOn", [](QuizTest& test, std::string_view) { test.QuestionOn(); }),
    MethodTable::Add<QuizTest>("QuestionOff", [](QuizTest& test, std::string_view) { test.QuestionOff(); }),
    MethodTable::Add<QuizTest>("RandomColor", [](QuizTest& test, std::string_view) { test.RandomColor(); })};

void QuizTest::QuestionOn() { Switch(true); }

void QuizTest::QuestionOff() { Switch(false); }

void QuizTest::Switch(bool questionMode) {
    for (auto& object : rayInteractors)
        if (auto* ray = object ? object->Get<PointerRay>() : nullptr)
            Pointers::Get().KeepRayToLayer(ray->pointer,
                                           questionMode ? std::optional(QuestionCanvas::layer) : std::nullopt);
    if (buttonOn) buttonOn->SetActive(!questionMode);
    if (buttonOff) buttonOff->SetActive(questionMode);
}

void QuizTest::RandomColor() {
    Random random(uint64_t(Time::Wall().time_since_epoch().count()));
    glm::vec3 hsv{360 * random.Fraction(), random.Fraction(), random.Fraction()};
    if (auto* image = testImage ? testImage->Get<Graphic>() : nullptr) image->SetTint(Colour(glm::rgbColor(hsv), 1));
}

} // namespace lumora
