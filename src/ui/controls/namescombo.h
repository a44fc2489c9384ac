#pragma once

#include "ui/controls/dbcontrols.h"

/// A list of names, in an order of its own, for a field that holds their codes and shows them by name.
class NamesCombo : public QzDBComboBox {
public:
    NamesCombo(DataSource &source, const QString &field, const QStringList &names) : QzDBComboBox(source, field)
    {
        setObjectName(field);
        SetItems(names);
    }

protected:
    void showField(const Field *field) override { setCurrentIndex(field ? findText(field->displayText()) : -1); }
    void storeField(Field &field) override { field.setText(currentText()); }
};
