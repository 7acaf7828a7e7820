/*
 * Renders the docks of one side of the charts. Each shown row of that side becomes a landmark that
 * holds its late-loaded screen, inside an error boundary of its own, so a screen that fails to
 * render leaves the other docks standing.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { useIsPastFirstBars } from '#chart/host/firstBars.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { RetryButton } from '#workbench/controls/RetryButton.tsx'
import type { DockRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'

const useAlwaysOpen = () => true

export function Docks({ rows, side }: { rows: readonly DockRow[]; side: DockRow['side'] }) {
  // The key ties a `Dock` to one row, so the `useIsOpen` that it calls as a hook stays the same
  // between renders.
  return useShownRows(rows).map((row) => row.side === side && <Dock key={row.id} row={row} />)
}

function Dock({ row }: { row: DockRow }) {
  // A row without `useIsOpen` counts as open.
  const { id, side, labelKey, failureKey, screen, useIsOpen = useAlwaysOpen } = row
  const { t } = useI18n()
  const mayLoad = useIsPastFirstBars()
  if (!useIsOpen()) return null
  const Landmark = side === 'left' ? 'nav' : 'section'
  return (
    <Landmark className={`dock dock--${side}`} aria-label={t(labelKey)}>
      <PaneErrorBoundary
        pane={id}
        message={failureKey && t(failureKey)}
        Failure={side === 'left' ? RetryButton : undefined}
      >
        <LateBoundary screen={screen} mayLoad={mayLoad}>
          <screen.Component />
        </LateBoundary>
      </PaneErrorBoundary>
    </Landmark>
  )
}
