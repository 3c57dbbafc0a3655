// Pages that help with the program: of its manual, of the knowledge base and of the web site. Until an opener is set at
// start-up, nothing happens.
#pragma once

#include <functional>
#include <string>

enum class LHelpPage { Topic, Article, Site };
void SetHelpOpener(std::function<void(LHelpPage kind, const std::string& name)> opener);

void OpenHelpTopic(const std::string& topic);
void OpenKnowledgeBaseArticle(int number);
void OpenPage(const std::string& path);
