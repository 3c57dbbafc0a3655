// Gives the web client to what stands below it and may not know it, as far as the settings name its servers.
#pragma once

void ConnectWebClient();
