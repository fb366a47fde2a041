#pragma once

#include <Net/Account/MyTavuAccount.h>
#include <Net/Http/TavuClient.h>

/// Whose photos this device uploads. They go on in his name when another user of the home is signed in. Main thread.
namespace Tavu {

/// Notes down whose they are from now on; nobody's while camera upload is off.
void AssignOwner(const TavuNet::MyTavuAccount& account);
/// Also while they are nobody's.
bool IsOwnedBy(const TavuNet::MyTavuAccount& account);
/// Empty while they are nobody's.
QString GetOwnerTitle();

/// Keeps what the server of the uploads knows the owner by, encrypted, for when he is not signed in. Does nothing while
/// another one is.
Async::Task<> KeepOwnersTokenAsync();
/// The same way, in the name of the owner. Null when he has signed out: his photos do not go on in the name of others.
TavuNet::TavuClient::Pointer AsOwner(const TavuNet::TavuClient::Pointer& client);

}  // namespace Tavu
