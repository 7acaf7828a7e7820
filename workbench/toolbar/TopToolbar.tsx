/*
 * Lays out the toolbar's controls in the groups and order of TOOLBAR_GROUPS. The rows are first
 * reduced to those shown, then each group picks its own, and fitToolbar works on the finished
 * section element.
 */
import { useLayoutEffect, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { RowControl } from '#workbench/controls/RowControl.tsx'
import type { ControlRow } from '#workbench/places/rows.ts'
import { TOOLBAR_GROUPS } from '#workbench/places/toolbar.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import { fitToolbar } from './fitToolbar.ts'
import './TopToolbar.css'

export function TopToolbar({ rows }: { rows: readonly ControlRow[] }) {
  const { t } = useI18n()
  const shownRows = useShownRows(rows)
  const ref = useRef<HTMLElement>(null)
  // Runs once, after the section is in the page and before the browser paints. The section is
  // rendered unconditionally, so the ref is set by then.
  useLayoutEffect(() => fitToolbar(ref.current!), [])
  return (
    <section ref={ref} className="top-toolbar" data-shortcut-scope="chart" aria-label={t('toolbar.topbar.aria')}>
      {TOOLBAR_GROUPS.map(({ id, labelKey }) => {
        // Rows keep their given order within a group. One whose group is not in TOOLBAR_GROUPS is
        // not drawn.
        const controls = shownRows.filter(({ group }) => group === id)
        if (controls.length === 0) return null
        return (
          <div
            key={id}
            className="top-toolbar__group"
            data-group={id}
            role={labelKey && 'group'}
            aria-label={labelKey && t(labelKey)}
          >
            {controls.map((row) => (
              <RowControl key={row.id} row={row} />
            ))}
          </div>
        )
      })}
    </section>
  )
}
