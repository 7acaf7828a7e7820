/*
 * Renders the lists of trades that the feed holds, one at a time behind a row of chips, or a note
 * where the chosen list is empty. The list is virtual: rows are placed absolutely by a fixed
 * height, and the same height is used to hold the scroll position when trades are added on top. It
 * counts on the feed handing over new arrays with the same trade objects in them, as both the
 * scroll correction and the memoised rows compare by identity.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { memo, useLayoutEffect, useMemo, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import {
  flowPriceText,
  formatClockInZone,
  formatFlowNumber,
  orderFlowEmptyTradesText,
  toQuotedVolume,
} from './flowTexts.ts'
import { barWidth } from './OrderBook.tsx'
import type { OrderFlowViewState } from './OrderFlowFeed.ts'
import { OrderFlowPlaceholder } from './OrderFlowPlaceholder.tsx'
import type { OrderFlowTrade } from './orderFlowRecords.ts'

/**
 * Rows aren't measured, so this has to be the height they really have. Otherwise they overlap or
 * leave gaps, and the scroll correction drifts with each new trade.
 */
const ROW_HEIGHT_PX = 24
const OVERSCAN_ROWS = 6
/** As many fit between the time and the volume. */
const MOST_PRICE_CHARACTERS = 8

/**
 * These names are at once fields of the view, ends of translation keys and the order of the chips.
 */
const LISTS = ['buys', 'sells', 'neutral', 'largeOrders'] as const
type ListName = (typeof LISTS)[number]

interface TradeListsProps {
  stock: StockInfo
  view: OrderFlowViewState
  retry: () => void
}

/** The trades of the session by the side that began them, newest first. */
export function TradeLists({ stock, view, retry }: TradeListsProps) {
  const { t } = useI18n()
  const [wanted, setWanted] = useKeptChoice<ListName>('trades', 'buys')
  // Neutral trades get a chip only once there are some; the other lists are offered even when
  // empty.
  const offered = LISTS.filter((name) => name !== 'neutral' || view.neutral.length > 0)
  // If 'neutral' is wanted but not offered, 'buys' is shown, while the wish stays as it was.
  const shown = offered.includes(wanted) ? wanted : 'buys'
  return (
    <>
      <FilterChips
        className="order-flow__lists"
        aria-label={t('panelExtras.orderFlow.listsAria')}
        options={offered.map((name) => ({
          value: name,
          label: t(`panelExtras.orderFlow.lists.${name}`),
          count: view[name].length,
        }))}
        value={shown}
        onChange={setWanted}
      />
      {view[shown].length > 0 ? (
        <TradeList key={shown} label={t(`panelExtras.orderFlow.lists.${shown}`)} trades={view[shown]} stock={stock} />
      ) : (
        <OrderFlowPlaceholder
          stock={stock}
          message={
            view.hasTradeData
              ? t('panelExtras.orderFlow.noneInSession')
              : orderFlowEmptyTradesText(view.restingSince === null, view.tradesTimedOut, t)
          }
          onRetry={view.tradesTimedOut && !view.hasTradeData ? retry : undefined}
        />
      )}
    </>
  )
}

interface TradeListProps {
  label: string
  trades: readonly OrderFlowTrade[]
  stock: StockInfo
}

/** Only the rows in view exist. What is being read stays in its place while new trades come in above it. */
function TradeList({ label, trades, stock }: TradeListProps) {
  const scrollRef = useRef<HTMLDivElement>(null)
  const list = useVirtualizer({
    count: trades.length,
    getScrollElement: () => scrollRef.current,
    // A key from the trade and not from its index lets a row keep its element when new trades push
    // it down.
    getItemKey: (index) => tradeKey(trades[index]!),
    estimateSize: () => ROW_HEIGHT_PX,
    overscan: OVERSCAN_ROWS,
  })
  // The trade that stood on top when the effect last ran, from which the number of added ones is
  // found.
  const newest = useRef<OrderFlowTrade>(undefined)
  // A layout effect runs before the browser paints, so the rows aren't seen to jump before they
  // are put back.
  useLayoutEffect(() => {
    const scroller = scrollRef.current!
    // The old top trade's new index is the number of trades above it: with three added it is 3,
    // and the scroll moves by 3 × 24 = 72 px. It is 0 on the first run, and -1 if the trade has
    // left the list; neither moves anything.
    const added = newest.current ? trades.indexOf(newest.current) : 0
    newest.current = trades[0]
    // A reader at the very top stays there and sees the new trades come in.
    if (added > 0 && scroller.scrollTop > 0) scroller.scrollTop += added * ROW_HEIGHT_PX
  }, [trades])

  const setScroller = useMergedRef(letKeysScroll, scrollRef)
  const rows = list.getVirtualItems()
  const timeZone = marketTimeZone(stock)
  // The whole list is the measure, not the rows in view, so bars keep their lengths while
  // scrolling.
  const largestVolume = useMemo(() => largestVolumeOf(trades), [trades])
  return (
    <div ref={setScroller} className="order-flow__body order-flow__scroller">
      <ul className="trade-list" aria-label={label} style={{ height: list.getTotalSize() }}>
        {rows.map(({ key, index, start }) => (
          <li key={key} style={{ top: start }}>
            <TradeRow trade={trades[index]!} largestVolume={largestVolume} stock={stock} timeZone={timeZone} />
          </li>
        ))}
      </ul>
    </div>
  )
}

interface TradeRowProps {
  trade: OrderFlowTrade
  /** Of the list. */
  largestVolume: number
  stock: StockInfo
  timeZone: string
}

/**
 * Memoised because a new trade renders the whole list: a row whose trade object is unchanged is
 * skipped, unless the largest volume has changed too.
 */
export const TradeRow = memo(function TradeRow({ trade, largestVolume, stock, timeZone }: TradeRowProps) {
  const { t } = useI18n()
  const { timestamp, price, volume, turnover, side, tier, tradeType } = trade
  const priceText = flowPriceText(price, stock)
  return (
    <div
      className="trade-row"
      data-sign={side === 'buy' ? 1 : side === 'sell' ? -1 : 0}
      data-tier={tier}
      data-long-price={priceText.length > MOST_PRICE_CHARACTERS || undefined}
    >
      <time>{formatClockInZone(timestamp, timeZone)}</time>
      <span>{priceText}</span>
      <span>{formatFlowNumber(toQuotedVolume(volume, stock))}</span>
      <span className="trade-row__amount">{formatFlowNumber(turnover)}</span>
      <span className="trade-row__tag" title={side === 'neutral' ? t('panelExtras.orderFlow.neutralTrade') : undefined}>
        {tier ? t(`panelExtras.orderFlow.${tier === 'xlarge' ? 'tierXLarge' : 'tierLarge'}`) : tradeType}
      </span>
      <i style={{ width: `${barWidth(volume, largestVolume)}%` }} />
    </div>
  )
})

/**
 * Gives 0 for an empty list.
 */
export function largestVolumeOf(trades: readonly OrderFlowTrade[]): number {
  return trades.reduce((largest, { volume }) => Math.max(largest, volume), 0)
}

/**
 * Trades that agree in all six parts would share a key, which React and the virtualizer need to be
 * unique within a list.
 */
export function tradeKey({ symbol, side, tradeId, timestamp, price, volume }: OrderFlowTrade): string {
  return [symbol, side, tradeId, timestamp, price, volume].join('|')
}
