/*
 * Keeps the query as local state and derives the rows from it on each render. Enter is handled on
 * the field, the up and down arrows on the box around field and rows, so focus can travel between
 * the two. A pick by Enter takes the same path as a click on a row: pickTool, then onPicked.
 */
import { useRef, useState, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { findDrawingTool, listDrawingTools } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { searchDrawingTools } from '#features/drawings/searchDrawingTools.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { DrawingToolMenuSection } from './DrawingToolMenu.tsx'
import { pickTool } from './toolbarActions.ts'

/** Finds a tool by name. While the field is empty it offers the recent tools, and the crosshair, which has no other place. */
export function DrawingToolSearch({ onPicked }: { onPicked: () => void }) {
  const { t } = useI18n()
  const [query, setQuery] = useState('')
  // The list stays as it was opened, or a pick would move its row from under a double click.
  const [offered] = useState(() => [...new Set([...useDrawingsStore.getState().recentTools, 'crosshair'])])
  const boxRef = useRef<HTMLDivElement>(null)
  // Spaces alone count as empty. A recent tool that the catalogue does not find is dropped.
  const tools = query.trim()
    ? searchDrawingTools(listDrawingTools(), query)
    : offered.flatMap((type) => findDrawingTool(type) ?? [])

  function pickFirst(event: KeyboardEvent): void {
    // Enter during text composition confirms the composed text, so it must not pick. Without a
    // result nothing happens.
    if (event.key !== 'Enter' || isComposingKeyEvent(event) || !tools[0]) return
    pickTool(tools[0].type)
    onPicked()
  }
  function moveFocus(event: KeyboardEvent): void {
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0
    if (step === 0 || isComposingKeyEvent(event)) return
    // Keeps the arrow from also moving the caret or scrolling.
    event.preventDefault()
    const stops = [...boxRef.current!.querySelectorAll<HTMLElement>('input, [role="menuitemradio"]')]
    // From the field, up gives 0 - 1 = -1, which finds nothing, so focus stays.
    stops[stops.indexOf(event.target as HTMLElement) + step]?.focus()
  }

  return (
    <div ref={boxRef} className="drawing-tool-search" onKeyDown={moveFocus}>
      <SearchField
        aria-label={t('configUi.drawing.search')}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={pickFirst}
      />
      {tools.length > 0 ? (
        <div role="menu" aria-label={t('shellUi.mainLayout.drawingToolbarAria')}>
          <DrawingToolMenuSection tools={tools} onPicked={onPicked} />
        </div>
      ) : (
        <p role="status">{t('configUi.drawing.searchEmpty')}</p>
      )}
    </div>
  )
}
