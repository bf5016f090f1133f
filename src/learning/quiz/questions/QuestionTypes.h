#pragma once

#include "foundation/edition/EnumTables.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

struct QuestionDefinition;

/// What a block of a question's JSON is, by its key. The numbers travel between devices. Each member has its row
/// in `questionTypes`.
enum class QuestionMode { None, MultipleChoice, Locate, YesNo, Order, Text, Number, Settings };

/// The way in which a question is answered. The player's dialog and a skin have a part for each.
enum class AnswerInput { None, Choices, Order, Areas, Letters, Digits };

/// The judgement of an answer.
struct AnswerResult {
    bool correct = false;
    /// All chosen answers are right, but some are missing.
    bool incomplete = false;

    /// The key under which a question has its reply and its script.
    std::string_view OutcomeKey() const { return correct ? "true" : incomplete ? "incomplete" : "false"; }
};

/// Judges an answer, which is never empty: keys, ids of areas, or the one text as it was typed.
using AnswerChecker = AnswerResult (*)(const QuestionDefinition& question, const std::vector<std::string>& answer);
AnswerResult SelectionChecker(const QuestionDefinition& question, const std::vector<std::string>& answer);
AnswerResult OrderChecker(const QuestionDefinition& question, const std::vector<std::string>& answer);
AnswerResult TextChecker(const QuestionDefinition& question, const std::vector<std::string>& answer);
AnswerResult NumberChecker(const QuestionDefinition& question, const std::vector<std::string>& answer);

/// A key in the form in which a question's list has it: without blanks, and with plain quotes.
std::string ComparableKey(std::string_view key);

/// Everything in which one type of question differs from the others. Code that reads, shows, judges or reports
/// questions uses this table.
struct QuestionType {
    QuestionMode mode;
    AnswerInput input = AnswerInput::None;
    /// Null: this is no type of question.
    AnswerChecker check = nullptr;
    /// The name of this type in learning records.
    std::string_view interactionType = "other";

    constexpr bool IsTyped() const { return input == AnswerInput::Letters || input == AnswerInput::Digits; }
};

inline constexpr QuestionType questionTypes[]{
    {QuestionMode::None},
    {QuestionMode::MultipleChoice, AnswerInput::Choices, SelectionChecker, "choice"},
    {QuestionMode::Locate, AnswerInput::Areas, SelectionChecker},
    {QuestionMode::YesNo, AnswerInput::None, nullptr, "choice"}, // known by its name, and refused
    {QuestionMode::Order, AnswerInput::Order, OrderChecker, "sequencing"},
    {QuestionMode::Text, AnswerInput::Letters, TextChecker, "fill-in"},
    {QuestionMode::Number, AnswerInput::Digits, NumberChecker, "numeric"},
    {QuestionMode::Settings},
};
static_assert(HasRowForEach(questionTypes, &QuestionType::mode), "the rows stand in the order of QuestionMode");

constexpr const QuestionType& TypeOf(QuestionMode mode) { return questionTypes[size_t(mode)]; }

} // namespace lumora
