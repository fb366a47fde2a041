#pragma once

#include <Net/Storage/Saved.h>

#include <QBuffer>

/// Converts objects to XML and back, to hand them to another process of ours.
namespace Tavu::XmlSerialization {

template <class Object>
QByteArray ToXml(Object object) {
    QBuffer text;
    text.open(QIODevice::WriteOnly);
    TavuNet::Saved::Write(text, object);
    return text.data();
}

/// Null for an empty text; fails with a `TavuNet::XmlException` for an invalid one.
template <class Object>
std::shared_ptr<Object> FromXml(QByteArray xml) {
    if (xml.isEmpty()) return nullptr;
    QBuffer text(&xml);
    text.open(QIODevice::ReadOnly);
    const auto object = std::make_shared<Object>();
    TavuNet::Saved::Read(text, *object);
    return object;
}

}  // namespace Tavu::XmlSerialization
