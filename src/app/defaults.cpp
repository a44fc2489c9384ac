#include "app/defaults.h"

#include "ui/dialogs/paneldialog.h"
#include "ui/windows/layout.h"
#include <QGroupBox>
#include <QRadioButton>
#include <QSet>
#include <QVBoxLayout>

WindowDefaults askWindowDefaults(QWidget *parent)
{
    QGroupBox options("Opcje");
    auto *layouts = new QRadioButton("Domyślne &położenia i wielkości okien oraz ich kolumn");
    auto *parameters = new QRadioButton("Domyślne pa&rametry okien");
    auto *both = new QRadioButton("&Wszystko");
    auto *choices = new QVBoxLayout(&options);
    for (QRadioButton *choice : {layouts, parameters, both})
        choices->addWidget(choice);
    layouts->setChecked(true);
    PanelDialog dialog("Domyślne konfiguracje okien", options, parent);
    dialog.EnterConfirms = true;
    if (dialog.Execute() != PanelDialog::Ok)
        return {};
    return {!parameters->isChecked(), !layouts->isChecked()};
}

/// A stored layout has its number of columns. The user's own section may lack it: only what he changed stands there.
static QSet<QString> windowSections(const IniFile &user, const IniFile &defaults)
{
    QSet<QString> windows;
    for (const IniFile *ini : {&user, &defaults})
        for (const QString &section : ini->sections())
            if (ini->value(section, u"CCount"))
                windows << section;
    return windows;
}

static void applyTo(IniStore &user, const IniFile &defaults, WindowDefaults what)
{
    for (const QString &window : windowSections(user.read(), defaults)) {
        if (what.parameters)
            clearWindowParameters(user, window);
        if (what.layouts)
            clearWindowLayout(user, window);
    }
    if (!what.layouts)
        return;
    user.update([&](IniFile &ini) {
        for (const QString &window : defaults.sections())
            for (const QString &key : defaults.keys(window))
                if (isLayoutKey(key)) // whoever writes there may have added settings
                    ini.write(window, key, defaults.readString(window, key));
    });
}

void ApplyDefaultConfigurations(WindowDefaults what, const QWidget &window)
{
    applyTo(userIni(1), defaultLayouts(1, window).read(), what);
    applyTo(userIni(2), defaultLayouts(2, window).read(), what);
    applyTo(queryIni(), defaultLayouts(3, window).read(), what);
}
