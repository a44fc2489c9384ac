#pragma once

// The modules of the program: the only place that knows them all.

void registerWindows(); ///< once, before the main window is made
void makeDataModules(); ///< for every database that is opened
