#pragma once

#include <Net/Model/ItemTypes.h>

/// The use of single features, for the usage metrics. Any thread.
namespace Tavu {

void ReportChannelLaunch(const QString& identifier);
/// The user looks for somebody whom a page names.
void ReportSearch(const QString& page, const QString& type = {});
/// Files from this device begin to go to a server.
void ReportClientUpload(TavuNet::MetadataType type);
void ReportClaimServer();
void ReportClaimServerFailure();
/// Somebody has made an account.
void ReportClientSignUp();

}  // namespace Tavu
