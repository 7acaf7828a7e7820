import { memo, useLayoutEffect } from 'react'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { registerShortcut, useShortcutDispatcher } from '#state/shortcuts/shortcutDispatcher.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { ACTIONS } from '#workbench/places/actions.ts'
import type { Places } from '#workbench/places/places.ts'
import type { ActionRow, DutyRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'

/** Runs what the workbench does without showing it. Each duty has a component of its own, so it renders nothing else. */
export const Duties = memo(function Duties({ actions, duties }: Pick<Places, 'actions' | 'duties'>) {
  useShortcutDispatcher()
  // A duty may emit an action's event as it mounts, and a child's effect runs before its parent's.
  useLayoutEffect(() => subscribeUiActions(actions), [actions])
  return (
    <div hidden>
      {useShownRows(duties).map((row) => (
        <PaneErrorBoundary key={row.id} pane={row.id}>
          <Duty row={row} />
        </PaneErrorBoundary>
      ))}
    </div>
  )
})

function Duty({ row: { useDuty } }: { row: DutyRow }) {
  useDuty()
  return null
}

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
