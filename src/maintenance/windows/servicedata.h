#pragma once

#include "maintenance/archiveinfo.h"
#include <QDialog>

class QCheckBox;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QProgressBar;
class QPushButton;
class QRadioButton;
class QVBoxLayout;
class ServiceFolder;

/// "Serwisowanie danych": what sending to the service and receiving from it have in common.
class ServiceDialog : public QDialog {
    Q_OBJECT

public:
    void reject() override; ///< while it works: breaks that off

protected:
    /// `makesFolder`: the installation gets its folder on the server now, if it has none yet.
    /// `broken` is said when it doesn't come to its end.
    ServiceDialog(const QString &work, const QString &broken, const QString &helpTopic, bool makesFolder,
                  QWidget *parent);

    virtual void work(ServiceFolder &server) = 0;
    void tell(const QString &status);

    QVBoxLayout *m_layout; ///< above the buttons
    QPushButton *Button1; ///< begins the work
    QPushButton *Button2; ///< closes
    QPushButton *Button3; ///< breaks off

private:
    void run();

    const QString m_brokenText;
    const bool m_makesFolder;
    QLabel *m_status;
    QProgressBar *ProgressBar;
    ServiceFolder *m_server = nullptr; ///< while it works
};

/// Sends a description of the problem, and the data that show it if the user wants that. Others go on working.
class TfrmSendData : public ServiceDialog {
    Q_OBJECT

public:
    explicit TfrmSendData(QWidget *parent = nullptr);

private:
    void work(ServiceFolder &server) override;
    QString description() const;

    QPlainTextEdit *Problem;
    QCheckBox *CheckBox1; ///< general data
    QCheckBox *CheckBox2; ///< those of the current firm
    QRadioButton *m_coded;
    QLineEdit *ImieNazwisko;
    QLineEdit *Telefon;
};

/// Fetches what the service answered. Its archives are restored as any other.
class TfrmRecvData : public ServiceDialog {
    Q_OBJECT

public:
    explicit TfrmRecvData(QWidget *parent = nullptr);

    QStringList archives; ///< to be restored, when the user wants that
    bool archiveFirst() const; ///< "Zarchiwizuj dane przed odtworzeniem"

    void reject() override; ///< asks before data are given up

private:
    void work(ServiceFolder &server) override;
    void restore();

    QPlainTextEdit *Answer;
    QCheckBox *CheckBox1;
    QPushButton *Button4; ///< restores
    QStringList m_fetched;
};
