#pragma once

#include "ui/controls/fieldcontrols.h"

/// The pages of the firm card, made from lists of fields. The control of a field follows from the field's column.
class FirmPages {
public:
    explicit FirmPages(DataSource &firm);

    QWidget *data();
    QWidget *transfers(QWidget *accountsButton);
    QWidget *address();
    QWidget *others();
    QWidget *office();
    QWidget *ledgerSettings();
    QWidget *otherSettings();
    QWidget *notes();

    QWidget *fields(const QList<EntryField> &entries, int columns = 1, const QString &title = {});
    QWidget *control(const QString &field) const { return m_fields.control(field); }

private:
    FieldControls m_fields;
};
