#pragma once

#include "ui/controls/dbcontrols.h"

/// Shows capitals while they are typed, as names and passwords are kept.
void typeInCapitals(QLineEdit &edit);

/// Sets the password of a user and never shows one. It tells only whether there is one, and only the user himself and
/// administrators.
class PasswordDBEdit : public QzDBEdit {
    Q_OBJECT

public:
    PasswordDBEdit(DataSource &source, const QString &field, QWidget *parent = nullptr);

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
};
