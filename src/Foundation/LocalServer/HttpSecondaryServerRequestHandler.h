#pragma once

#include "LocalLibraryRequestHelper.h"

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

class SyncStorage;

/// Serves this device as a small media server, which appears as "This device" among the others: its own photos and
/// videos, and what was downloaded from other servers. Our own pages use it and, if the user allows that, other devices
/// in the home. It answers every request that no other handler claims, so it has to be the last one.
class HttpSecondaryServerRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    HttpSecondaryServerRequestHandler(const Preferences& preferences, const SyncStorage& storage);

    const char* Name() const override { return "HttpSecondaryServerRequestHandler"; }
    bool SupportsCorsRequests() const override { return false; }
    bool CanHandleRequest(const TavuNet::PathParser&) const override { return true; }
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;

private:
    using Answer = Async::Task<TavuNet::TavuHttpAnswer>;

    /// The HTTP status of a refusal; none when the request is allowed.
    std::optional<int> Refuse(const TavuNet::TavuHttpRequest& request, const QString& path) const;
    Answer DoHandleRequestAsync(TavuNet::TavuHttpRequest request, QString path, std::stop_token token);

    TavuNet::TavuHttpAnswer HandleRootRequest() const;
    TavuNet::TavuHttpAnswer HandleIdentityRequest() const;
    Answer HandleLibrarySectionsRequestAsync();
    enum class ChannelOrder { AsStored, LastUsedFirst };
    Answer HandleAllChannelsRequestAsync(ChannelOrder order);
    Answer HandleSearchRequestAsync(TavuNet::TavuHttpRequest request, std::stop_token token);
    Answer HandlePhotoTranscodeRequestAsync(TavuNet::TavuHttpRequest request, std::stop_token token);
    Answer HandleRateRequestAsync(TavuNet::TavuHttpRequest request);
    Answer HandleFileRequestAsync(TavuNet::TavuHttpRequest request, QString path, std::stop_token token);
    Answer HandleSyncFileRequestAsync(TavuNet::TavuHttpRequest request, QString path);

    /// Merges into one container what the signed-in user has downloaded from each server at `path`.
    Async::Task<std::shared_ptr<TavuNet::TavuContainer>> GetSyncContainerAsync(QString path);

    const Preferences& preferences_;
    const SyncStorage& storage_;
    const std::shared_ptr<LocalLibraryRequestHelper> localLibraryRequestHelper_;
};

}  // namespace Tavu
