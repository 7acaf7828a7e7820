import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { registerShortcut } from '#state/shortcuts/shortcutDispatcher.ts'
import { ACTIONS } from '#workbench/places/actions.ts'
import type { ActionRow } from '#workbench/places/rows.ts'

/** Connects each action to its bus event and its key. */
export function subscribeUiActions(actions: readonly ActionRow[]): Release {
  return releaseAll(
    ...actions.flatMap((action) => [
      ...(action.event ? [eventBus.on(action.event, (payload) => action.run(payload))] : []),
      ...(action.shortcutId ? [registerShortcut(action.shortcutId, () => action.run())] : []),
    ]),
  )
}

/** A target that no action has does nothing. */
export function openDeepLinkTarget(target: string, actions = ACTIONS): void {
  actions.find(({ deepLinkTarget }) => deepLinkTarget === target)?.run()
}
