#include "ui/gridmenus.h"

GridMenus &gridMenus()
{
    static GridMenus menus;
    return menus;
}
