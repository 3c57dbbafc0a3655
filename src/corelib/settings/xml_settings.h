// Settings in XML files, which other programs of ours use as well. Each section is an element, and contains an element
// for each key with the value in its attribute "value".
#pragma once

#include <string>

std::string ReadSharedSetting(const std::string& section, const std::string& key, const std::string& defaultValue = {});
bool WriteSharedSetting(const std::string& section, const std::string& key, const std::string& value);

// The user's own file, in the home folder.
std::string ReadXmlSetting(const std::string& section, const std::string& key, const std::string& defaultValue = {});
bool WriteXmlSetting(const std::string& section, const std::string& key, const std::string& value);

std::string ReadXmlFileSetting(const std::string& path, const std::string& section, const std::string& key,
                               const std::string& defaultValue = {});
bool WriteXmlFileSetting(const std::string& path, const std::string& section, const std::string& key,
                         const std::string& value);
