#pragma once

class WindowRegistry;

void registerDeclarationWindows(WindowRegistry &windows);
