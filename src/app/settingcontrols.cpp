#include "app/settingcontrols.h"

#include "base/inistore.h"
#include "core/opendatabase.h"
#include "core/secrets.h"
#include "engine/server/serverupkeep.h"
#include "ui/controls/icons.h"
#include "ui/controls/radiobox.h"
#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QSpinBox>

template <class Read> void SettingControls::keep(const Key &key, Read read)
{
    const auto stored = m_file.read().value(key.section, key.name);
    m_writes.append([=, before = read()](IniFile &ini) {
        const auto now = read();
        const bool isUntouched = ini.value(key.section, key.name) == stored // else a colleague has changed it
            && (!isDatabaseOpen() || mayWrite(database(), database().installationFolder()));
        if (now != before || isUntouched)
            ini.write(key.section, key.name, now);
    });
}

QCheckBox *SettingControls::flag(const Key &key, const QString &caption, bool byDefault)
{
    auto *box = new QCheckBox(caption);
    box->setChecked(m_file.read().readBool(key.section, key.name, byDefault));
    keep(key, [box] { return box->isChecked(); });
    return box;
}

QCheckBox *SettingControls::oppositeFlag(const Key &key, const QString &caption)
{
    auto *box = new QCheckBox(caption);
    box->setChecked(!m_file.read().readBool(key.section, key.name));
    keep(key, [box] { return !box->isChecked(); });
    return box;
}

RadioBox *SettingControls::choice(const Key &key, const QString &title, const QStringList &texts, int byDefault)
{
    auto *box = new RadioBox(title, texts);
    box->choose(m_file.read().readInteger(key.section, key.name, byDefault));
    keep(key, [box] { return box->chosen(); });
    return box;
}

QSpinBox *SettingControls::number(const Key &key, int byDefault, int most)
{
    auto *edit = new QSpinBox;
    edit->setRange(0, most);
    edit->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    edit->setValue(std::abs(m_file.read().readInteger(key.section, key.name, byDefault))); // old files have -30
    keep(key, [edit] { return edit->value(); });
    return edit;
}

QLineEdit *SettingControls::text(const Key &key, const QString &byDefault)
{
    auto *edit = new QLineEdit(m_file.read().readString(key.section, key.name, byDefault));
    edit->setObjectName(key.section + '/' + key.name);
    keep(key, [edit] { return edit->text().trimmed(); });
    return edit;
}

QComboBox *SettingControls::oneOf(const Key &key, const QStringList &texts, const QString &byDefault)
{
    auto *box = new QComboBox;
    box->addItems(texts);
    box->setCurrentIndex(int(texts.indexOf(m_file.read().readString(key.section, key.name, byDefault))));
    keep(key, [box] { return box->currentText(); });
    return box;
}

QLineEdit *SettingControls::path(const Key &key, Path kind, const QString &byDefault)
{
    QLineEdit *edit = text(key, byDefault);
    QAction *browse = edit->addAction(themeIcon("document-open"), QLineEdit::TrailingPosition);
    browse->setToolTip(kind == Path::File ? "Wybierz plik" : "Wybierz folder");
    QObject::connect(browse, &QAction::triggered, edit, [=] {
        const QString chosen = kind == Path::File
            ? QFileDialog::getOpenFileName(edit, browse->toolTip(), edit->text())
            : QFileDialog::getExistingDirectory(edit, browse->toolTip(), edit->text());
        if (!chosen.isEmpty())
            edit->setText(chosen);
    });
    return edit;
}

QLineEdit *SettingControls::secret(const QString &name, const std::function<QString()> &server)
{
    auto *edit = new QLineEdit(readSecret(name, server()));
    edit->setObjectName(name);
    edit->setEchoMode(QLineEdit::Password);
    edit->setToolTip("Hasło jest pamiętane tylko na tym komputerze");
    m_secrets.append([=] {
        if (edit->text() != readSecret(name, server()))
            writeSecret(name, edit->text(), server());
    });
    return edit;
}

void SettingControls::save() const
{
    m_file.update([this](IniFile &ini) {
        for (const auto &write : m_writes)
            write(ini);
    });
    for (const auto &keepSecret : m_secrets)
        keepSecret();
}
