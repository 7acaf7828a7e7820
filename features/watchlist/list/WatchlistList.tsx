/*
 * Draws the watchlist as a virtualized list of section headers and stock rows, and handles
 * dragging, row keys and the shortcuts that open a neighbouring stock. The controller supplies
 * flatItems, headers included, and rows, the stocks alone. The virtualizer counts in flatItems,
 * while dragging and the keys count in rows or headers, so an index of one must not be used in
 * another. Rows are looked up in flatItems by identity, so both must hold the same objects. The
 * visible range goes back to the controller whenever scrolling rests.
 */
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { ChevronDown, ChevronRight, GripVertical } from 'lucide-react'
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type CSSProperties,
  type HTMLAttributes,
  type KeyboardEvent,
} from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { openNextStock } from '#features/watchlist/openNextStock.ts'
import type { WatchlistController } from '#features/watchlist/useWatchlistController.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useShortcut } from '#state/shortcuts/shortcutDispatcher.ts'
import { watchlistEntryKey, watchlistGroupIdsOf } from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openingSymbolOf } from '#state/workspace/symbols/openSymbol.ts'
import { followersOf, indexBeside, type HeaderItem, type StockItem } from './marketSections.ts'
import { useSortable } from './useSortable.ts'
import { WatchlistRow } from './WatchlistRow.tsx'
import './WatchlistList.css'

/**
 * Nothing is measured after rendering, so these sizes alone give the offsets and the total height:
 * one header and three stocks take 24 + 3 × 28 = 108 px.
 */
const HEIGHTS_PX = { header: 24, stock: 28 }
const OVERSCAN_ROWS = 4
/**
 * The tick gives the rows a new time, so that a quote can turn stale though no new price arrives.
 */
const QUOTE_CLOCK_MS = 30_000
const STEPS: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

interface WatchlistListProps {
  controller: WatchlistController
  currentSymbol: StockInfo | null
  setCurrentSymbol: (stock: StockInfo) => void
}

/** The rows are one stop of Tab. Arrows move among them, and with Alt move the row; Enter opens and Delete removes it. */
export function WatchlistList({ controller, currentSymbol, setCurrentSymbol }: WatchlistListProps) {
  const { t } = useI18n()
  const { arrangedStocks, flatItems, rows, quotesPending, setVisibleRows } = controller
  const quoteClockMs = useNowTicker(QUOTE_CLOCK_MS)

  const headers = flatItems.filter((item) => item.type === 'header')
  // A step past either end has no target and does nothing: from the first header, -1 asks for
  // headers[-1], which is undefined.
  const moveSection = (from: number, to: number) =>
    headers[to] && controller.moveSection(headers[from]!.sectionKey, headers[to].sectionKey)
  const sectionSort = useSortable({ items: headers, itemIdKey: 'key', onReorder: moveSection, canDrop: () => true })
  const rowSort = useSortable({
    items: rows,
    itemIdKey: 'key',
    onReorder: controller.handleReorderWatchlist,
    canDrop: controller.canReorder,
    disabled: controller.resonance.sortActive,
  })

  const scrollRef = useRef<HTMLDivElement>(null)
  // With isRequest the row must still receive the browser's focus; without it the row already has
  // it and is only remembered. Each call sets a new object, so the effect below runs even when the
  // key stays the same.
  const [focus, setFocus] = useState<{ key: string; isRequest: boolean }>()
  const activeRow = rows.find(({ stock }) => isSameInstrument(stock, currentSymbol))
  // The remembered row comes first if it is still shown, then the chart's stock, then the first
  // row. So Tab can reach a row as long as there is one.
  const entryRow = rows.find(({ key }) => key === focus?.key) ?? activeRow ?? rows[0]
  useLayoutEffect(() => {
    // The entry row is the one with tabindex 0, and it is rendered even when it is out of view, so
    // the query finds it right after the render that made it the entry.
    if (focus?.isRequest) scrollRef.current?.querySelector<HTMLElement>('.watchlist-row[tabindex="0"]')?.focus()
  }, [focus])

  // The keyboard's row and the dragged one must stay in the page however far it scrolls.
  const heldIndexes = [entryRow, rows[rowSort.dragIndex]].flatMap((row) => (row ? flatItems.indexOf(row) : []))
  const list = useVirtualizer({
    count: flatItems.length,
    getScrollElement: () => scrollRef.current,
    getItemKey: (index) => flatItems[index]!.key,
    estimateSize: (index) => HEIGHTS_PX[flatItems[index]!.type],
    overscan: OVERSCAN_ROWS,
    // The held indexes are appended, so sorting puts them back in list order. If 40 to 50 are
    // visible and row 3 is held, the result is 3, then 36 to 54.
    rangeExtractor: (range) => [...new Set([...defaultRangeExtractor(range), ...heldIndexes])].sort((a, b) => a - b),
  })
  const virtualItems = list.getVirtualItems()
  // These are the visible items without the overscan. Until the virtualizer has a range, both are
  // 0.
  const { startIndex = 0, endIndex = 0 } = list.range ?? {}
  useEffect(() => {
    // isScrolling is among the dependencies so that the effect runs again when the scrolling ends
    // and reports the final range.
    if (!list.isScrolling) setVisibleRows(startIndex, endIndex)
  }, [setVisibleRows, startIndex, endIndex, list.isScrolling])

  const activeIndex = activeRow ? flatItems.indexOf(activeRow) : -1
  // An effect event reads the latest index and list without depending on them. The list therefore
  // jumps when another stock becomes active, but not when the same one merely changes its place.
  const scrollToOpened = useEffectEvent(() => activeIndex >= 0 && list.scrollToIndex(activeIndex))
  // It may have been opened elsewhere, as in a chart window, whose list is short.
  useEffect(() => void scrollToOpened(), [activeRow?.key])

  // The chart's stock may leave the list: it is removed, filtered out or folded away. The keys go on from its place.
  const lastPlace = useRef<{ stock: StockInfo; followers: ReadonlySet<string> }>(undefined)
  // While arrangedStocks still has the stock, its followers are refreshed even if no row shows it.
  // Once it is gone, followersOf returns undefined and the last known ones stay. If B is removed
  // from A, B, C, D, then C and D are kept, and indexBeside gives 0 for ArrowDown and 1 for
  // ArrowUp, from where one step leads to C or A.
  useEffect(() => {
    const stock = activeRow?.stock ?? lastPlace.current?.stock
    const followers = followersOf(stock, arrangedStocks)
    if (stock && followers) lastPlace.current = { stock, followers }
  }, [activeRow, arrangedStocks])

  async function openNeighbor(key: 'ArrowUp' | 'ArrowDown'): Promise<void> {
    const stocks = rows.map(({ stock }) => stock)
    // Taken before the wait, to tell afterwards whether the user has moved the focus meanwhile.
    const focused = document.activeElement
    // Pressed quickly, the keys count from the one that is on its way.
    const opening = openingSymbolOf(useAppStore.getState().activeChartIndex)
    // The remembered place counts only for the stock that the chart still shows. Another one that
    // was never in the list must not inherit it.
    const last = isSameInstrument(lastPlace.current?.stock, currentSymbol) ? lastPlace.current : undefined
    const index = opening
      ? stocks.findIndex((stock) => isSameInstrument(stock, opening))
      : (activeRow?.index ?? indexBeside(rows, followersOf(currentSymbol, arrangedStocks) ?? last?.followers, key))
    const opened = await openNextStock(stocks, index, key)
    // The focus follows the opened stock only if it was inside the list and has not moved. A
    // shortcut pressed while the chart has the focus leaves it there.
    const isHere = document.activeElement === focused && scrollRef.current?.contains(focused)
    // The stocks and rows are those from before the wait, so their indexes still match if the list
    // has changed since. The opened stock must be one of the very objects in stocks, or indexOf
    // would not find it.
    if (opened && isHere) setFocus({ key: rows[stocks.indexOf(opened)]!.key, isRequest: true })
  }

  useShortcut('WATCHLIST_PREV', () => void openNeighbor('ArrowUp'))
  useShortcut('WATCHLIST_NEXT', () => void openNeighbor('ArrowDown'))

  // Keys that mean nothing here return early and bubble on, while handled ones are stopped at the
  // end.
  function handleRowKey(event: KeyboardEvent, { index, key, stock }: StockItem): void {
    const focusRow = (row: StockItem | undefined) => row && setFocus({ key: row.key, isRequest: true })
    const next = nextNavIndex(index, rows.length, event.key, { loop: false })
    if (next !== undefined && event.altKey) {
      // The focus is requested by key, so it goes with the row to its new place, even if moving
      // the element made the browser drop it.
      controller.handleReorderWatchlist(index, next)
      focusRow(rows[index])
    } else if (next !== undefined) focusRow(rows[next])
    else if (event.key === 'Enter' || event.key === ' ') setCurrentSymbol(stock)
    else if (event.key === 'Delete' || event.key === 'Backspace') {
      // There is no undo for what a key removes that is held a moment too long.
      if (!event.repeat) {
        // The focus goes to the row below, or to the one above when the last is removed. Otherwise
        // it would vanish with the removed element, and the next key would not reach the list.
        focusRow(rows[index + 1] ?? rows[index - 1])
        controller.handleRemoveStock(key)
      }
    } else return
    // The chart has shortcuts on the same keys.
    event.preventDefault()
    event.stopPropagation()
  }

  function renderRow(item: StockItem, style: CSSProperties) {
    const { key, stock, index } = item
    // Only the list of all groups marks a row with its group, and with the first one if the stock
    // has several.
    const [groupId] =
      controller.activeGroup === ALL_GROUPS ? watchlistGroupIdsOf(controller.watchlistGroupAssign, stock) : []
    return (
      <WatchlistRow
        key={key}
        item={item}
        style={style}
        quoteClockMs={quoteClockMs}
        quotesPending={quotesPending}
        isActive={item === activeRow}
        isPinned={controller.pinnedStockKeys.includes(key)}
        addedAtMs={controller.watchlistAddedAt[watchlistEntryKey(stock)]}
        group={controller.watchlistGroups.find(({ id }) => id === groupId)}
        resonance={controller.resonance.tags.get(key)}
        tabIndex={item === entryRow ? 0 : -1}
        aria-posinset={index + 1}
        aria-setsize={rows.length}
        data-dragging={index === rowSort.dragIndex || undefined}
        {...rowSort.dragHandleProps(index)}
        {...rowSort.dropTargetProps(index)}
        onFocus={() => setFocus({ key, isRequest: false })}
        onKeyDown={(event) => handleRowKey(event, item)}
        onSelect={() => setCurrentSymbol(stock)}
        onOpenMenu={(point) => controller.setWatchlistCtxMenu({ key, ...point })}
      />
    )
  }

  function renderHeader(item: HeaderItem, style: CSSProperties) {
    const index = headers.indexOf(item)
    return (
      <SectionHeader
        key={item.key}
        item={item}
        style={style}
        isCollapsed={!!controller.collapsedSections[item.key]}
        isDragging={index === sectionSort.dragIndex}
        dropTargetProps={sectionSort.dropTargetProps(index)}
        dragHandleProps={sectionSort.dragHandleProps(index)}
        onToggle={() => controller.toggleSection(item.key)}
        onMove={(step) => moveSection(index, index + step)}
      />
    )
  }

  return (
    <div ref={scrollRef} className="watchlist-list" data-shortcut-scope="chart">
      <div role="list" aria-label={t('rightPanel.watchlist.title')} style={{ height: list.getTotalSize() }}>
        {virtualItems.map(({ index, start, size }) => {
          const [item, style] = [flatItems[index]!, { top: start, height: size }]
          return item.type === 'header' ? renderHeader(item, style) : renderRow(item, style)
        })}
      </div>
    </div>
  )
}

interface SectionHeaderProps {
  item: HeaderItem
  style: CSSProperties
  isCollapsed: boolean
  isDragging: boolean
  dropTargetProps: HTMLAttributes<HTMLElement>
  dragHandleProps: HTMLAttributes<HTMLElement>
  onToggle: () => void
  /** Moves the section up by -1, or down by 1. */
  onMove: (step: number) => void
}

/**
 * The button folds the section, and the handle beside it drags it or moves it with the arrows.
 * They are separate stops of Tab.
 */
function SectionHeader(props: SectionHeaderProps) {
  const { item, style, isCollapsed, isDragging } = props
  const { t } = useI18n()
  const label = t(item.labelKey)
  return (
    <div
      className="watchlist-section"
      style={style}
      role="listitem"
      data-dragging={isDragging || undefined}
      {...props.dropTargetProps}
    >
      <button type="button" aria-expanded={!isCollapsed} onClick={props.onToggle}>
        <span>{label}</span>
        <Icon icon={isCollapsed ? ChevronRight : ChevronDown} size="sm" aria-hidden />
        <span className="watchlist-section__count">{item.count}</span>
      </button>
      <span
        className="watchlist-section__handle"
        role="button"
        tabIndex={0}
        title={t('rightPanel.watchlist.dragMarketOrder')}
        aria-label={t('rightPanel.watchlist.dragGroupOrder', { label })}
        aria-keyshortcuts="ArrowUp ArrowDown"
        {...props.dragHandleProps}
        onKeyDown={(event) => {
          // Other keys have no step and pass through, so Tab still leaves the handle. This handler
          // stands after the spread and replaces any onKeyDown among the drag props.
          const step = STEPS[event.key]
          if (!step) return
          event.preventDefault()
          event.stopPropagation()
          props.onMove(step)
        }}
      >
        <Icon icon={GripVertical} size="sm" aria-hidden />
      </span>
    </div>
  )
}
