#include "services/EmailManager.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/FileKinds.h"

#include <nlohmann/json.hpp>

namespace lumora {

void EmailManager::Awake() {
    if (!Claim(*this)) return;
    const AppSettings& edition = Customization::Get().appSettings;
    if (!edition.emailApiKey.empty() && !edition.emailApiUrl.empty()) keys[edition.emailApiUrl] = edition.emailApiKey;
    Open(Folders::Data() / "UnsentMail");
}

void EmailManager::SendEmail(const Email& email) {
    const AppSettings& edition = Customization::Get().appSettings;
    const std::string& key = email.key.empty() ? edition.emailApiKey : email.key;
    const std::string& url = email.url.empty() ? edition.emailApiUrl : email.url;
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
    if (key.empty())
        Log::Error("[EmailManager SendEmail] No API key provided: the mail waits for an edition that has one");
    else
        keys[url] = key;
    Add({{"url", email.url}, {"edition", Customization::Get().Name()}, {"message", std::move(message)}});
}

/// Mail for the edition's own service notes no address, since a newer edition may have another one. Earlier versions
/// noted it. Where they did not note the program's name either, only the address tells whose mail it is.
std::string EmailManager::ServiceFor(const Json& content) const {
    std::string noted = content.value("url", "");
    bool isEditions = noted.empty() || (content.contains("app_name") && !keys.contains(noted));
    return isEditions ? Customization::Get().appSettings.emailApiUrl : noted;
}

std::optional<HttpRequest> EmailManager::RequestFor(const Json& content) {
    auto service = keys.find(ServiceFor(content));
    // Another edition may use the same service with a key of its own. An e-mail tells who took a quiz, so it needs
    // consent.
    if (service == keys.end() || !IsOwn(content) || !Consent::ToData()) return {};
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
    // With a wrong key no mail leaves, and thousands may be waiting: they are not all tried at each start.
    if (answer.status == 401) keys.erase(ServiceFor(content));
    return OutcomeAtEditions(answer);
}

} // namespace lumora
