import { useEffect, useLayoutEffect } from 'react'
import { useShortcutDispatcher } from '#state/shortcuts/shortcutDispatcher.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import type { Places } from '#workbench/places/places.ts'
import type { DutyRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import { followTabRequests } from '#workbench/right-panel/rightPanelCommands.ts'
import { subscribeUiActions } from './uiActions.ts'

/** Runs what the workbench does without showing it. Each duty has a component of its own, so it renders nothing else. */
export function Duties({ places: { actions, rail, duties } }: { places: Places }) {
  useShortcutDispatcher()
  // A duty may emit an action's event as it mounts, and a child's effect runs before its parent's.
  useLayoutEffect(() => subscribeUiActions(actions), [actions])
  useEffect(() => followTabRequests(rail), [rail])
  return (
    <div hidden>
      {useShownRows(duties).map((row) => (
        <PaneErrorBoundary key={row.id} pane={row.id}>
          <Duty row={row} />
        </PaneErrorBoundary>
      ))}
    </div>
  )
}

function Duty({ row: { useDuty } }: { row: DutyRow }) {
  useDuty()
  return null
}
