/*
 * Collects what the chart tells the page and lists it by label. The store lives outside React, so
 * chart callbacks and other sections can write to it without being components, and
 * `ReportsSection` renders again on each change.
 */
import { create } from 'zustand'
import type { ChartCallbacks } from '#chart/engine/ChartControllerOptions.ts'
import { Section } from '#showcase/chart/controls/controls.tsx'

export const NONE = '--'

/** What the chart has last told the page, by label. */
const useReports = create(() => ({
  Zoom: NONE,
  'Visible range': NONE,
  Pointer: NONE,
  'Asked for earlier bars': 0,
  'Pans ended': 0,
  Menu: NONE,
  'Picked range': NONE,
  'Replay cursor': NONE,
}))

/**
 * Merges the given labels into the store and leaves the others alone.
 */
export const report = useReports.setState

export const REPORTING_CALLBACKS: ChartCallbacks = {
  onZoomChange: (percent) => report({ Zoom: `${percent} %` }),
  onViewportChange: ({ startIndex, endIndex }) => report({ 'Visible range': `${startIndex} to ${endIndex}` }),
  onMouseMove: (at) => report({ Pointer: at ? `bar ${at.index}, ${at.price.toPrecision(6)}` : NONE }),
  onPanEnd: () => count('Pans ended'),
  onContextMenu: ({ target }) => report({ Menu: Object.values(target).join(' ') }),
  // Counts the request and returns false without loading anything.
  onLoadMore() {
    count('Asked for earlier bars')
    return false
  },
}

function count(label: 'Pans ended' | 'Asked for earlier bars'): void {
  // Takes the count from the store's current state, so calls in quick succession each add one.
  report((reports) => ({ [label]: reports[label] + 1 }))
}

export function ReportsSection() {
  const reports = useReports()
  return (
    <Section title="Reports">
      {Object.entries(reports).map(([label, value]) => (
        <label key={label} className="control-row">
          <span>{label}</span>
          <output aria-label={label} aria-live="off">
            {value}
          </output>
        </label>
      ))}
    </Section>
  )
}
