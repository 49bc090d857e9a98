/*
 * Keeps the list of subscriptions and tells them in order what happens to documents. Each round
 * works on a copy of the list that shares the subscriptions, so callbacks may subscribe and
 * unsubscribe freely. The document's inside mark stands during the round and stops news about the
 * same document from starting another.
 */
#include "shell/commands/subscribers.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "host/frame.h"
#include "shell/commands/processed_docs.h"

namespace {

/// One subscription: one of the two callbacks is set.
struct ActionSubscriber {
  HostAtom owner;
  StructLibSimpleCallback simple;
  StructLibFocusCallback withFocus;
  void* data;
  // Tells a round that still holds this subscription to skip it after it has left the list.
  bool ended = false;
};

/// Shared with the rounds that are under way, so that a subscription can end inside its own callback.
std::vector<std::shared_ptr<ActionSubscriber>> subscribers;

}  // namespace

void StructLibRegisterForNotificationsImpl(HostAtom owner, StructLibSimpleCallback callback, void* data) {
  subscribers.push_back(std::make_shared<ActionSubscriber>(ActionSubscriber{owner, callback, nullptr, data}));
}

void StructLibRegisterForNotificationsExImpl(HostAtom owner, StructLibFocusCallback callback, void* data) {
  subscribers.push_back(std::make_shared<ActionSubscriber>(ActionSubscriber{owner, nullptr, callback, data}));
}

// Ends the oldest subscription of the owner; an unknown owner changes nothing.
void StructLibUnregisterForNotificationsImpl(HostAtom owner) {
  const auto found = std::find_if(subscribers.begin(), subscribers.end(),
                                  [&](const auto& subscriber) { return subscriber->owner == owner; });
  if (found == subscribers.end()) return;
  (*found)->ended = true;
  subscribers.erase(found);
}

void DestroyActionPublisher() {
  for (const auto& subscriber : subscribers) subscriber->ended = true;
  subscribers.clear();
}

void NotifyClientsOfUpdate(HostDoc document, std::int32_t action, StructLibFocus focus) noexcept {
  if (subscribers.empty() || action == 0 || IsInsideInTGWDocList(document)) return;
  try {
    // Whoever subscribes during the round is not in this copy and hears from the next one on.
    const auto round = subscribers;
    AddInsideToTGWDocList(document);
    for (const auto& subscriber : round) {
      if (subscriber->ended) continue;
      try {
        hostTry([&] {
          if (subscriber->withFocus != nullptr)
            subscriber->withFocus(document, action, focus, subscriber->data);
          else if (subscriber->simple != nullptr)
            subscriber->simple(document, action, subscriber->data);
        });
      } catch (...) {  // the next one is told all the same
      }
    }
  } catch (...) {
  }
  // Reached after errors too. Were the mark to stay, the document would get no more news and its
  // other marks could not be removed.
  RmvInsideFromTGWDocList(document);
}
