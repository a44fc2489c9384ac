#include "templates/windows/copiesdialog.h"

#include "core/settings.h"
#include "ui/controls/guarded.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QMenu>
#include <QPushButton>
#include <QVBoxLayout>

std::optional<Copies> askCopies(QWidget *parent)
{
    constexpr auto section = u"PrnRangeF", key = u"KopiaBoxIndex";
    QWidget panel;
    auto *column = bareLayout<QVBoxLayout>(&panel);
    auto *KopiaBox = new RadioBox("Oryginał/Kopia",
                                  {"&1. Oryginał + Kopia", "&2. Oryginał", "&3. Kopia", "&4. Oryginał / Kopia",
                                   "&5. Duplikat", "&6. Oryginał + 2 Kopie", "&7. Oryginał + 3 Kopie"});
    column->addWidget(KopiaBox);
    KopiaBox->choose(std::clamp(IniReadInteger(section, key, 1, 0), 0, int(Copies::OriginalAndThree)));

    PanelDialog dialog("WYDRUK", panel, parent);
    dialog.EnterConfirms = true;
    dialog.okButton->setText("Przygotuj");
    dialog.cancelButton->setText("&Anuluj");
    dialog.FirstControl = dialog.okButton;
    if (dialog.Execute() != PanelDialog::Ok)
        return {};
    IniWriteInteger(section, key, 1, KopiaBox->chosen());
    return Copies(KopiaBox->chosen());
}

QAction *addDocumentMenu(QMenu &menu, const QString &text, int document,
                         const std::function<void(const QString &)> &print)
{
    const QList<ListedLayout> layouts = printMenuLayouts(document);
    if (layouts.size() < 2)
        return addEntry(menu, text, [print] { print({}); });
    QMenu &choices = *menu.addMenu(text);
    for (const ListedLayout &layout : layouts)
        addEntry(choices, layout.caption, [print, file = layout.file] { print(file); });
    return choices.menuAction();
}
