#pragma once

#include "LocalLibraryRequestHelper.h"

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

class SyncStorage;

/// This device as a small media server, "This device" among the others: its own photos and videos, and what was taken
/// along from other servers; for our own pages and, when the user wishes, for other devices of the house. It answers
/// whatever no other handler claims, so it comes last among them.
class HttpSecondaryServerRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    HttpSecondaryServerRequestHandler(const Preferences& preferences, const SyncStorage& storage);

    const char* Name() const override { return "HttpSecondaryServerRequestHandler"; }
    /// Web pages are strangers, too: they get something when the whole network does.
    bool SupportsCorsRequests() const override;
    bool CanHandleRequest(const TavuNet::PathParser&) const override { return true; }
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;

private:
    using Answer = Async::Task<TavuNet::TavuHttpAnswer>;

    /// The status for who gets nothing; none for everybody else.
    std::optional<int> Refuse(const TavuNet::TavuHttpRequest& request, const QString& path) const;
    Answer DoHandleRequestAsync(TavuNet::TavuHttpRequest request, QString path, std::stop_token token);

    TavuNet::TavuHttpAnswer HandleRootRequest() const;
    TavuNet::TavuHttpAnswer HandleIdentityRequest() const;
    Answer HandleLibrarySectionsRequestAsync();
    enum class ChannelOrder { AsStored, LastUsedFirst };
    Answer HandleAllChannelsRequestAsync(ChannelOrder order);
    Answer HandlePhotoTranscodeRequestAsync(TavuNet::TavuHttpRequest request, std::stop_token token);
    Answer HandleRateRequestAsync(TavuNet::TavuHttpRequest request);
    Answer HandleFileRequestAsync(TavuNet::TavuHttpRequest request, QString path, std::stop_token token);
    Answer HandleSyncFileRequestAsync(TavuNet::TavuHttpRequest request, QString path);

    /// What all servers have at `path` of whom the signed-in user has something here, in one container.
    Async::Task<std::shared_ptr<TavuNet::TavuContainer>> GetSyncContainerAsync(QString path);

    const Preferences& preferences_;
    const SyncStorage& storage_;
    const std::shared_ptr<LocalLibraryRequestHelper> localLibraryRequestHelper_;
};

}  // namespace Tavu
