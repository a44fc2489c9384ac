#include "ui/controls/folderedit.h"

#include "base/files.h"
#include <QDir>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

FolderEdit::FolderEdit(const QString &folder) : m_text(new QLineEdit(folder))
{
    auto *button = new QPushButton("...");
    button->setToolTip("Wybierz folder");
    button->setMaximumWidth(fontMetrics().averageCharWidth() * 6);
    button->setAutoDefault(false);
    m_browse = button;
    connect(button, &QPushButton::clicked, this, &FolderEdit::browse);
    connect(m_text, &QLineEdit::textChanged, this, &FolderEdit::changed);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_text);
    layout->addWidget(button);
    m_text->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    setFocusProxy(m_text);
    setFocusPolicy(Qt::StrongFocus);
}

QString FolderEdit::folder() const
{
    const QString typed = m_text->text().trimmed();
    return typed.isEmpty() ? typed : QDir::cleanPath(QDir().absoluteFilePath(withSlashes(typed)));
}

QString FolderEdit::text() const
{
    return m_text->text().trimmed();
}

void FolderEdit::setReadOnly(bool readOnly)
{
    m_text->setReadOnly(readOnly);
    m_browse->setEnabled(!readOnly);
}

void FolderEdit::browse()
{
    const QString chosen = QFileDialog::getExistingDirectory(this, "Wybierz folder", folder());
    if (!chosen.isEmpty())
        m_text->setText(chosen);
}
