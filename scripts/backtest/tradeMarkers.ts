// Joins the two views of a strategy's trading, its fills and its closed trades, into the markers that the chart draws
// and the list of trades repeats.
import { t } from '#app/i18n/i18n.ts'
import type {
  BacktestExecutionArtifacts,
  ScriptLabel,
  ScriptLine,
  ScriptShape,
} from '#packages/core/scripts/ScriptOutputBatch.ts'
import type { BacktestResult, BacktestSignal, BacktestTrade } from '#pine/backtest/BacktestResult.ts'

type Side = BacktestSignal['type']
type Trading = Pick<BacktestResult, 'signals' | 'trades'>

/** A painter takes the theme's colour of the role in place of `color`. */
const SIDES = {
  buy: { letter: 'B', titleKey: 'scriptStudio.execAnalysis.buyShape', shape: 'triangleup', label: 'label_up' },
  sell: { letter: 'S', titleKey: 'scriptStudio.execAnalysis.sellShape', shape: 'triangledown', label: 'label_down' },
} as const
const BULLISH = { color: '#ef5350', themeColorRole: 'bullish' }
const BEARISH = { color: '#26a69a', themeColorRole: 'bearish' }
const LINE_ALPHA = '80'

export interface TradeMarkerEvent
  extends BacktestSignal, Partial<Pick<BacktestTrade, 'qty' | 'netPnl' | 'returnPct' | 'exitReason'>> {
  id: string
  /** "B" or "S", numbered from the second on one bar; "B+" or "S+" for a fill that no closed trade accounts for. */
  marker: string
  source: 'closed_trade' | 'unmatched_fill'
  role: 'entry' | 'exit' | 'unmatched'
  tradeId?: string
  /** Counts from 1. */
  tradeIndex?: number
  tradeDirection?: BacktestTrade['direction']
}

const eventsByResult = new WeakMap<Trading, readonly TradeMarkerEvent[]>()

/** The events of a result are built once, for the chart and the list of trades. */
export function tradeMarkerEventsOf(result: Trading): readonly TradeMarkerEvent[] {
  if (!eventsByResult.has(result)) eventsByResult.set(result, buildTradeMarkerEvents(result.signals, result.trades))
  return eventsByResult.get(result)!
}

/** In the order of their bars. Only an exit has the trade's result. */
export function buildTradeMarkerEvents(
  signals: readonly BacktestSignal[],
  trades: readonly BacktestTrade[],
): TradeMarkerEvent[] {
  const entryPriceOf = entryPriceResolver(signals)
  const events: TradeMarkerEvent[] = []
  for (const [index, trade] of trades.entries()) events.push(...eventsOfTrade(trade, index, entryPriceOf(trade)))
  const eventCounts = new Map<number, number>()
  for (const event of events) {
    const number = countUp(eventCounts, event)
    if (number > 1) event.marker += number
  }
  const fillCounts = new Map<number, number>()
  for (const [index, signal] of signals.entries()) {
    if (countUp(fillCounts, signal) <= (eventCounts.get(placeOf(signal)) ?? 0)) continue
    const id = `unmatched:${signal.type}:${signal.barIndex}:${index}`
    events.push({ ...signal, id, marker: `${SIDES[signal.type].letter}+`, source: 'unmatched_fill', role: 'unmatched' })
  }
  return events.sort((a, b) => a.barIndex - b.barIndex)
}

/**
 * `barOffset` is the number of bars before the trades' first, such as a warm-up. The chart is told the times of all those
 * bars, and places the markers by time, also on history that it loads later.
 */
export function buildTradeMarkerShapes(result: Trading, barOffset: number): BacktestExecutionArtifacts {
  const events = tradeMarkerEventsOf(result).map((event) => ({
    ...event,
    barIndex: event.barIndex + barOffset,
  }))
  const entries = new Map(events.filter(({ role }) => role === 'entry').map((entry) => [entry.tradeIndex, entry]))
  return {
    shapes: events.filter(({ role }) => role !== 'unmatched').map(toShape),
    labels: events.filter(({ role }) => role === 'unmatched').map(toLabel),
    lines: events.filter(({ role }) => role === 'exit').map((exit) => toLine(entries.get(exit.tradeIndex)!, exit)),
  }
}

/** A trade has the average price of its position, which after an addition is no price of the entry's bar. The fill's is. */
function entryPriceResolver(signals: readonly BacktestSignal[]): (trade: BacktestTrade) => number {
  const fillsByPlace = new Map<number, { price: number; taker?: BacktestTrade }[]>()
  for (const signal of signals) {
    const others = fillsByPlace.get(placeOf(signal))
    if (others) others.push({ price: signal.price })
    else fillsByPlace.set(placeOf(signal), [{ price: signal.price }])
  }
  return (trade) => {
    const fills = fillsByPlace.get(
      placeOf({ type: trade.direction === 'long' ? 'buy' : 'sell', barIndex: trade.entryBar }),
    )
    // A fill serves one entry, which its partial exits share.
    const fill = fills?.find(({ taker }) => !taker || (taker.id === trade.id && taker.entryPrice === trade.entryPrice))
    if (fill) fill.taker = trade
    return fill?.price ?? trade.entryPrice
  }
}

function eventsOfTrade(trade: BacktestTrade, index: number, entryPrice: number): TradeMarkerEvent[] {
  const { id: tradeId, direction, qty, netPnl, returnPct, exitReason } = trade
  const event = (role: 'entry' | 'exit', barIndex: number, time: number, price: number): TradeMarkerEvent => {
    const type: Side = (role === 'entry') === (direction === 'long') ? 'buy' : 'sell'
    return {
      id: `${tradeId}:${role}:${barIndex}:${index}`,
      barIndex,
      time,
      type,
      price,
      qty,
      label: `${tradeId}:${role}`,
      marker: SIDES[type].letter,
      source: 'closed_trade',
      role,
      tradeId,
      tradeIndex: index + 1,
      tradeDirection: direction,
    }
  }
  return [
    event('entry', trade.entryBar, trade.entryTime, entryPrice),
    Object.assign(event('exit', trade.exitBar, trade.exitTime, trade.exitPrice), { netPnl, returnPct, exitReason }),
  ]
}

/** One number for each side of each bar. */
function placeOf({ type, barIndex }: Pick<BacktestSignal, 'type' | 'barIndex'>): number {
  return 2 * barIndex + (type === 'buy' ? 0 : 1)
}

function countUp(counts: Map<number, number>, signal: BacktestSignal): number {
  const count = (counts.get(placeOf(signal)) ?? 0) + 1
  counts.set(placeOf(signal), count)
  return count
}

function toShape({ type, barIndex, price, marker }: TradeMarkerEvent): ScriptShape {
  const level = marker.slice(1)
  return {
    ...(type === 'buy' ? BULLISH : BEARISH),
    barIndex,
    price,
    title: t(SIDES[type].titleKey) + (level && `#${level}`),
    style: SIDES[type].shape,
    location: 'absolute',
    size: 'normal',
    text: marker,
  }
}

function toLabel({ type, barIndex, price, marker }: TradeMarkerEvent): ScriptLabel {
  return {
    ...(type === 'buy' ? BULLISH : BEARISH),
    barIndex,
    price,
    forceOverlay: true,
    text: marker,
    textColor: '#ffffff',
    textHalign: 'center',
    textValign: 'center',
    style: SIDES[type].label,
    size: 'small',
    tooltip: t('scriptStudio.execAnalysis.unmatchedFillTooltip'),
  }
}

function toLine(entry: TradeMarkerEvent, exit: TradeMarkerEvent): ScriptLine {
  const { color, themeColorRole } = exit.netPnl! >= 0 ? BULLISH : BEARISH
  return {
    x1: entry.barIndex,
    y1: entry.price,
    x2: exit.barIndex,
    y2: exit.price,
    color: color + LINE_ALPHA,
    themeColorRole,
    lineStyle: 'dashed',
    extend: 'none',
  }
}
