#pragma once

#include <QWidget>

class IniFile;
class QCheckBox;
class QLineEdit;

/// The signs that tell the fields of a text line apart, as the user chose them.
class FieldSigns : public QWidget {
    Q_OBJECT

public:
    FieldSigns();

    QChar separator() const; ///< a tab, or the sign typed; null when there is none
    QChar delimiter() const;

    void read(const IniFile &ini, const QString &section);
    void write(IniFile &ini, const QString &section) const;

private:
    QLineEdit *m_separator;
    QLineEdit *m_delimiter;
    QCheckBox *m_tab;
};

QLineEdit *makeSignEdit(const QString &sign); ///< takes one sign
QChar signIn(const QLineEdit &edit); ///< null when it is empty
