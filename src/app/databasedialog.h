#pragma once

#include <QDialog>

class FolderEdit;
class QLabel;
class QPushButton;

/// Lets the user choose the folder of another database, and tells at once whether one lies there; or type the name of
/// the computer that keeps the books of his office.
class TBazaDanF : public QDialog {
    Q_OBJECT

public:
    explicit TBazaDanF(const QString &folder, QWidget *parent = nullptr);

    QString folder() const; ///< a valid database, or a server that answers, once the dialog was accepted

    void accept() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void Edit1Change();

    FolderEdit *m_folder;
    QLabel *m_kind;
    QPushButton *m_ok;
};
