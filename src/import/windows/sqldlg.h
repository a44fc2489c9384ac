#pragma once

#include "import/sqlserver/vendorserver.h"
#include <QDialog>

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;

/// Takes over what another program keeps on a Microsoft SQL Server: into the current firm, or into new ones. Accepted
/// when it did: the program ends then, so that everything is read anew.
class TfrmSQLDlg : public QDialog {
    Q_OBJECT

public:
    explicit TfrmSQLDlg(VendorProgram program, QWidget *parent = nullptr);

    std::function<void()> prepare; ///< puts the windows away; throws when that isn't possible
    std::function<VendorDatabase(const VendorServer &server, const QString &name)> connectTo;

protected:
    void showEvent(QShowEvent *event) override;

private:
    QWidget *makeLogon();
    QWidget *makeKinds();
    void loadSettings();
    void saveSettings() const;
    VendorServer server() const;
    VendorDatabase open(const QString &name) const;
    void ListDatabases();
    void refreshList();
    void UpdateOptions();
    void showEntity();
    void OKBtnClick();
    void checkEmpty() const;
    QString transferAll() const;
    QString transferInto(const QString &name, bool newFirm) const;

    VendorProgram m_program;
    QString m_listedFor; ///< server, user and password of the present list
    QLineEdit *eSerwer;
    QLineEdit *Edit4; ///< the user
    QLineEdit *Edit3; ///< his password
    QComboBox *Edit2; ///< the database
    QLabel *lbNazwaPodmiotu;
    QCheckBox *ckWszystkiePodmioty;
    QCheckBox *ckNadpisacDaneFirmy;
    QCheckBox *ckOwners;
    QCheckBox *ckKontrahenci;
    QCheckBox *ckST;
    QCheckBox *ckWyposazenie;
    QCheckBox *ckPojazdy;
    QCheckBox *ckZdarzenia;
};
