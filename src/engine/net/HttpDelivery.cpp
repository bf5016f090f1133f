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

/// An answer on its way, with the file that comes with it.
struct HttpDelivery::Parcel {
    Pending<HttpResponse>::Giver giver;
    HttpResponse response;
    std::unique_ptr<FileWriter> file;
    Pending<JobResult<bool>> onDisk;

    void Give() {
        if (!giver.Wanted()) return;
        if (file && response.Ok() && !file->Commit()) response.error = file->Error();
        giver.Give(std::move(response));
    }
};

void HttpDelivery::Finish(HttpResponse response, std::unique_ptr<FileWriter> file) {
    auto parcel = std::make_shared<Parcel>(Parcel{giver, std::move(response), std::move(file), {}});
    PostToMain([parcel] {
        if (!parcel->file || !parcel->response.Ok()) return parcel->Give();
        // Syncing on a worker: a slow disk holds up neither a frame nor the other requests.
        parcel->onDisk = Workers::Run([parcel](std::stop_token) { return parcel->file->Sync(); });
        parcel->onDisk.Then([parcel](auto&) { parcel->Give(); });
    });
}

} // namespace lumora
