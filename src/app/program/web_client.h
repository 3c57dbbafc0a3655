// Gives the web client to lower layers, which can't include it, for the services that the settings name.
#pragma once

void ConnectWebClient();
