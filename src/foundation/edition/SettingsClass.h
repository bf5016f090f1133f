#pragma once

#include "foundation/edition/SettingsReader.h"

namespace lumora {

/// Declares a field of a settings class by its type, name, default and meaning. Nothing else is needed: this line
/// serves to read files, to name the mistakes in them, and to list all settings.
#define SETTING(Type, name, value, meaning) Type name = Field<Type>(#name, value, meaning)
/// A key or token, empty by default. It never comes from the edition's own file.
#define SECRET(name, meaning) std::string name = Secret(#name, meaning)

/// The base of classes whose values an edition fixes. Made without a reader, such a class holds its defaults. It may be
/// a field of another settings class: when a file names that field, the values that the file leaves out have the inner
/// class's own defaults, so give the field `{}` as its value.
class SettingsClass {
public:
    SettingsClass() = default;
    explicit SettingsClass(SettingsReader& reader) : settingsReader(&reader) {}

protected:
    template <class T> T Field(const char* name, T value, const char* meaning) const {
        if (settingsReader) settingsReader->Take(name, value, meaning);
        return value;
    }
    std::string Secret(const char* name, const char* meaning) const {
        return settingsReader ? settingsReader->TakeSecret(name, meaning) : std::string();
    }

private:
    friend class SettingsReader;
    SettingsReader* settingsReader = nullptr; // set only while the fields are made
};

} // namespace lumora
