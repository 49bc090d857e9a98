/*
 * Starts GTK when it is first needed and finds the X display, window and screen behind a widget.
 * The X functions get their window from windowOf, which realizes the widget if necessary; the
 * screen is then read from the attributes of that window.
 */
#include "shell/support/desktop.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include <cstdlib>

namespace {

/// Whether there is a display. Starts GTK unless the host has; the process keeps its locale.
bool haveDisplay() {
  // This is asked on each call, as the host may open a display later; our own start is tried only
  // once.
  if (gdk_display_get_default() != nullptr) return true;
  static const bool started = [] {
    gtk_disable_setlocale();
    return gtk_init_check(nullptr, nullptr) != 0;
  }();
  return started;
}

/// The window that a widget draws into.
GdkWindow* windowOf(GtkWidget* widget) {
  if (widget == nullptr || !haveDisplay()) return nullptr;
  if (!gtk_widget_get_realized(widget)) gtk_widget_realize(widget);
  // A layout draws its contents into its bin window, not into its outer one.
  return GTK_IS_LAYOUT(widget) ? gtk_layout_get_bin_window(GTK_LAYOUT(widget))
                               : gtk_widget_get_window(widget);
}

}  // namespace

GtkWidget* mdInitUtils() {
  if (!haveDisplay()) return nullptr;
  gParentWindow = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_position(GTK_WINDOW(gParentWindow), GTK_WIN_POS_CENTER);
  gtk_widget_set_size_request(gParentWindow, 1, 1);
  // Realizing creates the GDK window that the decorations below are set on, without showing it.
  gtk_widget_realize(gParentWindow);
  if (std::getenv("QUOR_PLUGIN_PARENTLESS_ROOT") == nullptr)
    gdk_window_set_decorations(gtk_widget_get_window(gParentWindow), GdkWMDecoration(0));
  return gParentWindow;
}

Display* gtk_widget_get_xdisplay(GtkWidget* widget) {
  GdkWindow* const window = windowOf(widget);
  return window != nullptr ? GDK_WINDOW_XDISPLAY(window) : nullptr;
}

Window gtk_widget_get_xwindow(GtkWidget* widget) {
  GdkWindow* const window = windowOf(widget);
  return window != nullptr ? GDK_WINDOW_XID(window) : 0;
}

Screen* gtk_widget_get_xscreen(GtkWidget* widget) {
  XWindowAttributes attributes;
  Display* const display = gtk_widget_get_xdisplay(widget);
  if (display == nullptr || XGetWindowAttributes(display, gtk_widget_get_xwindow(widget), &attributes) == 0)
    return nullptr;
  return attributes.screen;
}
