#pragma once
#include <X11/Xlib.h>

#include "shell/support/platform.h"

// What the plug-in asks of the desktop itself. Without a display every function answers null or 0.

/// Makes the invisible window that alerts belong to, and keeps it.
GtkWidget* mdInitUtils();

Display* gtk_widget_get_xdisplay(GtkWidget* widget);
Window gtk_widget_get_xwindow(GtkWidget* widget);
Screen* gtk_widget_get_xscreen(GtkWidget* widget);
