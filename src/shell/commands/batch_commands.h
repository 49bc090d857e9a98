#pragma once

// The three commands as the host's batch sequences run them, over many documents and with nobody at the
// screen. They take no parameters, make no report and tell no subscribers; progress and messages go through
// the command.

/// Offers the commands to the host.
void Connect();
/// The host has no way to take a command back; it forgets them when the plug-in is unloaded.
void Disconnect();
