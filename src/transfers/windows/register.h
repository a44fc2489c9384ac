#pragma once

class WindowRegistry;

void registerTransferWindows(WindowRegistry &windows);
