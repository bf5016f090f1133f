#pragma once

#include "learning/quiz/questions/Question.h"

#include <memory>
#include <unordered_map>

namespace lumora {

/// A quiz's questions in the order of the tour. A question is shared with the view that shows it, since its scripts may
/// leave the tour: `for (auto& question : store) question->result`.
class QuestionStore {
public:
    using Entry = std::shared_ptr<QuestionRuntime>;

    void Add(QuestionRuntime question);
    void Clear();

    bool ContainsId(const std::string& id) const { return places.contains(id); }
    /// Null when there is no such question.
    Entry GetById(const std::string& id) const;
    /// -1 when the store does not contain the question.
    int IndexOf(const QuestionRuntime& question) const;
    int Count() const { return int(list.size()); }
    QuestionRuntime& operator[](int index) const { return *list[size_t(index)]; }
    auto begin() const { return list.begin(); }
    auto end() const { return list.end(); }

private:
    std::vector<Entry> list;
    std::unordered_map<std::string, size_t> places;
};

} // namespace lumora
