#include "ui/InterfaceWorld.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/keyboard/WebKeyboardManager.h"
#include "ui/widgets/Calculator.h"

namespace lumora {
namespace {

struct KeyboardTest : InterfaceWorld {
    KeyboardTest() {
        WebKeyboardManager::Build();
        world.Step();
    }
    /// A key by its sign or by its name.
    static Object& KeyFor(std::string_view sign, std::string_view panel = "Letters") {
        Object& keys = At(fmt::format("Keyboard/Keys/{}", panel));
        for (auto* key : keys.GetAllBelow<VRButton>())
            if (key->buttonText && key->buttonText->Text() == sign) return key->GetObject();
        return At(keys.ScenePath() + "/" + std::string(sign));
    }
    void TypeOn(std::initializer_list<std::string_view> keys, std::string_view panel = "Letters") {
        for (auto key : keys) Work(KeyFor(key, panel));
    }
    /// Who has a mouse has real keys, too: then a finger's tap opens those on the screen.
    void OpenKeys() {
        Way typing = std::exchange(way, way == Way::Mouse ? Way::Touch : way);
        Work(field.GetObject());
        way = typing;
    }
    static bool ShowsLetters() { return IsThere("Keyboard/Keys/Letters"); }

    Rectangle& panel = Look::AddPanelColumn("Panel", PanelCanvas::Create("Canvas", Look::ScreenOrder::Dialog), 496);
    VRInputField& field = Look::AddField("Name", panel, 400);
};

using KeyboardInEveryWay = InEveryWay<KeyboardTest>;
INSTANTIATE_TEST_SUITE_P(, KeyboardInEveryWay, testing::Values(Way::Mouse, Way::Touch, Way::Gaze, Way::Laser));

TEST_P(KeyboardInEveryWay, TypesCorrectsAndEnds) {
    std::string submitted;
    field.onSubmit.Add(field, [&](auto& text) { submitted = text; });
    OpenKeys();
    TypeOn({"Shift", "A", "n", "n", "x", "Backspace", "ArrowLeft", "Language", "ä", "ArrowRight", "Signs", "7"});
    EXPECT_EQ(field.Text(), "Anän7");
    TypeOn({"Enter"});
    EXPECT_EQ(submitted, "Anän7");
    EXPECT_FALSE(ShowsLetters());
    EXPECT_EQ(world.LogText().find("Key0"), std::string::npos) << "the log tells what was typed";
}

TEST_P(KeyboardInEveryWay, TheCalculatorBesideTheLettersIsWithinReach) {
    field.useCalculator = true;
    Work(field.GetObject());
    TypeOn({"6", "Times", "7", "Equals", "OK"}, "Calculator");
    TypeOn({"q"});
    EXPECT_EQ(field.Text(), "42q");
}

TEST_F(KeyboardTest, AGamepadGoesFromTheFieldToTheKeysAndBack) {
    field.preference = &preferences.chosenUserName;
    OpenKeys();
    world.Run(0.5);
    Press(Key::Down);
    Press(Key::Enter);
    ASSERT_EQ(field.Text().size(), 1u);
    pointers.Select(&KeyFor("Enter"));
    Press(Key::Enter);
    EXPECT_FALSE(ShowsLetters());
    EXPECT_EQ(preferences.chosenUserName.Get(), field.Text());
}

TEST_F(KeyboardTest, ThePanelMakesRoomAndComesBackWhenTypingEnds) {
    panel.SetPosition({0, -200});
    VRButton& send = *Look::AddButton("Send", panel, "Send").button;
    int clicks = 0;
    send.onClick.Add(send, [&] { clicks++; });
    for (bool withFinger : {false, true}) {
        OpenKeys();
        EXPECT_GT(panel.WorldCorners()[0].y, At("Keyboard/Keys/Letters").Get<Rectangle>()->WorldCorners()[1].y + 20);
        glm::vec2 place = pointers.MiddleOf(send.GetObject()).value();
        world.input.MoveMouse(place);
        withFinger ? world.input.TouchDown(0, place) : world.input.Press();
        world.Run(0.3);
        withFinger ? world.input.TouchUp(0) : world.input.Release();
        world.Run(0.3);
        EXPECT_FALSE(ShowsLetters());
        EXPECT_NEAR(panel.Position().y, -200, 0.01);
    }
    EXPECT_EQ(clicks, 2) << "the button stays below the pointer until it is released";
}

TEST_F(KeyboardTest, InAnUprightWindowTheCalculatorStandsBelowTheWholePanel) {
    panel.SetPosition({0, -200});
    Display::Resize(600, 680);
    field.useKeyboard = false;
    field.useCalculator = true;
    world.Step();
    Work(field.GetObject());
    world.Run(0.3);
    const Rectangle& keys = *At("Keyboard/Keys/Calculator").Get<Rectangle>();
    EXPECT_GT(panel.WorldCorners()[0].y, keys.WorldCorners()[1].y);
    EXPECT_GT(keys.WorldCorners()[0].y, 0);
    EXPECT_GT(panel.Position().y, -190);
    Display::Resize(1280, 720);
    world.Run(0.3);
    EXPECT_NEAR(panel.Position().y, -200, 0.01) << "a wide window has room beside it";
}

TEST_F(KeyboardTest, APageGetsTheKeysUntilItIsGone) {
    Rectangle& page = Rectangle::Create("Page", *panel.GetObject().Parent(), {1200, 700});
    std::string heard;
    OnScreenKeyboard::Get().ShowKeyboardForWeb(page, [&](std::string_view key) { heard += key; });
    world.Run(0.3);
    OnScreenKeyboard::Get().HideKeyboard(field);
    TypeOn({"q", "Space", "Enter"});
    EXPECT_EQ(heard, "q Enter");
    page.GetObject().Destroy();
    world.Step();
    EXPECT_FALSE(ShowsLetters());
}

TEST_F(KeyboardTest, TheCalculatorWritesItsResultIntoTheField) {
    field.useKeyboard = false;
    field.useCalculator = true;
    field.SetContent(InputField::Content::Sum);
    Work(field.GetObject());
    EXPECT_FALSE(ShowsLetters());
    TypeOn({"1", "0", "9"}, "Calculator");
    Press(Key::Backspace);
    world.input.Type("5/42");
    world.Step();
    TypeOn({"Equals", "OK"}, "Calculator");
    EXPECT_EQ(field.Text(), "2.5");
    EXPECT_EQ(field.Caret(), 3u);
    TypeOn({"CE"}, "Calculator");
    world.input.Type("109*3=");
    world.Step();
    EXPECT_EQ(field.Text(), "327") << "a typed sum leaves its result, not its digits";
    TypeOn({"Divide", "0", "Equals"}, "Calculator");
    EXPECT_EQ(field.Text() + TextAt("Keyboard/Keys/Calculator/Display/Output"), "Infinity");
}

TEST_F(KeyboardTest, EnterFirstWorksOutASumAndThenSendsWhatIsSeen) {
    field.useKeyboard = false;
    field.useCalculator = true;
    std::string sent;
    field.onSubmit.Add(field, [&](auto& text) { sent = text + " sent"; });
    auto enter = [&](std::string_view typed) { // "<" is the key that deletes
        if (!field.Active()) {
            field.SetText("");
            Work(field.GetObject());
        }
        for (char sign : typed)
            if (sign == '<') {
                Press(Key::Backspace);
            } else {
                world.input.Type(std::string(1, sign));
                world.Step();
            }
        sent.clear();
        Press(Key::Enter);
        return sent.empty() ? field.Text() : sent;
    };
    field.SetContent(InputField::Content::Sum);
    const std::pair<std::string_view, std::string_view> inOrder[] = {{"109*3", "327"},
                                                                     {"", "327 sent"},
                                                                     {"5-8", "-3"},
                                                                     {"+5", "2"},
                                                                     {"", "2 sent"},
                                                                     {"10/3", "3.3333333"},
                                                                     {"<<<<<", "3.33 sent"},
                                                                     {"109*4<3", "327"},
                                                                     {"<<<109*4<<<<<109*3", "327"},
                                                                     {"<<<300+27+<<<<<<326<7", "327 sent"},
                                                                     {"109*34<<<", "109 sent"},
                                                                     {"109+*3", "327"},
                                                                     {"", "327 sent"},
                                                                     {"200*10%", "20"},
                                                                     {"<5", "25 sent"},
                                                                     {"109*3<<<<<327", "327 sent"},
                                                                     {"25%", "25 sent"},
                                                                     {"25%*200", "50"},
                                                                     {"", "50 sent"},
                                                                     {"10+5<<<<-7", "-7 sent"},
                                                                     {"-52<3", "-53 sent"},
                                                                     {"-0,5", "-0.5 sent"},
                                                                     {"-5+", "-5"},
                                                                     {"", "-5 sent"},
                                                                     {"5-5-0", "0"},
                                                                     {"-3", "-3"},
                                                                     {"", "-3 sent"},
                                                                     {"12", "12 sent"},
                                                                     {"109*3=-5", "322"},
                                                                     {"", "322 sent"},
                                                                     {"10/3*3", "10"},
                                                                     {"", "10 sent"},
                                                                     {"50000*3000", "150000000"},
                                                                     {"", "150000000 sent"},
                                                                     {"1/0", ""}};
    for (auto [typed, shown] : inOrder) EXPECT_EQ(enter(typed), shown) << typed;
    field.SetContent(InputField::Content::Text);
    for (auto* text : {"10:30", "10%"}) EXPECT_EQ(enter(text), std::string(text) + " sent") << "no sum";
}

TEST_F(KeyboardTest, TheCalculatorBeginsWithTheNumberInItsField) {
    field.useKeyboard = false;
    field.useCalculator = true;
    field.SetContent(InputField::Content::Sum);
    auto begin = [&](auto&& press) {
        ClickAt({5, 700});
        field.SetText("218");
        Work(field.GetObject());
        press();
        TypeOn({"OK"}, "Calculator");
        return field.Text();
    };
    auto type = [&](const char* keys) {
        world.input.Type(keys);
        world.Step();
    };
    EXPECT_EQ(begin([] {}), "218");
    EXPECT_EQ(begin([&] { type("5"); }), "2185") << "as in the field";
    EXPECT_EQ(begin([&] { TypeOn({"5"}, "Calculator"); }), "5");
    EXPECT_EQ(begin([&] { type("*2="); }), "436");
    EXPECT_EQ(begin([&] {
                  field.SetSelection(0, 3); // as at a second try
                  for (const char* key : {"*", "2", "="}) type(key);
              }),
              "436");
    EXPECT_EQ(begin([&] {
                  Press(Key::Home);
                  type("1");
                  Press(Key::End);
                  type("*2=");
              }),
              "2436");
    EXPECT_EQ(begin([&] {
                  Press(Key::Home);
                  type("-");
              }),
              "-218");
    EXPECT_EQ(begin([&] {
                  field.SetText("");
                  TypeOn({"1", "0", "9"}, "Calculator");
                  type("*");
                  type("3");
                  Press(Key::Enter);
              }),
              "327")
        << "clicked, then typed";
    EXPECT_EQ(begin([&] {
                  type("*4");
                  field.SetSelection(0, field.Text().size());
                  type("7");
              }),
              "7")
        << "typed over, the sum is gone";
}

TEST_F(KeyboardTest, InAHeadsetTheCalculatorGoesToTheOtherSideOfAFilm) {
    Use(Way::Laser);
    field.useKeyboard = false;
    field.useCalculator = field.calculatorAtLeft = true;
    Work(field.GetObject());
    EXPECT_LT(rig.head->ToLocal(At("Keyboard/Keys/Calculator").Position()).x, -0.1f);
}

TEST(CalculatorTest, WorksFromLeftToRight) {
    using enum Calculator::Operation;
    const std::map<char, Calculator::Operation> operators{{'+', Plus}, {'-', Minus}, {'*', Times}, {'/', Divide}};
    const std::map<char, void (Calculator::*)()> others{
        {'.', &Calculator::DotPressed},  {'=', &Calculator::EqualsPressed}, {'%', &Calculator::PercentPressed},
        {'r', &Calculator::SqrtPressed}, {'n', &Calculator::PMPressed},     {'c', &Calculator::CPressed},
        {'e', &Calculator::CEPressed},   {'m', &Calculator::MPlusPressed},  {'R', &Calculator::MRPressed}};
    const std::pair<std::string_view, std::string_view> sums[] = {{"2+3*4=", "20"},
                                                                  {"1/3=", "0.3333333"},
                                                                  {"12345678+1=", "12345679"},
                                                                  {"99999999+1=", "100000000"},
                                                                  {"5+3===", "14"},
                                                                  {"50%", "0.5"},
                                                                  {"123456789", "12345678"},
                                                                  {"9nr", "NaN"},
                                                                  {"1/0=", "Infinity"},
                                                                  {"1/0=7", "7"},
                                                                  {"7mcR", "7"},
                                                                  {"7meR", "7"},
                                                                  {"8+9e1=", "9"},
                                                                  {"8+9c1=", "1"},
                                                                  {"2+.5=", "2.5"},
                                                                  {"1.5+.5=", "2"},
                                                                  {"2*3=c4+1=", "5"},
                                                                  {"6++4=", "10"},
                                                                  {"5+3=2+2=", "4"},
                                                                  {"5+3=*2=", "16"},
                                                                  {"5-5+0=", "0"},
                                                                  {"4+5=r+1=", "4"},
                                                                  {"2*3=mcR", "6"},
                                                                  {"1.5n2", "-1.52"},
                                                                  {"20+30=%", "0.5"}};
    for (auto [keys, shown] : sums) {
        Calculator calc;
        for (char key : keys)
            if (operators.contains(key))
                calc.OperatorPressed(operators.at(key));
            else if (others.contains(key))
                (calc.*others.at(key))();
            else
                calc.NumberPressed(key - '0');
        EXPECT_EQ(calc.Output(), shown) << keys;
    }
}

} // namespace
} // namespace lumora
