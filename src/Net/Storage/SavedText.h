#pragma once

#include <QIODevice>

#include <string>
#include <string_view>

namespace TavuNet {

/// The name of an element in a saved file, with the letter that stands for its namespace there: 't' and 'n' for the
/// types of our two namespaces and their members, 'a' for texts and maps, 's' for the parts of simple values.
struct SavedTag {
    char space;
    std::string_view name;
};

class SavedAny;

/// The name of a type in a saved file.
template <class Type>
SavedTag GetSavedTag() {
    if constexpr (requires { typename Type::element_type; }) {  // std::shared_ptr
        return GetSavedTag<typename Type::element_type>();
    } else if constexpr (requires { typename Type::first_type; }) {  // std::pair
        static const std::string name = std::string("KeyValueOf")
                                            .append(GetSavedTag<typename Type::first_type>().name)
                                            .append(GetSavedTag<typename Type::second_type>().name);
        return {'a', name};
    } else if constexpr (std::is_same_v<Type, QString>) {
        return {'a', "string"};
    } else if constexpr (std::is_same_v<Type, qint64>) {
        return {'a', "long"};  // the compiler names it "long long"
    } else if constexpr (std::is_same_v<Type, SavedAny>) {
        return {'a', "anyType"};
    } else if constexpr (requires(Type& list) { list.emplace_back(); }) {
        static const std::string name = std::string("ArrayOf").append(GetSavedTag<typename Type::value_type>().name);
        return {'a', name};
    } else {
        std::string_view type = __PRETTY_FUNCTION__;  // "… [Type = TavuNet::TavuItem]"
        type.remove_suffix(1);
        type = type.substr(type.find(" = ") + 3);
        const char space = type.starts_with("TavuNet::SavedValues::") ? 's' : type.starts_with("TavuNet::") ? 'n' : 't';
        return {space, type.substr(type.rfind(':') + 1)};
    }
}

/// Writes the elements of a saved file; the constructor opens the root element, the destructor closes it.
class SavedText {
public:
    SavedText(QIODevice& file, SavedTag root);
    SavedText(const SavedText&) = delete;
    ~SavedText();

    void Open(SavedTag tag);
    /// Opens an element with an attribute that names the type of its content.
    void Open(SavedTag tag, SavedTag type);
    void Close(SavedTag tag);
    /// Writes an element that stands for null.
    void Nil(SavedTag tag);
    /// Appends escaped text, without the characters that XML does not allow.
    void Append(std::string_view text);

private:
    void AppendName(SavedTag tag);

    QIODevice& file_;
    const SavedTag root_;
    std::string text_;
};

}  // namespace TavuNet
