#pragma once

#include <App/Pages/Commands/TavuMenuFlyout.h>
#include <Net/Model/TavuItem.h>

/// Saving and sharing photos, in their full size. This device and others like it give the file itself; servers convert
/// it. Main thread only.
namespace Tavu {

class PageBase;

/// The suggested file name, like "Home before dark.jpeg". Whatever title a server gives, it names a file in the chosen
/// folder.
QString SuggestFileName(const TavuNet::TavuItem& photo);

/// Adds the photo's file extension to a typed name, unless that has the extension of a picture: "31.12.2026" has none.
QString AddEnding(const QString& name, const TavuNet::TavuItem& photo);

/// Fails with a `TavuException`, or a std::runtime_error when the file cannot be written.
Async::Task<> SavePhotoAsync(std::shared_ptr<TavuNet::TavuItem> photo, QString path, std::stop_token token);

/// The commands for sharing `photo`. When it is null, they ask the user to select a photo first.
TavuMenuFlyout::Commands MakePhotoShareMenu(PageBase& page, const std::shared_ptr<TavuNet::TavuItem>& photo);

}  // namespace Tavu
