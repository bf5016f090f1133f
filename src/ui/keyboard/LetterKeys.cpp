#include "ui/keyboard/LetterKeys.h"

#include "engine/text/Letters.h"
#include "foundation/language/LanguageTools.h"

namespace lumora {

namespace {

using KeyRows = std::array<std::string_view, 3>;
struct Alphabet {
    std::string_view language;
    KeyRows plain, shifted;
};

constexpr Alphabet alphabets[] = {
    {"en", {"qwertyuiop", "asdfghjkl", "zxcvbnm"}, {"QWERTYUIOP", "ASDFGHJKL", "ZXCVBNM"}},
    {"de", {"qwertzuiopü", "asdfghjklöä", "yxcvbnmß"}, {"QWERTZUIOPÜ", "ASDFGHJKLÖÄ", "YXCVBNMß"}},
    {"fr", {"azertyuiopéè", "qsdfghjklmàù", "wxcvbnçê'"}, {"AZERTYUIOPÉÈ", "QSDFGHJKLMÀÙ", "WXCVBNÇÊ'"}},
    {"es", {"qwertyuiopáé", "asdfghjklñíó", "zxcvbnmúü"}, {"QWERTYUIOPÁÉ", "ASDFGHJKLÑÍÓ", "ZXCVBNMÚÜ"}},
    {"ru", {"йцукенгшщзхъ", "фывапролджэё", "ячсмитьбю"}, {"ЙЦУКЕНГШЩЗХЪ", "ФЫВАПРОЛДЖЭЁ", "ЯЧСМИТЬБЮ"}}};
/// Signs that addresses need come first.
constexpr Alphabet digitsAndSigns{
    "", {"1234567890", "@:/-_?&=%#", ".,!'\"()"}, {"+*<>[]{}\\|", "€$£¥§°^~`;", "¿¡«»±²³"}};

/// The keys for capitals and for delete are as wide as one and a half letters.
constexpr float wideKey = 1.5f;

} // namespace

LetterKeys& LetterKeys::Create(Rectangle& parent) {
    Rectangle& panel = KeyPanel::Create("Letters", parent, size);
    auto& keys = panel.GetObject().Add<LetterKeys>();
    keys.AddCommands(panel);
    auto followUser = [&keys] { keys.SetLanguage(LanguageTools::CurrentLanguageCode()); };
    LanguageTools::onLanguageChanged.Add(keys, followUser);
    followUser();
    panel.GetObject().SetActive(false);
    return keys;
}

void LetterKeys::AddCommands(Rectangle& panel) {
    auto add = [&](const char* name, float column, float width, std::string_view words, const char* icon,
                   std::function<void()> action, Look::ButtonKind kind = Look::ButtonKind::Usual) {
        auto key = KeyPanel::AddKey(name, panel, {column, 3, width, 10}, words, icon, kind);
        key.button->onClick.Add(*this, std::move(action));
        return key;
    };
    auto tell = [this](const char* key) { return [this, key] { onKey(key); }; };
    shift = add("Shift", 0, wideKey, {}, Look::Icon::capitals, [this] { Shift(); });
    erase = add("Backspace", 0, wideKey, {}, Look::Icon::erase, tell("Backspace"));
    signs = add("Signs", 0, wideKey, "?123", nullptr, [this] { Begin(!showsSigns); });
    signs.label->SetStyle({.size = 18, .weight = FontWeight::Medium, .lineHeight = 26});
    add("Language", 1.5f, 1, {}, Look::Icon::webPage, [this] {
        alphabet = (alphabet + 1) % std::size(alphabets);
        Begin(false);
    });
    add("Space", 2.5f, 4, "Keyboard/Space", nullptr, tell(" "));
    add("ArrowLeft", 6.5f, 1, {}, Look::Icon::back, tell("ArrowLeft"));
    add("ArrowRight", 7.5f, 1, {}, Look::Icon::forward, tell("ArrowRight"));
    add("Enter", 8.5f, wideKey, {}, Look::Icon::enter, tell("Enter"), Look::ButtonKind::Main);
}

void LetterKeys::SetLanguage(std::string_view code) {
    auto own = std::ranges::find(alphabets, code.substr(0, code.find('-')), &Alphabet::language);
    alphabet = own == std::end(alphabets) ? 0 : size_t(own - alphabets);
    Begin(false);
}

void LetterKeys::Begin(bool withDigits) {
    showsSigns = withDigits;
    capitals = Capitals::Off;
    ShowKeys();
}

/// Switches capitals on for one letter, then for all, then off. Among the signs it turns the page.
void LetterKeys::Shift() {
    if (capitals == Capitals::Locked)
        capitals = Capitals::Off;
    else
        capitals = capitals == Capitals::Off && !showsSigns ? Capitals::Once : Capitals::Locked;
    ShowKeys();
}

void LetterKeys::Type(std::string text) {
    if (capitals == Capitals::Once) Begin(false);
    onKey(text);
}

void LetterKeys::ShowKeys() {
    const Alphabet& shown = showsSigns ? digitsAndSigns : alphabets[alphabet];
    const KeyRows& letters = capitals == Capitals::Off ? shown.plain : shown.shifted;
    float columns = float(Letters(letters[0]).Count());
    for (int row = 0; row < int(rows.size()); row++) ShowRow(row, letters[row], columns);
    KeyPanel::Put(*shift.place, {0, 2, wideKey, columns});
    KeyPanel::Put(*erase.place, {columns - wideKey, 2, wideKey, columns});
    shift.button->SetChosen(capitals == Capitals::Locked);
    signs.label->SetText(showsSigns ? "ABC" : "?123");
}

/// The keys stay and get other letters, so that a pointer or the selection stays on them.
void LetterKeys::ShowRow(int row, std::string_view letters, float columns) {
    Letters places(letters);
    size_t count = places.Count();
    auto& keys = rows[row];
    while (keys.size() < count) {
        auto key = KeyPanel::AddKey(fmt::format("Key{}-{}", row, keys.size()), *Get<Rectangle>(), {0, 0, 1, 1}, " ");
        key.button->onClick.Add(*this, [this, label = key.label] { Type(label->Text()); });
        keys.push_back(key);
    }
    for (size_t i = 0; i < keys.size(); i++) {
        keys[i].place->GetObject().SetActive(i < count);
        if (i >= count) continue;
        keys[i].label->SetText(letters.substr(places.Place(i), places.Place(i + 1) - places.Place(i)));
        KeyPanel::Put(*keys[i].place, {(columns - float(count)) / 2 + float(i), float(row), 1, columns});
    }
}

} // namespace lumora
