#pragma once

#include <App/Pages/Commands/TavuMenuFlyout.h>
#include <Net/Model/TavuItem.h>

/// Photos that leave the application. They come in their full size: from this device the file itself, from servers as
/// they convert it. Main thread only.
namespace Tavu {

class PageBase;

/// What the user is offered as a name: "Home before dark.jpeg". Whatever a server says, it names a file, not a folder.
QString SuggestFileName(const TavuNet::TavuItem& photo);

/// A name that he typed, with the ending of the photo unless it has one of a picture: "31.12.2026" has none.
QString AddEnding(const QString& name, const TavuNet::TavuItem& photo);

/// Fails with a `TavuException`, or a std::runtime_error when the file cannot be written.
Async::Task<> SavePhotoAsync(std::shared_ptr<TavuNet::TavuItem> photo, QString path, std::stop_token token);

/// The ways to give it to others. Null stands for no photo, which the user is then asked to choose.
TavuMenuFlyout::Commands MakePhotoShareMenu(PageBase& page, const std::shared_ptr<TavuNet::TavuItem>& photo);

}  // namespace Tavu
