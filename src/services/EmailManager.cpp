#include "services/EmailManager.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/FileKinds.h"

#include <nlohmann/json.hpp>

namespace lumora {

void EmailManager::Awake() {
    if (!Claim(*this)) return;
    const AppSettings& edition = Customization::Get().appSettings;
    if (!edition.emailApiKey.empty()) keys[edition.emailApiUrl] = edition.emailApiKey;
    Open(Folders::Data() / "UnsentMail");
}

void EmailManager::SendEmail(const Email& email) {
    const AppSettings& edition = Customization::Get().appSettings;
    const std::string& key = email.key.empty() ? edition.emailApiKey : email.key;
    const std::string& url = email.url.empty() ? edition.emailApiUrl : email.url;
    if (key.empty()) return Log::Error("[EmailManager SendEmail] No API key provided");
    if (url.empty()) return Log::Error("[EmailManager SendEmail] No send URL provided");
    if (email.toEmail.empty()) return Log::Error("[EmailManager SendEmail] No recipient provided");

    Json message{{"to", email.toEmail},
                 {"sender", email.fromEmail},
                 {"subject", email.subject},
                 {"text_body", email.textBody},
                 {"html_body", email.htmlBody},
                 {"custom_headers", Json::array({{{"header", "Reply-To"}, {"value", email.replyEmail}}})},
                 {"attachments", Json::array()}};
    if (!email.attachFileName.empty() && !email.attachFile.empty()) {
        Failure error;
        std::string type = email.mimeType;
        auto bytes = email.attachContent.empty() ? ReadFile(email.attachFile, &error) : email.attachContent;
        if (!bytes) return Log::Error("[EmailManager SendEmail] Error sending email: {}", error);
        if (type.empty()) type = FileKinds::GetMimeType(email.attachFile.extension().string());
        message["attachments"].push_back(
            {{"filename", email.attachFileName}, {"fileblob", ToBase64(*bytes)}, {"mimetype", type}});
    }
    keys[url] = key;
    Add({{"url", url}, {"app_name", AppInfo::appName}, {"message", std::move(message)}});
}

std::optional<HttpRequest> EmailManager::RequestFor(const Json& content) {
    auto service = keys.find(content.value("url", ""));
    // Another edition may use the same service with a key of its own. Earlier versions did not note whose mail it is.
    bool isOwn = content.value("app_name", AppInfo::appName) == AppInfo::appName;
    // An e-mail tells who took a quiz, so it needs consent.
    if (service == keys.end() || !isOwn || !Consent::ToData()) return {};
    Json message{{"api_key", service->second}};
    message.update(content.value("message", Json::object()));
    return HttpRequest{
        Address::OfProgram(service->first), "POST", WriteJson(message), {{"Content-Type", "application/json"}}};
}

Outbox::Outcome EmailManager::Judge(const Json& content, const HttpResponse& answer) {
    Json recipients = content.value("message", Json::object()).value("to", Json::array());
    if (answer.Ok())
        Log::Info("[EmailManager ProcessEmail] Email sent successfully to: {}",
                  recipients.empty() ? "" : recipients.front().get<std::string>());
    else
        Log::Error("[EmailManager ProcessEmail] {}", answer.error);
    return UsualOutcome(answer);
}

} // namespace lumora
