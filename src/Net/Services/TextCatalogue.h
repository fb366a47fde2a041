#pragma once

#include <QTranslator>

namespace TavuNet {

/// The texts of one layer that users read, by their keys. They are defined in the layer's Resources.ts; a translation
/// is beside it as Resources_de.ts. Any thread.
class TextCatalogue {
public:
    /// `layer` is the resource folder that `tavu_add_texts` was given: "Tavu.Net".
    explicit TextCatalogue(const QString& layer);

    /// The text in the user's language, else in English; empty for an unknown key.
    QString GetString(const QString& key) const { return texts_.translate(context_, key.toUtf8()); }

private:
    const QByteArray context_;
    QTranslator texts_;
};

}  // namespace TavuNet
