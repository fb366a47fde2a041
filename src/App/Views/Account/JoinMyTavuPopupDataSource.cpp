#include "JoinMyTavuPopupDataSource.h"

namespace Tavu {

using Form = JoinMyTavuPopupDataSource;

void Form::SetUsername(const QString& username) {
    if (SetProperty(username_, username, &Form::usernameChanged)) OnPropertiesChanged();
}

void Form::SetEmailAddress(const QString& emailAddress) {
    if (SetProperty(emailAddress_, emailAddress, &Form::emailAddressChanged)) OnPropertiesChanged();
}

void Form::SetPassword(const QString& password) {
    if (!SetProperty(password_, password, &Form::passwordChanged)) return;
    OnPropertiesChanged();
    CheckPasswordsMatch();
}

void Form::CheckPasswordsMatch() {
    ShowWhetherPasswordsMatch(password_.isEmpty() || password2_.isEmpty() || password_ == password2_);
}

void Form::SetPassword2(const QString& password) {
    if (!SetProperty(password2_, password, &Form::password2Changed)) return;
    OnPropertiesChanged();
    // Whoever is half through the word has made no mistake.
    ShowWhetherPasswordsMatch(password_.isEmpty() || password_.startsWith(password2_));
}

void Form::SetJoining(bool isJoining) {
    if (SetProperty(isJoining_, isJoining, &Form::isJoiningChanged)) OnPropertiesChanged();
}

void Form::SetErrorText(const QString& text) { SetProperty(errorText_, text, &Form::errorTextChanged); }

bool Form::IsJoinButtonEnabled() const {
    return !isJoining_ && !username_.trimmed().isEmpty() && !emailAddress_.trimmed().isEmpty() &&
           !password_.isEmpty() && password_ == password2_;
}

void Form::ShowWhetherPasswordsMatch(bool match) {
    SetErrorText(match ? QString() : tr("Your passwords do not match"));
}

}  // namespace Tavu
