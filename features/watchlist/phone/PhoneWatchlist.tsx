/*
 * Draws the watchlist on a phone as a virtual list, so that only the rows near the screen exist.
 * The virtualizer picks the items and their offsets, which are grouped by section and handed to
 * WatchlistSection for drawing. The range at rest goes back to the controller through
 * setVisibleRows. The scroll position is kept per group outside the component and restored when it
 * mounts again.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { PullToRefresh } from '#app/kit/touch/PullToRefresh.tsx'
import type { HeaderItem, StockItem } from '#features/watchlist/list/marketSections.ts'
import type { WatchlistController } from '#features/watchlist/useWatchlistController.ts'
import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import { refreshQuotesInBatches } from '#market-data/quotes/reads/refreshQuotesInBatches.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { WatchlistSection, type RowCommands } from './WatchlistSection.tsx'
import './PhoneWatchlist.css'

/**
 * The virtualizer places the items by these numbers and nothing here measures the drawn ones, so
 * the real heights must match. A header and two rows take 36 + 48 + 48 = 132 px.
 */
const HEIGHTS_PX = { header: 36, stock: 48 }
const OVERSCAN_ROWS = 6
const QUOTE_CLOCK_MS = 30_000

/** Where each group's list was left. The page of the list does not outlast a visit to another. */
const scrollTops = new Map<string, number>()
onStartFresh(() => scrollTops.clear())

interface PhoneWatchlistProps {
  controller: WatchlistController
  currentSymbol: StockInfo | null
  setCurrentSymbol: (stock: StockInfo) => void
  onOpenGroups: (stock: StockInfo) => void
}

/** The list for one thumb: pulled down to refresh, with the actions of a row behind a swipe or a long press. */
export function PhoneWatchlist({ controller, currentSymbol, setCurrentSymbol, onOpenGroups }: PhoneWatchlistProps) {
  const { t } = useI18n()
  const { activeGroup, flatItems, isSignedIn, setVisibleRows } = controller
  const quoteClockMs = useNowTicker(QUOTE_CLOCK_MS)
  const scrollRef = useRef<HTMLDivElement>(null)
  const commandsNow: RowCommands = {
    open: setCurrentSymbol,
    openGroups: onOpenGroups,
    openMenu: controller.setWatchlistCtxMenu,
    togglePin: controller.togglePinnedStock,
    remove: controller.handleRemoveStock,
  }
  const commands = useRef(commandsNow)
  // The ref stays the same object while its content is renewed after every render. A section can
  // thus call the latest commands without getting a new prop.
  useLayoutEffect(() => void (commands.current = commandsNow))
  const initialScrollTop = scrollTops.get(activeGroup) ?? 0
  const list = useVirtualizer({
    count: flatItems.length,
    getScrollElement: () => scrollRef.current,
    // Keyed by item, not by index, so that an item keeps its identity when rows are added or moved
    // above it.
    getItemKey: (index) => flatItems[index]!.key,
    estimateSize: (index) => HEIGHTS_PX[flatItems[index]!.type],
    overscan: OVERSCAN_ROWS,
    initialOffset: initialScrollTop,
  })
  // There is no range until the scroll element has been measured. Both ends are 0 until then.
  const { startIndex = 0, endIndex = 0 } = list.range ?? {}
  useEffect(() => {
    // Rows that merely fly past are not reported. The effect runs again when scrolling ends, with
    // the range that is left.
    if (!list.isScrolling) setVisibleRows(startIndex, endIndex)
  }, [setVisibleRows, startIndex, endIndex, list.isScrolling])

  const shown = list.getVirtualItems().map(({ index, start }) => ({ item: flatItems[index]!, topPx: start }))
  // A set keeps the order of first appearance, so the sections stay in list order.
  const sectionKeys = [...new Set(shown.map(({ item }) => item.sectionKey))]
  return (
    <PullToRefresh
      scrollRef={scrollRef}
      disabled={!isSignedIn}
      initialScrollTop={initialScrollTop}
      onScrollTopChange={(scrollTop) => scrollTops.set(activeGroup, scrollTop)}
      onRefresh={() => refresh(controller)}
    >
      <div
        role="group"
        aria-label={t('rightPanel.watchlist.title')}
        className="phone-watchlist"
        style={{ height: list.getTotalSize() }}
      >
        {sectionKeys.map((sectionKey) => {
          // The header may lie outside the drawn range while rows of its section are inside. The
          // section then gets no header.
          const items = shown.filter(({ item }) => item.sectionKey === sectionKey)
          return (
            <WatchlistSection
              key={sectionKey ?? ''}
              header={items.find((entry): entry is Placed<HeaderItem> => entry.item.type === 'header')}
              rows={items.filter((entry): entry is Placed<StockItem> => entry.item.type === 'stock')}
              controller={controller}
              quoteClockMs={quoteClockMs}
              currentSymbol={currentSymbol}
              commands={commands}
            />
          )
        })}
      </div>
    </PullToRefresh>
  )
}

/** An item of the list, with the distance of its upper edge from the list's. */
export interface Placed<Item> {
  item: Item
  topPx: number
}

/** Reads the list and its prices anew. Other devices may have changed the list. */
async function refresh({ retryLoadWatchlist, filteredWatchlist }: WatchlistController): Promise<void> {
  const [{ attempted, succeededBatches, errors }] = await Promise.all([
    refreshQuotesInBatches(filteredWatchlist),
    retryLoadWatchlist(),
  ])
  // Some failed batches are tolerated as long as one succeeded. An empty list attempts nothing and
  // so does not fail either.
  if (attempted > 0 && succeededBatches === 0) throw new Error(getErrorDetail(errors[0]).message)
}
