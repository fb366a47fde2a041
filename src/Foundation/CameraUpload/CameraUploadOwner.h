#pragma once

#include <Net/Account/MyTavuAccount.h>
#include <Net/Http/TavuClient.h>

/// The owner of the photos that this device uploads. Uploads continue in the owner's name while another user of the
/// home is signed in. Main thread.
namespace Tavu {

/// Makes this account the owner from now on; there is no owner while camera upload is off.
void AssignOwner(const TavuNet::MyTavuAccount& account);
/// Also true without an owner.
bool IsOwnedBy(const TavuNet::MyTavuAccount& account);
/// Whether nothing is uploaded since the owner has signed out, and somebody else may be signed in by now. Camera upload
/// continues once the owner is back, unless another user has set it up anew.
bool IsOwnerGone();
/// Whether the photos are uploaded for another user than the one who is signed in.
bool IsForAnotherUser();
/// Empty without an owner.
QString GetOwnerTitle();
/// Makes all photos new ones for another owner than the last one, whose server the new owner may not use.
Async::Task<> ForgetUploadsOfLastOwnerAsync();

/// Stores the owner's access token for the upload server, encrypted, for when the owner is not signed in. Does nothing
/// while another user is signed in.
Async::Task<> KeepOwnersTokenAsync();
/// The same client with the owner's access token. Null when the owner has signed out: the photos must not be uploaded
/// in another user's name.
TavuNet::TavuClient::Pointer AsOwner(const TavuNet::TavuClient::Pointer& client);

}  // namespace Tavu
