#include "learning/quiz/questions/QuestionParser.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/TextValues.h"
#include "hotspots/HotspotModes.h"
#include "learning/quiz/questions/AuthoredJson.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

namespace {

/// Word processors curl quotes. A quote behind a backslash is meant as it is.
std::string StraightenQuotes(std::string_view text) {
    static const Pattern curled(R"((\\)?(?:([\x{201C}\x{201D}])|([\x{2018}\x{2019}])))");
    return curled.ReplaceAll(text, [](const Pattern::Match& match) -> std::string {
        if (!match[1].empty()) return match[2] + match[3];
        return match[2].empty() ? "'" : "\"";
    });
}

/// The outermost pairs of braces in a text, with the line breaks within quotes as JSON wants them.
struct BraceGroups {
    std::vector<std::string> groups;
    bool leftOpen = false;

    explicit BraceGroups(std::string_view text) {
        std::string group;
        int depth = 0;
        bool quoted = false, escaped = false;
        for (char letter : text) {
            if (depth == 0 && letter != '{') continue;
            if (quoted && letter == '\r') continue;
            if (quoted && (letter == '\n' || letter == '\t'))
                group += letter == '\n' ? "\\n" : "\\t";
            else
                group += letter;
            if (letter == '"' && !escaped) quoted = !quoted;
            escaped = quoted && !escaped && letter == '\\';
            if (!quoted && letter == '{') depth++;
            if (!quoted && letter == '}' && --depth == 0) groups.push_back(std::exchange(group, {}));
        }
        leftOpen = depth > 0;
    }
};

std::string KeyOfBlock(std::string_view block) {
    static const Pattern key(R"re(^\{\s*"([^"]*)")re");
    auto match = key.Find(block);
    return match ? (*match)[1] : std::string();
}

/// The value behind a block's key.
Json ValueOfBlock(std::string_view block) {
    BraceGroups inner(block.substr(1, block.size() - 2));
    if (inner.groups.empty()) throw std::runtime_error("its value must be an object in braces");
    // Authors write "#(", since their program would replace "$(" itself.
    return AuthoredJson::Parse(Replace(inner.groups.front(), "#(", "$("));
}

QuestionMode ModeOfKey(std::string_view key) {
    if (auto named = FromName<QuestionMode>(Trim(key))) return *named;
    auto numbered = QuestionMode(ReadInteger(key).value_or(0));
    return NameOf(numbered).empty() ? QuestionMode::None : numbered;
}

MediaType GetMediaType(const std::string& url) {
    std::string kind = GetFileType(url);
    if (kind == "jpg" || kind == "png") return MediaType::Image;
    if (kind == "pdf") return MediaType::Pdf;
    return kind == "mp4" ? MediaType::Video : MediaType::None;
}

void PopulateQuestion(Question& question, const Json& value) {
    AuthoredJson json(value);
    json.Read("question", question.question);
    json.Read("title", question.title);
    json.Read("color", question.color);
    json.Read("answers", question.answers);
    json.Read("videoloop", question.videoloop);
    json.Read("videoclickmode", question.videoclickmode);
    json.Read("scale", question.scale);
    json.Read("openinfront", question.openinfront);
    json.Read("forcehorizontal", question.forcehorizontal);
    json.Read("randomize", question.randomize);
    json.Read("hidepolytitles", question.hidepolytitles);
    json.Read("calculator", question.calculator);
    std::string answer = question.writtenAnswer;
    json.Read("answer", answer);
    question.SetAnswer(std::move(answer));
    json.Read("casesensitive", question.casesensitive);
    json.Read("fuzzyfactor", question.fuzzyfactor);
    json.Read("tolerance", question.tolerance);
    json.Read("points", question.points);
    json.Read("allowretry", question.allowretry);
    json.Read("pointsonretry", question.pointsonretry);
    json.Read("hidefromreport", question.hidefromreport);
    json.Read("replies", question.replies);
    json.Read("actions", question.actions);
    json.Read("showscore", question.showscore);
    json.Read("savetovariable", question.savetovariable);
    json.TellOfUnread(fmt::format("The question {}", question.questionid));
}

/// Reads the blocks of a hotspot, which together describe one question.
class QuestionReading {
public:
    QuestionReading(QuestionParser::ParseResult& result, const std::string& node, const TourData::Records& ofNode,
                    const Record& hotspot)
        : result(result), ofNode(ofNode), hotspot(hotspot) {
        question.nodeid = node;
        question.hotspotid = hotspot["id"];
        question.questionid = node + "|" + question.hotspotid;
    }

    void Read() {
        std::string_view text = hotspot["lumo_question"];
        size_t firstBlock = std::min(text.find('{'), text.size());
        BraceGroups blocks(StraightenQuotes(text.substr(firstBlock)));
        for (auto& block : blocks.groups) ReadBlock(block);
        if (blocks.leftOpen) Complain("Exception error parsing question: {}: a brace or a quote is never closed", Id());
        if (!hasQuestion && !unknownType.empty()) {
            Complain("Unknown question type: {} in node: {} hotspot: {}", unknownType, question.nodeid,
                     question.hotspotid);
        } else if (!hasQuestion && !blocks.leftOpen) {
            return;
        }

        question.introString = Trim(text.substr(0, firstBlock));
        question.mediaPath = hotspot["x_url"];
        question.mediaType = GetMediaType(question.mediaPath);
        if (question.title.empty()) question.title = hotspot["title"];
        result.questions.push_back(std::move(question));
    }

private:
    const std::string& Id() const { return question.questionid; }
    template <class... Args> void Complain(fmt::format_string<Args...> text, Args&&... args) {
        result.errors.push_back(fmt::format(text, std::forward<Args>(args)...));
    }

    void ReadBlock(const std::string& block) {
        std::string key = KeyOfBlock(block);
        QuestionMode mode = ModeOfKey(key);
        try {
            if (key == "buttons")
                ReadButtons(block);
            else if (mode == QuestionMode::Settings)
                ReadSettings(block);
            else if (mode != QuestionMode::None)
                ReadQuestion(block, key, mode);
            else
                unknownType = key;
        } catch (const std::runtime_error& error) {
            if (key == "buttons")
                Complain("Error parsing buttons for: {} Error: {}", Id(), error.what());
            else if (mode == QuestionMode::Settings)
                Complain("Error parsing settings: {} (in {})", error.what(), Id());
            else
                Complain("The question {} can not be read.\nError: {}", Id(), error.what());
        }
    }

    void ReadSettings(const std::string& block) {
        result.settings = {};
        result.settings.Populate(ValueOfBlock(block));
    }

    void ReadButtons(const std::string& block) {
        hasQuestion = true;
        Json listed = ValueOfBlock(block);
        question.buttons.clear();
        for (auto& values : listed) {
            AuthoredJson json(values);
            QuestionButton button;
            json.Read("startname", button.startname);
            json.Read("stopname", button.stopname);
            json.ReadChoice("type", button.type, {"playaudio", "showimage"});
            json.Read("id", button.id);
            json.TellOfUnread(fmt::format("A button of the question {}", Id()));
            if (!button.startname.empty()) question.buttons.push_back(std::move(button));
        }
    }

    void ReadQuestion(const std::string& block, const std::string& key, QuestionMode mode) {
        hasQuestion = true;
        question.isValid = false;
        question.questionMode = mode;
        PopulateQuestion(question, ValueOfBlock(block));
        if (question.question.empty())
            return Complain("Error parsing question (empty question text): {} ID: {}", block, question.hotspotid);
        for (auto& [name, script] : question.actions)
            if (std::ranges::count(script, '\'') % 2 != 0)
                return Complain("Uneven number of single quotes in action: {} ID: {}", name, question.hotspotid);
        if (!question.Type().check)
            return Complain("Unknown question type: {} in node: {} hotspot: {}", key, question.nodeid,
                            question.hotspotid);
        // Other answers are keys, which are not typed.
        if (!question.Type().IsTyped()) question.fuzzyfactor = 0;
        question.isValid = true;
        TellOfMissingAnswers();
    }

    /// A wrong key only makes the question harder than it was meant to be, so its players are not told.
    void TellOfMissingAnswers() {
        AnswerInput input = question.Type().input;
        if (question.Type().IsTyped()) return;
        auto known = [&](const std::string& key) {
            auto isKey = [&](const std::string& id) { return Replace(id, " ", "") == key; };
            if (input == AnswerInput::Areas)
                return std::ranges::any_of(ofNode, [&](auto& area) { return isKey(area["id"]); });
            return std::ranges::any_of(question.answers, [&](auto& one) { return isKey(one.first); });
        };
        // Without a right answer it is a survey.
        for (auto& key : question.answerList)
            if (!key.empty() && !known(key))
                EventManager::onAuthorError(fmt::format("The question {} has no answer \"{}\"", Id(), key));
    }

    QuestionParser::ParseResult& result;
    const TourData::Records& ofNode;
    const Record& hotspot;
    Question question;
    bool hasQuestion = false;
    std::string unknownType;
};

} // namespace

QuestionParser::ParseResult QuestionParser::ParseAll(const TourData::NodeRecords& hotspotsDict,
                                                     const std::vector<std::string>& nodeOrder,
                                                     std::string_view xmlString) {
    ParseResult result;
    result.hasEndQuiz = xmlString.find("EndQuiz(") != xmlString.npos;
    result.hasCreateReport = xmlString.find("CreateReport(") != xmlString.npos;
    for (auto& node : nodeOrder) {
        auto hotspots = hotspotsDict.find(node);
        if (hotspots == hotspotsDict.end()) continue;
        for (auto& hotspot : hotspots->second)
            if (HotspotModes::question.IsOf(hotspot)) QuestionReading(result, node, hotspots->second, hotspot).Read();
    }
    return result;
}

} // namespace lumora
