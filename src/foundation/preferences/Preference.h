#pragma once

#include "engine/base/Event.h"
#include "foundation/edition/Customization.h"

#include <array>
#include <concepts>
#include <functional>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace lumora {

/// The sources of a value: the tags of the shown panorama, the tags of its tour, a guided session, and the user. The
/// first of them that has set a value decides. Only the user's values are kept over runs.
enum class Scope { Pano, Tour, Session, Global };

/// A float outside the range becomes the nearest one inside.
struct NumberRange {
    float lowest = std::numeric_limits<float>::lowest(), highest = std::numeric_limits<float>::max();
};

/// A preference as files know it: by name, and with its value as text. "1" and "true" are true, and a text that is no
/// number is 0.
class AnyPreference {
public:
    using Value = std::variant<bool, int, float, std::string>;

    /// `askStandard` gives the value that holds until somebody sets another.
    AnyPreference(std::string_view name, std::function<Value()> askStandard, NumberRange range = {});
    ~AnyPreference();
    AnyPreference(const AnyPreference&) = delete;
    AnyPreference& operator=(const AnyPreference&) = delete;

    /// The name's first letter is the type: b, i, f or s.
    const std::string name;
    /// Raised each time a value is set, even to the same value, with the scope that was set. When a scope is reset, the
    /// event names the next scope, whose value is then visible.
    Event<Scope> onChange;

    /// The user's value.
    std::string Text() const;
    void SetText(std::string_view text) { Put(Scope::Global, Read(text), true); }
    void SetTextForThisRun(std::string_view text) { Put(Scope::Global, Read(text)); }
    /// Takes the user's value back.
    void Forget();
    /// Whether the user has a value of their own. Otherwise the standard value holds for them.
    bool IsChosen() const { return values[size_t(Scope::Global)].has_value(); }

protected:
    /// The value that this scope sees: its own, or that of the first scope after it that has one.
    const Value& Find(Scope scope) const;
    const Value& Standard() const;
    void Put(Scope scope, Value value, bool store = false);
    Value Read(std::string_view text) const;

private:
    friend struct Preferences;

    static std::vector<AnyPreference*>& All();
    /// Passwords are kept in the store for secrets.
    static bool IsPassword(std::string_view name) { return name.ends_with("Password"); }
    std::optional<Value> Stored() const;
    void Store(const Value& value) const;

    const std::function<Value()> askStandard;
    const NumberRange range;
    mutable std::optional<Value> standard;
    std::array<std::optional<Value>, 4> values;
};

/// The user's own value of a preference, which tours can't change. Settings show and set this one.
template <class T> class UserChoice : public AnyPreference {
public:
    explicit UserChoice(const char* name, T standard = {}, NumberRange range = {})
        : AnyPreference(
              name, [=] { return standard; }, range) {}
    /// For a standard value that the edition decides on: `&AppSettings::useTilt`.
    template <std::invocable<const AppSettings&> Ask> UserChoice(const char* name, Ask ask, NumberRange range = {})
        : AnyPreference(
              name, [=] { return T(std::invoke(ask, Customization::Get().appSettings)); }, range) {}

    T Chosen() const { return std::get<T>(Find(Scope::Global)); }
    T Standard() const { return std::get<T>(AnyPreference::Standard()); }
    /// Sets and stores the user's value.
    void Set(T value) { Put(Scope::Global, std::move(value), true); }
    void SetForThisRun(T value) { Put(Scope::Global, std::move(value)); }
    // The text "0" would become true.
    template <class Text>
    requires std::same_as<T, bool>
    void Set(const Text*) = delete;
    template <class Text>
    requires std::same_as<T, bool>
    void SetForThisRun(const Text*) = delete;
};

/// A choice that users can make, or the edition for them. All of them are declared in Preferences.h.
template <class T, Scope readers = Scope::Global> class Preference : public UserChoice<T> {
public:
    using UserChoice<T>::UserChoice;

    /// The value that holds now.
    T Get() const { return std::get<T>(this->Find(readers)); }
    /// Calls the listener with the value that holds now, and again after every set.
    void Follow(const Referable& owner, std::function<void(T)> listener) {
        listener(Get());
        this->onChange.Add(owner, [this, listener = std::move(listener)](Scope) { listener(Get()); });
    }

    /// Sets a value until this scope is reset: with the next panorama, tour or session.
    void SetFor(Scope scope, T value) requires(readers == Scope::Pano) { this->Put(scope, std::move(value)); }
    void SetTextFor(Scope scope, std::string_view text) requires(readers == Scope::Pano) {
        this->Put(scope, this->Read(text));
    }
};

/// A preference that the tags of tours and panoramas can set in place of the user.
template <class T> using TourPreference = Preference<T, Scope::Pano>;

} // namespace lumora
