/*
 * Reads the book, the latest trades and the order flow of one instrument and joins them in a
 * single piece of evidence, with a table of the book as its block. All four readings are taken in
 * one call and share its moment. Whether the session is trading then decides how everything is
 * marked: ready and complete, or stale with the day of the book beside it. Volumes pass through
 * one conversion before they are stored, while turnovers and prices stay as they were read.
 */
import { z } from 'zod'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { FlowSum } from '#local-services/market/readings/readFlow.ts'
import type { MarketTrade } from '#local-services/market/readings/readTrades.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { spreadPositions } from '#local-services/operations/agent/blocks/spreadPositions.ts'
import { countVolume, nameIn } from '#local-services/operations/agent/wording/figures.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import {
  DEPTH_LEVELS,
  type DepthSection,
  type EvidenceTrade,
  type MicrostructureEvidence,
  type OrderFlowSection,
  type TradesSection,
} from '#packages/core/agent/evidence/microstructureEvidence.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal } from './AgentTool.ts'
import { chooseSeries, instrumentIdArg } from './chosenSeries.ts'
import { sessionStateOf } from './readQuotes.ts'

/**
 * The large trades are sought among all ticks that are read, and `MAX_TRADES` limits just the list
 * of the latest.
 */
const READ_TICKS = 200
const MAX_TRADES = 20
const MAX_LARGE_TRADES = 5
const MAX_DELTAS = 60

const BOOK: Texts = { 'zh-CN': '盘口', 'zh-TW': '五檔', en: 'Order book', ja: '板', ko: '호가창' }
const SIDES = {
  ask: { 'zh-CN': '卖{n}', 'zh-TW': '賣{n}', en: 'Ask {n}', ja: '売{n}', ko: '매도 {n}' },
  bid: { 'zh-CN': '买{n}', 'zh-TW': '買{n}', en: 'Bid {n}', ja: '買{n}', ko: '매수 {n}' },
} satisfies Record<string, Texts>

/**
 * `evidence` holds volumes as they are told, whereas `flow` keeps the sums as the market gave
 * them, before conversion.
 */
export interface OrderBookReading {
  instrument: Instrument
  evidence: MicrostructureEvidence
  /** Of the whole day. */
  flow: FlowSum
  /** The day of the book, once its trading is over or pauses. */
  pastDate: string | undefined
}

const args = z.object({
  instrumentId: instrumentIdArg,
})

export const readOrderBook = defineTool({
  purpose: 'The order book, the latest trades, and what buyers and sellers have set off today.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  run(wanted: z.output<typeof args>, reading) {
    const { markets, language, retrievedAt } = reading
    const { instrument } = chooseSeries(wanted, reading)
    // One callback for all four, so that book, trades and flow are read with the same `nowMs` and
    // don't describe different moments.
    const read = markets.read((market, nowMs) => ({
      book: market.book(instrument, nowMs),
      trades: market.trades(instrument, nowMs, { sinceMs: 0, maxTicks: READ_TICKS }),
      flow: market.flow(instrument, nowMs),
      deltas: market.deltas(instrument, nowMs),
    }))
    const { book, flow } = read
    // An instrument that isn't active today is refused even if a book is found for it. Missing
    // trades or deltas don't refuse; their lists are just empty.
    if (!book || !flow || statusOn(instrument, markets.catalogue.day) !== 'active') throw new ToolRefusal('no_data')

    const isOpen = sessionStateOf(instrument, markets.endMs) === 'trading'
    const state = isOpen ? ('ready' as const) : ('stale' as const)
    // Every volume that reaches the evidence must go through this, or figures in different units
    // would stand side by side.
    const count = (volume: number) => countVolume(instrument, volume).amount
    const toTrade = ({ timeMs, price, volume, side }: MarketTrade): EvidenceTrade => ({
      timeMs,
      price,
      volume: count(volume),
      side,
    })
    // `count` is the number of ticks read here, not of the day's trades. `toSorted` makes a copy,
    // which leaves `read.trades` in its order for the latest ones; the large trades come by size,
    // not by time, and may repeat some of `items`.
    const trades: TradesSection = {
      state,
      granularity: 'snapshot_3s',
      count: read.trades.length,
      items: read.trades.slice(-MAX_TRADES).map(toTrade),
      largeTrades: read.trades
        .toSorted((a, b) => b.volume - a.volume)
        .slice(0, MAX_LARGE_TRADES)
        .map(toTrade),
    }
    const sumOf = (sum: FlowSum) => ({
      buyVolume: count(sum.boughtVolume),
      sellVolume: count(sum.soldVolume),
      buyTurnover: sum.boughtTurnover,
      sellTurnover: sum.soldTurnover,
    })
    const { total } = flow
    // The net volume is converted after the subtraction: 500 bought and 800 sold give the
    // converted form of -300. The top figures are those of the whole day, and `minute` and `hour`
    // those of its latest stretch.
    const orderflow: OrderFlowSection = {
      state,
      vwap: flow.vwap,
      activeBuyVolume: count(total.boughtVolume),
      activeSellVolume: count(total.soldVolume),
      netBuyVolume: count(total.boughtVolume - total.soldVolume),
      activeBuyTurnover: total.boughtTurnover,
      activeSellTurnover: total.soldTurnover,
      minute: sumOf(flow.lastMinute),
      hour: sumOf(flow.lastHour),
      coverageFrom: new Date(flow.openMs).toISOString(),
      sessionComplete: !isOpen,
      cvd: spreadPositions(read.deltas.length, MAX_DELTAS).map((i) => {
        // The positions are indexes into the deltas, so each point keeps the time and price of a
        // real reading.
        const { timeMs, delta, price } = read.deltas[i]!
        return { timeMs, cvd: count(delta), price }
      }),
    }
    const toLevels = (levels: typeof book.bids) =>
      levels.slice(0, DEPTH_LEVELS).map(({ price, volume }) => ({ price, volume: count(volume) }))
    const evidence: MicrostructureEvidence = {
      id: reading.newEvidenceId(),
      kind: 'market_microstructure',
      source: DATA_ROUTES.stream,
      quality: isOpen ? 'complete' : 'stale',
      instrumentId: instrument.instrumentId,
      retrievedAt,
      scopeNote: '',
      asOf: new Date(book.timeMs).toISOString(),
      sessionOpen: isOpen,
      depth: describeDepth(toLevels(book.bids), toLevels(book.asks), state),
      trades,
      orderflow,
    }
    const title = BOOK[language]
    // The trading day to which the book belongs, which the schedule of the instrument decides; a
    // session at night can count to another day than the calendar's.
    const date = dateKeyOfDay(instrument.schedule.tradingDayOf(book.timeMs))
    const data: OrderBookReading = { instrument, evidence, flow: total, pastDate: isOpen ? undefined : date }
    return {
      data,
      evidence: [evidence],
      blocks: [
        tableBlock(bookTable(instrument, evidence.depth!, language), {
          title: `${nameIn(instrument, language)} · ${title}`,
          sources: [sourceOf({ ...evidence, asOf: date }, title, retrievedAt)],
          language,
          notes: [{ code: 'not_level2' }, ...(isOpen ? [] : [{ code: 'stale_source' as const }])],
        }),
      ],
    }
  },
})

function describeDepth(
  bids: DepthSection['bids'],
  asks: DepthSection['asks'],
  state: DepthSection['state'],
): DepthSection {
  // The first level of each side is taken as its best price, so both lists must come with the best
  // first. A side without levels leaves the spread null.
  const [bid, ask] = [bids[0]?.price, asks[0]?.price]
  const spread = bid === undefined || ask === undefined ? null : ask - bid
  const sumOf = (levels: DepthSection['bids']) => levels.reduce((sum, { volume }) => sum + volume, 0)
  const [bidVolume, askVolume] = [sumOf(bids), sumOf(asks)]
  const all = bidVolume + askVolume
  // The spread is measured against the middle of the two prices: 9.99 and 10.01 give 10,000 × 2 ×
  // 0.02 / 20, or 20 basis points. The imbalance runs from -1, with volume on the ask side alone,
  // to 1: 300 bid against 100 asked gives 0.5. Without any volume it is null, which avoids a
  // division by zero.
  return {
    state,
    levelsLabel: 'level5',
    bids,
    asks,
    spread,
    spreadBps: spread === null ? null : (10_000 * 2 * spread) / (bid! + ask!),
    imbalance: all > 0 ? (bidVolume - askVolume) / all : null,
  }
}

/** As a book is read: the best prices meet in the middle. */
function bookTable(instrument: Instrument, { bids, asks }: DepthSection, language: Language): MarketTable {
  // Levels are numbered from 1, beginning at the best price. The asks get their names before they
  // are reversed, so "Ask 1" ends up directly above "Bid 1".
  const nameOf = (side: keyof typeof SIDES, index: number) => SIDES[side][language].replace('{n}', String(index + 1))
  return {
    about: instrument,
    columns: [
      { key: 'side', label: { text: '' }, form: 'text' },
      { key: 'price', label: 'price', form: 'price' },
      { key: 'volume', label: 'volume', form: 'count' },
    ],
    rows: [
      ...asks.map(({ price, volume }, i) => [nameOf('ask', i), price, volume]).toReversed(),
      ...bids.map(({ price, volume }, i) => [nameOf('bid', i), price, volume]),
    ],
  }
}
