#pragma once

class WindowRegistry;

void registerVatWindows(WindowRegistry &windows);
