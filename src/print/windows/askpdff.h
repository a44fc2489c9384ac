#pragma once

#include <QDialog>

class QCheckBox;
class QLineEdit;

/// "Zapisywanie wydruku w formacie PDF": where to, whether to sign the file, and whether to show it afterwards.
class TAskPDFF : public QDialog {
    Q_OBJECT

public:
    explicit TAskPDFF(const QString &file, QWidget *parent = nullptr);

    QString file() const; ///< with the ending ".pdf"
    bool isSigned() const;
    bool showAfter() const;

    void accept() override; ///< asks before a file is replaced

private:
    QString m_folder; ///< for a name without one
    QString m_confirmed; ///< name that the file dialog has asked about
    QLineEdit *Filename;
    QCheckBox *chkPodpisPDF;
    QCheckBox *chkShowPDF;
};

/// The name of a new file; "" when the user gives up. Asks before an existing one is replaced, and keeps its folder for
/// the next one.
QString askNewFile(const QString &proposed, const QString &filter, QWidget *parent,
                   const QString &caption = "Wybierz plik");
QString askPdfFile(const QString &proposed, QWidget *parent);
