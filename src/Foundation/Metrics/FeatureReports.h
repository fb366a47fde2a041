#pragma once

#include <Net/Model/ItemTypes.h>

/// Reports the use of single features to the usage metrics. Any thread.
namespace Tavu {

void ReportChannelLaunch(const QString& identifier);
/// The user searches for a person whom the page names.
void ReportSearch(const QString& page, const QString& type = {});
/// An upload of files from this device begins.
void ReportClientUpload(TavuNet::MetadataType type);
void ReportClaimServer();
void ReportClaimServerFailure();
/// The user has created an account.
void ReportClientSignUp();

}  // namespace Tavu
