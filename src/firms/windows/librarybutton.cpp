#include "firms/windows/librarybutton.h"

#include "data/windows/onlineservice.h"
#include "ui/tlform.h"
#include "ui/windowmenus.h"
#include <QAction>

QAction *addLibraryButton(TLForm &window, const QString &text, void (*update)(const LibrarySource &))
{
    const auto click = [&window, update] {
        const QString folder = "http://" + ServiceHost() + "/Service/Biblioteki/";
        window.Table->finishEdit();
        window.Table->CheckInsert(); // the rights
        update([&](const QString &file) { return DownloadFile(folder + file); });
        window.RecomputeSums(); // the buttons of a list that was empty
    };
    return window.AddButton({.icon = "download", .hint = text, .click = click, .always = true, .onEntry = false});
}

void addLibraryEntry(TLForm &window, QAction &button)
{
    addFirstEntry(*window.GridPopupMenu, button.text(), [&button] {
        button.trigger();
    })->setEnabled(button.isEnabled() && !window.Table->isEditing());
}
