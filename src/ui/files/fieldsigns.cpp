#include "ui/files/fieldsigns.h"

#include "base/inifile.h"
#include <QCheckBox>
#include <QFormLayout>
#include <QLineEdit>

QLineEdit *makeSignEdit(const QString &sign)
{
    auto *edit = new QLineEdit(sign);
    edit->setMaxLength(1);
    edit->setAlignment(Qt::AlignHCenter);
    edit->setFixedWidth(edit->fontMetrics().averageCharWidth() * 3 + 12);
    return edit;
}

QChar signIn(const QLineEdit &edit)
{
    return edit.text().isEmpty() ? QChar() : edit.text().at(0);
}

FieldSigns::FieldSigns()
    : m_separator(makeSignEdit(",")), m_delimiter(makeSignEdit("\"")), m_tab(new QCheckBox("Rozdziel tabulacją"))
{
    auto *form = new QFormLayout(this);
    form->setContentsMargins({});
    form->addRow("Znak rozdzielający pola", m_separator);
    form->addRow(m_tab);
    form->addRow("Znak ograniczający pola", m_delimiter);
    connect(m_tab, &QCheckBox::toggled, this, [=, this](bool tab) { form->setRowVisible(m_separator, !tab); });
}

QChar FieldSigns::separator() const
{
    return m_tab->isChecked() ? QChar(u'\t') : signIn(*m_separator);
}

QChar FieldSigns::delimiter() const
{
    return signIn(*m_delimiter);
}

void FieldSigns::read(const IniFile &ini, const QString &section)
{
    m_separator->setText(ini.readString(section, u"Separator", ","));
    m_delimiter->setText(ini.readString(section, u"Delimiter", "\""));
    m_tab->setChecked(ini.readBool(section, u"Tab", false));
}

void FieldSigns::write(IniFile &ini, const QString &section) const
{
    ini.write(section, u"Separator", m_separator->text());
    ini.write(section, u"Delimiter", m_delimiter->text());
    ini.write(section, u"Tab", m_tab->isChecked());
}
