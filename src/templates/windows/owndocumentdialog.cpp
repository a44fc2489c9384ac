#include "templates/windows/owndocumentdialog.h"

#include "templates/datagroups.h"
#include "templates/documents.h"
#include "ui/dialogs/paneldialog.h"
#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>

int editOwnDocument(int number, QWidget *parent)
{
    OwnDocument document = number ? ownDocument(number) : OwnDocument{.windows = {"MEN"}};
    QWidget panel;
    auto *name = new QLineEdit(document.name);
    name->setMaxLength(80);
    name->setMinimumWidth(name->fontMetrics().averageCharWidth() * 45);
    auto *windows = new QGroupBox("W jakich oknach");
    auto *rows = new QFormLayout(&panel);
    rows->setContentsMargins({});
    rows->addRow("&Nazwa:", name);
    rows->addRow(windows);

    auto *choices = new QGridLayout(windows);
    for (const DataGroup *group : offeredGroups(DataGroup::Windows)) { // windows that aren't offered keep the document
        auto *choice = new QCheckBox(group->name);
        choice->setChecked(document.windows.contains(group->prefix));
        QObject::connect(choice, &QCheckBox::toggled, choice, [&document, group](bool on) {
            document.windows.removeAll(group->prefix);
            if (on)
                document.windows << group->prefix;
        });
        constexpr int inColumn = 10;
        choices->addWidget(choice, choices->count() % inColumn, choices->count() / inColumn);
    }

    PanelDialog dialog(number ? "Dokument własny" : "Nowy dokument własny", panel, parent, "makiety");
    dialog.onOk = [&] {
        document.name = name->text();
        number = storeOwnDocument(document);
    };
    return dialog.Execute() == PanelDialog::Ok ? number : 0;
}
