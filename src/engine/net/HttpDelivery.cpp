#include "engine/net/HttpDelivery.h"

#include "engine/base/Workers.h"

namespace lumora {

void HttpDelivery::Progress(int64_t bytes, int64_t all) {
    count->bytes = bytes;
    count->all = all;
    if (count->posted.exchange(true)) return;
    PostToMain([count = count, listener = listener] {
        count->posted = false;
        if (auto kept = listener.lock()) (*kept)(count->bytes, count->all);
    });
}

void HttpDelivery::Finish(HttpResponse response, std::unique_ptr<FileWriter> file) {
    if (file && response.Ok() && !file->Sync()) {
        response.failure = HttpResponse::Failure::File;
        response.error = file->Error();
    }
    struct Parcel {
        HttpResponse response;
        std::unique_ptr<FileWriter> file;
    };
    PostToMain([giver = giver, parcel = std::make_shared<Parcel>(std::move(response), std::move(file))] {
        auto& [response, file] = *parcel;
        if (!giver.Wanted()) return;
        if (file && response.Ok() && !file->Commit()) {
            response.failure = HttpResponse::Failure::File;
            response.error = file->Error();
        }
        giver.Give(std::move(response));
    });
}

} // namespace lumora
