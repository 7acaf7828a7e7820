/*
 * Sums up the user's watchlist, or one group of it, as data, a table and the evidence behind it.
 * It goes in two passes, because the closer look is expensive: each instrument first gets its
 * price and change, and after sorting by the size of the change only the front of the list gets
 * its year range and volume ratio. The counts of risen and fallen come from the first pass and so
 * cover the whole list. Both passes hand over between instruments when their turn is over.
 */
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, tableSection, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { volumeRatio } from '#local-services/operations/agent/screener/fields/volumeFields.ts'
import { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { describeReference } from '#local-services/operations/agent/tools/market/describeReference.ts'
import { latestQuote } from '#local-services/operations/agent/tools/readQuotes.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { readWatchlist } from '#local-services/operations/workspace/watchlistRoutes.ts'
import { roundedPercentFor } from '#packages/core/numbers/decimals.ts'
import { deriveQuoteChange } from '#packages/core/quotes/quoteChange.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { readWatchlistGroups } from './watchlistGroups.ts'

/** Each costs a read of a year's bars. */
const MAX_LOOKED_INTO = 100
/**
 * Limits the table only; the data keeps all that were looked into, and the table's `total` counts
 * the whole list.
 */
const MAX_ROWS = 30
/** About as many daily bars as a year has. */
const YEAR_BARS = 250

const TITLE: Texts = { 'zh-CN': '自选股', 'zh-TW': '自選股', en: 'Watchlist', ja: 'ウォッチリスト', ko: '관심종목' }
const LABELS = {
  range: { 'zh-CN': '一年位置', 'zh-TW': '一年位置', en: 'Year range', ja: '1年の位置', ko: '1년 위치' },
  volume: { 'zh-CN': '量比', 'zh-TW': '量比', en: 'Vol ratio', ja: '出来高倍率', ko: '거래량 비율' },
} satisfies Record<string, Texts>

export interface Move {
  instrument: Instrument
  price: number
  /**
   * Null where no change could be derived. Sorting and counting treat that as no change.
   */
  changePercent: number | null
  /** At which of its price limits it stands, if at any. */
  limit?: 'up' | 'down' | undefined
}

/**
 * What the second pass adds to a move; `lookInto` returns just these fields.
 */
export interface WatchedInstrument extends Move {
  /** Where the price stands between the low and the high of a year, in percent. */
  yearRangePercent: number | null
  /** Of the present day, as the stock search has it. A suspended share has none. */
  volumeRatio: number | null
}

const args = z.object({
  groupId: z.string().max(64).optional().describe('A group of the watchlist. Without it: the whole list.'),
})

export const watchlistSnapshot = defineTool({
  purpose:
    "The user's own watchlist: how many are up and down today, and for the 100 that moved most the price, the change, " +
    "where the price stands in the year's range, and how unusual the volume is.",
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ groupId }: z.output<typeof args>, reading) {
    const { language, markets, docs, turns } = reading
    const instruments = watchedInstruments(reading, groupId)
    // A `groupId` that no entry carries ends here too, as an unknown group looks the same as an
    // empty one.
    if (instruments.length === 0) throw new ToolRefusal('watchlist_empty', 'The user has no instruments there.')
    const moves: Move[] = []
    for (const instrument of instruments) {
      moves.push(moveOf(instrument, reading))
      if (turns.isOver) await turns.next()
    }
    // The size of the move counts and not its direction, so -6% comes before +4%. This has to
    // happen before the cut below, which would otherwise keep the first instruments of the list
    // instead of the greatest moves.
    moves.sort((a, b) => Math.abs(b.changePercent ?? 0) - Math.abs(a.changePercent ?? 0))
    const watched: WatchedInstrument[] = []
    for (const move of moves.slice(0, MAX_LOOKED_INTO)) {
      watched.push({ ...move, ...lookInto(move, reading) })
      if (turns.isOver) await turns.next()
    }
    const table: MarketTable = {
      columns: [
        { key: 'instrument', label: 'instrument', form: 'instrument' },
        { key: 'last', label: 'last', form: 'price' },
        { key: 'change', label: 'change', form: 'change' },
        { key: 'range', label: { text: LABELS.range[language] }, form: 'percent' },
        { key: 'volume', label: { text: LABELS.volume[language] }, form: 'number' },
      ],
      rows: watched
        .slice(0, MAX_ROWS)
        .map((one) => [one.instrument, one.price, one.changePercent, one.yearRangePercent, one.volumeRatio]),
      total: moves.length,
    }
    // Without a `groupId` no group matches, and the general title is used.
    const groupName = readWatchlistGroups(docs).find(({ id }) => id === groupId)?.name
    const title = groupName ?? TITLE[language]
    const evidence = describeReference(
      {
        topic: 'watchlist',
        title,
        source: DATA_ROUTES.quotes,
        day: markets.catalogue.day,
        asOfMs: markets.endMs,
        sections: [tableSection(table, { id: 'instruments', title, language })],
      },
      reading,
    )
    // The source refers to the evidence, so the evidence has to be built first. Its id also goes
    // into the data.
    const sources = [sourceOf(evidence, sourceName('quotes', language), reading.retrievedAt)]
    // What shows as 0.00% has neither risen nor fallen, here as in the watchlist itself.
    const signs = moves.map(({ changePercent }) => Math.sign(roundedPercentFor([])(changePercent ?? 0)))
    // With 140 instruments, `moves` has 140 entries, `watched` 100 and the table 30, and
    // `isPartlyLookedInto` is true. `up` and `down` need not add up to the total, since unchanged
    // instruments are in neither.
    return {
      data: {
        moves,
        watched,
        up: signs.filter((sign) => sign > 0).length,
        down: signs.filter((sign) => sign < 0).length,
        isPartlyLookedInto: moves.length > watched.length,
        evidenceId: evidence.id,
      },
      evidence: [evidence],
      blocks: [tableBlock(table, { title, sources, language })],
    }
  },
})

/** All that the list or one group of it has. */
export function watchedInstruments(
  { docs, markets }: Pick<Reading, 'docs' | 'markets'>,
  groupId?: string,
): Instrument[] {
  // An entry without `groupIds` belongs to the whole list but to no group.
  const entries = readWatchlist(docs).entries.filter(({ groupIds }) => !groupId || groupIds?.includes(groupId))
  return entries.flatMap(({ instrumentId, symbol }) => {
    // The id goes first, and the symbol helps where the id is missing or not found. An entry that
    // the catalogue knows by neither is left out.
    return markets.catalogue.find(instrumentId ?? '') ?? markets.catalogue.findBySymbol(symbol) ?? []
  })
}

function moveOf(instrument: Instrument, reading: Reading): Move {
  const quote = latestQuote(instrument, reading)
  const { last: price, previousClose: preClose, previousSettlement } = quote
  const { changePercent } = deriveQuoteChange({
    instrumentId: instrument.instrumentId,
    price,
    preClose,
    previousSettlement,
  })
  return { instrument, price, changePercent, limit: limitOf(instrument, reading) }
}

/**
 * Compares the raw price, as the limits apply to the price that is really traded and not to an
 * adjusted one. Without volume the limits are not even read, so the result is undefined.
 */
function limitOf(instrument: Instrument, { markets }: Reading): Move['limit'] {
  const { last, volume } = markets.quoteIn(instrument, 'raw')
  const limits = volume > 0 ? markets.read((market, nowMs) => market.limits(instrument, nowMs)) : undefined
  // Only a price exactly at a limit counts. With no limits both comparisons are against undefined
  // and fail.
  return last === limits?.up ? 'up' : last === limits?.down ? 'down' : undefined
}

function lookInto({ instrument }: Move, { markets }: Reading): Omit<WatchedInstrument, keyof Move> {
  // Bars and price are both read as 'qfq', so that they share one scale. A raw price set against
  // adjusted bars would land in the wrong place.
  const bars = markets.newestBars(instrument, '1d', YEAR_BARS, 'qfq')
  const price = markets.quoteIn(instrument, 'qfq').last
  const low = Math.min(...bars.map((bar) => bar.low))
  const high = Math.max(...bars.map((bar) => bar.high))
  const ratio = markets.read((market, nowMs) =>
    volumeRatio(new StockDay(market, instrument, instrument.schedule.lastOpenedDay(nowMs), nowMs)),
  )
  // With a low of 80, a high of 120 and a price of 110 this gives 30 / 40, so 75. Equal ends would
  // divide by zero and give null. So does an empty list of bars, for which `Math.min` is Infinity
  // and `Math.max` is -Infinity.
  return {
    yearRangePercent: high > low ? round(((price - low) / (high - low)) * 100) : null,
    volumeRatio: ratio === undefined ? null : round(ratio),
  }
}

/**
 * To two decimals: 1.23456 becomes 1.23.
 */
function round(value: number): number {
  return Math.round(value * 100) / 100
}
