#include "learning/quiz/questions/QuestionStore.h"

namespace lumora {

void QuestionStore::Add(QuestionRuntime question) {
    places[question.questionid()] = list.size();
    list.push_back(std::make_shared<QuestionRuntime>(std::move(question)));
}

void QuestionStore::Clear() {
    list.clear();
    places.clear();
}

QuestionStore::Entry QuestionStore::GetById(const std::string& id) const {
    auto found = places.find(id);
    return found == places.end() ? nullptr : list[found->second];
}

int QuestionStore::IndexOf(const QuestionRuntime& question) const {
    auto found = places.find(question.questionid());
    return found != places.end() && list[found->second].get() == &question ? int(found->second) : -1;
}

} // namespace lumora
