/*
 * Puts the navigation rail and at most one open pane on the page. Rows are first filtered by their
 * conditions, then the open pane is chosen among those left, and the same pane goes to both the
 * rail and the panel so that they agree. The pane's own content sits inside an error boundary and
 * a loading boundary, which keeps failures and waiting away from the rail.
 */
import { useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import { useIsHeldElsewhere } from '#app/kit/dialog/OutlastedByDialogs.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import type { PaneRow, RailRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import { handleTabClick, useOpenPane } from './rightPanelCommands.ts'
import { PANE_ELEMENT_ID, RightPanelNav } from './RightPanelNav.tsx'
import { useSidePanelResize } from './useSidePanelResize.ts'
import './RightPanel.css'

/** One pane beside the charts, and the rail that switches it. For the keyboard the rail comes first, as tabs do. */
export function RightPanel({ rows }: { rows: readonly RailRow[] }) {
  const shownRows = useShownRows(rows)
  // Choosing from the filtered rows means that a pane whose row has gone cannot stay open. Both
  // hooks run before the early return, as React needs the same hooks in each render.
  const openPane = useOpenPane(shownRows)
  if (shownRows.length === 0) return null
  return (
    <>
      <RightPanelNav rows={shownRows} openPane={openPane} onTabClick={(row) => handleTabClick(row, openPane)} />
      {openPane && (
        <div className="right-panel" data-shortcut-scope="chart">
          <Grip />
          <Pane key={openPane.id} row={openPane} />
        </div>
      )}
    </>
  )
}

export function Pane({ row: { id, labelKey, pane }, className }: { row: PaneRow; className?: string }) {
  const { t } = useI18n()
  // While this holds, the placeholder takes the content's place, but the `aside` with its id and
  // label remains for the rail's `aria-controls` to point at.
  const mustWait = useIsHeldElsewhere()
  const placeholder = (
    <div>
      <PanelHeader title={t(labelKey)} />
      <SkeletonRows />
    </div>
  )
  return (
    <aside id={PANE_ELEMENT_ID} className={classNames('pane', className)} aria-label={t(labelKey)}>
      <PaneErrorBoundary pane={id}>
        <LateBoundary screen={pane} fallback={placeholder}>
          {mustWait ? placeholder : <pane.Component />}
        </LateBoundary>
      </PaneErrorBoundary>
    </aside>
  )
}

function Grip() {
  const { t } = useI18n()
  // The hook and the element share this ref, so the grip must keep it for resizing to reach the
  // element.
  const ref = useRef<HTMLDivElement>(null)
  const { gripProps } = useSidePanelResize(ref)
  return <div ref={ref} className="right-panel__grip" aria-label={t('chrome.resizeRightPanel')} {...gripProps} />
}
