#pragma once

#include "app/settingcontrols.h"
#include <QTabWidget>

class ShadesBox;

/// "Środowisko": the Enter key, sounds, the look of printouts, outside programs, mail and proxies. Some of them are the
/// user's, others the installation's or this computer's. They hold from "&OK" on; a setting that can't be written keeps
/// the dialog open.
class TParamSysF : public QTabWidget {
    Q_OBJECT

public:
    TParamSysF();
    void Execute(QWidget *parent = nullptr);

private:
    QWidget *soundsPage();
    QWidget *printoutsPage();
    QWidget *exportPage();
    QLineEdit *forAll(const QString &section, const QString &key, const QString &byDefault = {});
    QWidget *mailBox();
    QWidget *internetPage();
    QWidget *advancedPage();
    void save();

    SettingControls m_user;
    SettingControls m_program;
    SettingControls m_administrators; ///< what others only see
    SettingControls m_proxy; ///< in an office, too
    SettingControls m_computer; ///< what is run here
    QWidget *m_sounds = nullptr;
    ShadesBox *m_shades = nullptr;
    RadioBox *m_greys = nullptr;
    QCheckBox *m_diagnostics = nullptr;
};
