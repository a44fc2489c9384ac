#pragma once

#include <QWidget>

class QLineEdit;

/// A folder to type or to choose.
class FolderEdit : public QWidget {
    Q_OBJECT

public:
    explicit FolderEdit(const QString &folder);
    QString folder() const; ///< without "/" at its end
    QString text() const; ///< as it was typed
    void setReadOnly(bool readOnly);

Q_SIGNALS:
    void changed();

private:
    void browse();
    QLineEdit *m_text;
    QWidget *m_browse;
};
