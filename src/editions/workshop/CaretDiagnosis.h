#pragma once

#include "engine/ui/InputField.h"

#include <functional>
#include <string>

namespace lumora {

/// Looks for errors that a field makes while it is typed into, and whether what fits the text or the field to their
/// content is to blame: it types with both as they are, then without the first, then without both.
class CaretDiagnosis {
public:
    CaretDiagnosis(InputField& field, int typedLetters, int framesAfterwards);
    ~CaretDiagnosis();
    CaretDiagnosis(const CaretDiagnosis&) = delete;

    /// `countErrors` tells how many the field has made so far.
    Routine Run(std::function<long()> countErrors, std::function<void(const std::string&)> note);

    enum class Verdict { Passed, Failed, Skipped };
    Verdict verdict = Verdict::Skipped;
    std::string reason;

private:
    struct Fitter {
        Ref<FitContent> part;
        bool wasEnabled = false;
        std::string Text() const;
    };
    Routine TypePhase(std::string label);
    void Judge();

    Ref<InputField> field;
    int typedLetters, framesAfterwards;
    Fitter ofText, ofField;
    std::function<long()> countErrors;
    std::function<void(const std::string&)> note;
    /// Errors of each phase; -1: it was not run.
    long a = -1, b = -1, c = -1, found = 0;
};

} // namespace lumora
