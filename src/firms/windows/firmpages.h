#pragma once

#include <QHash>
#include <QString>

class DataSource;
class QWidget;

/// The pages of the firm card, made from lists of fields. The control of a field follows from the field's column.
class FirmPages {
public:
    explicit FirmPages(DataSource &firm) : m_firm(firm) { }

    QWidget *data();
    QWidget *transfers();
    QWidget *address();
    QWidget *others();
    QWidget *office();
    QWidget *ledgerSettings();
    QWidget *otherSettings();
    QWidget *notes();

    struct Entry {
        const char *label; ///< "" for the second field of a line
        const char *field;
        const char *hint = "";
    };
    /// Rows of a label and its control, in as many columns; check boxes carry their label themselves.
    QWidget *fields(const QList<Entry> &entries, int columns = 1, const QString &title = {});
    QWidget *control(const QString &field) const { return m_controls.value(field); }

private:
    QWidget *makeControl(const Entry &entry);

    DataSource &m_firm;
    QHash<QString, QWidget *> m_controls;
};
