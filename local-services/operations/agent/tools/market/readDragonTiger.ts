/*
 * Reads the Dragon-Tiger list in two directions: the stocks of one day, and the days of one stock.
 * The first is a tool of its own; the second is an exported function that takes an instrument
 * already found and likewise returns data, evidence and blocks. Both turn raw metrics into a
 * number or null through one helper and word the reasons through another, so tables and evidence
 * agree. The returns after a listing come from daily bars, not from the list.
 */
import { z } from 'zod'
import { answerDragonBoard, answerDragonHistory } from '#local-services/data/dragon-tiger/answerDragon.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, tableSection, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { DragonTigerEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'
import { dragonSeatCategory, shortSeatName } from '#packages/core/markets/dragonSeats.ts'
import { classifyDragonReason, DRAGON_REASON_NAMES } from '#packages/core/markets/dragonReasons.ts'
import { dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { MAX_DRAGON_RANGE_DAYS, type DragonItem, type DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import en from '#locales/panelExtras/dragonDaily/en.ts'
import ja from '#locales/panelExtras/dragonDaily/ja.ts'
import ko from '#locales/panelExtras/dragonDaily/ko.ts'
import zhCN from '#locales/panelExtras/dragonDaily/zh-CN.ts'
import zhTW from '#locales/panelExtras/dragonDaily/zh-TW.ts'
import { describeReference } from './describeReference.ts'

/**
 * Serves twice: as the least number of calendar days to look back for listings, and as the number
 * of daily bars read for the returns. Bars exist only for trading days, so 90 of them reach
 * further back than 90 calendar days.
 */
export const HISTORY_DAYS = 90
const MAX_APPEARANCES = 12
const MAX_ROWS = 40

const DRAGON_TEXTS = { 'zh-CN': zhCN, 'zh-TW': zhTW, en, ja, ko } satisfies Record<Language, unknown>

export interface DragonMarket {
  date: string
  count: number
  listed: Instrument[]
  /** Of the stock in which the seats bought most. */
  mostBought: { instrument: Instrument; netBuy: number } | undefined
  evidenceId: string
}

const marketArgs = z.object({
  date: z.iso.date().optional().describe('Without it: the latest list.'),
  instrumentIds: z.array(z.string().max(191)).optional().describe('Only these stocks of the list.'),
})

export const readDragonTigerMarket = defineTool({
  purpose: 'The Dragon-Tiger list of a day: the A-shares that moved most, and what the listed seats bought and sold.',
  args: marketArgs,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ date, instrumentIds }: z.output<typeof marketArgs>, reading) {
    const { markets, turns, language } = reading
    // The values are strings, as in a URL query. Without a date the spread adds nothing, and
    // meta.effectiveAsOf tells which day was used.
    const query = { kind: 'daily', limit: String(MAX_ROWS), ...(date && { asOf: date }) }
    const { data: board, meta } = await markets.read((market, nowMs) =>
      answerDragonBoard({ market, query, nowMs }, turns),
    )
    const all = board.items as DragonBoardEntry[]
    // An id that the catalogue doesn't know becomes undefined and matches no listing. An empty
    // array differs from no array: it keeps no listing at all.
    const symbols = instrumentIds?.map((id) => markets.catalogue.find(id)?.displaySymbol)
    const listings = symbols ? all.filter(({ subject }) => symbols.includes(subject.subjectId)) : all
    const day = dayOfDateKey(meta.effectiveAsOf ?? '')
    // Tests all, not listings: a day whose list has none of the wanted stocks is an answer with
    // count 0, while a day without a list is refused. The NaN check is for a date that can't be
    // read, and the later meta.effectiveAsOf! relies on it.
    if (all.length === 0 || Number.isNaN(day)) throw new ToolRefusal('no_data')
    const title = sourceName('dragonTiger', language)
    const table = listingTable(listings, reading)
    const evidence = describeReference(
      {
        topic: 'dragon_tiger_market',
        title,
        source: DATA_ROUTES.dragonBoard,
        day,
        sections: [tableSection(table, { id: 'stocks', title, language })],
      },
      reading,
    )
    const listed = listings.flatMap(({ subject }) => markets.catalogue.findBySymbol(subject.subjectId) ?? [])
    const [first] = listings
    const [instrument] = listed
    // For the whole list the count comes from the summary where it has one, because the items stop
    // at 40.
    const found: DragonMarket = {
      date: meta.effectiveAsOf!,
      count: symbols ? listings.length : (board.summary['count'] ?? listings.length),
      listed,
      mostBought: instrument && { instrument, netBuy: numberOf(first!, 'netBuy') ?? 0 },
      evidenceId: evidence.id,
    }
    const sources = [sourceOf(evidence, title, reading.retrievedAt)]
    return {
      data: found,
      evidence: [evidence],
      blocks: listings.length > 0 ? [tableBlock(table, { title, sources, language })] : [],
    }
  },
})

export interface DragonHistory {
  instrument: Instrument
  /** All days on the list, the newest first. The evidence has only the latest of them. */
  days: Day[]
  evidence: DragonTigerEvidence
}

/**
 * When a stock was on the list in the last months, who traded it on one of these days, and what it has returned since. An
 * earlier date makes that time longer.
 */
export async function readDragonHistory(instrument: Instrument, reading: Reading, date?: string) {
  const { markets, turns, language } = reading
  if (instrument.assetClass !== 'cn-stock') throw new ToolRefusal('no_data')
  const query = { type: 'stock', id: instrument.displaySymbol, range: String(daysBack(date, markets.catalogue.day)) }
  const { data } = await markets.read((market, nowMs) => answerDragonHistory({ market, query, nowMs }, turns))
  const all = data.items as DragonBoardEntry[]
  // With a date that has no listing, told is undefined: the appearances are still given, but the
  // seats stay empty.
  const told = date ? all.find(({ asOf }) => asOf === date) : all[0]
  const newest = all.slice(0, MAX_APPEARANCES)
  // Keeps the told day among the 12 appearances by giving up the oldest of them. If it is the 20th
  // of 30 listings, the result is the newest 11 followed by that one, still newest first. It can
  // only be missing from newest when there are more than 12, so the length stays 12.
  const listings = told && !newest.includes(told) ? [...newest.slice(0, -1), told] : newest
  // Made once, outside the map, so that the bars are read a single time for all appearances.
  const returnsAfter = readReturns(instrument, reading)
  // Amounts are divided by WAN to fit amountUnit: 25,000,000 yuan becomes 2,500. The sums run over
  // the buy seats and the sell seats together, so what a buy seat sold counts as sold too.
  const evidence: DragonTigerEvidence = {
    id: reading.newEvidenceId(),
    kind: 'dragon_tiger',
    source: DATA_ROUTES.dragonHistory,
    quality: 'complete',
    windowFrom: data.range.from,
    windowTo: data.range.to,
    amountUnit: 'wan_yuan',
    appearances: listings.map((listing) => {
      const seats = [...listing.buySeats, ...listing.sellSeats]
      const sumOf = (side: 'buy' | 'sell') => seats.reduce((sum, seat) => sum + seat[side], 0) / WAN
      return {
        tradeDate: listing.asOf,
        reason: reasonText(listing, language),
        pctChange: numberOf(listing, 'pctChange'),
        buy: sumOf('buy'),
        sell: sumOf('sell'),
        net: sumOf('buy') - sumOf('sell'),
        turnoverRate: numberOf(listing, 'turnoverRate'),
        ...returnsAfter(dayOfDateKey(listing.asOf)),
      }
    }),
    seats: (['buy', 'sell'] as const).flatMap((side) =>
      (told?.[`${side}Seats`] ?? []).map((seat) => ({
        name: seat.exalter,
        side,
        buy: seat.buy / WAN,
        sell: seat.sell / WAN,
        net: seat.netBuy / WAN,
        isInstitution: seat.subject.entityType === 'institution',
        tradeDate: told!.asOf,
      })),
    ),
  }
  const title = sourceName('dragonTiger', language)
  // The evidence has a window instead of a single day, so the end of the window is passed as asOf
  // for the source.
  const blocks =
    listings.length > 0
      ? [
          tableBlock(historyTable(listings, language), {
            title: `${nameIn(instrument, language)} · ${title}`,
            sources: [sourceOf({ ...evidence, asOf: evidence.windowTo }, title, reading.retrievedAt)],
            language,
          }),
        ]
      : []
  return {
    data: { instrument, days: all.map(({ asOf }) => dayOfDateKey(asOf)), evidence } satisfies DragonHistory,
    evidence: [evidence],
    blocks,
  }
}

function daysBack(date: string | undefined, today: Day): number {
  // Counts both ends: a date 119 days before today gives 120. A date 10 days ago gives 11, which
  // is raised to 90, and nothing goes past MAX_DRAGON_RANGE_DAYS.
  const days = date ? today - dayOfDateKey(date) + 1 : 0
  return Math.min(Math.max(days, HISTORY_DAYS), MAX_DRAGON_RANGE_DAYS)
}

/** The returns of a stock in the trading days after one; null for those that are still to come. */
function readReturns(instrument: Instrument, { markets }: Reading) {
  // A bar still open is left out, or a running price would pass for a closing one. Adjusted prices
  // ('qfq') keep a split or dividend between two days from looking like a loss.
  const bars = markets.newestBars(instrument, '1d', HISTORY_DAYS, 'qfq').filter((bar) => markets.isClosed(bar))
  const days = bars.map(({ startMs }) => instrument.schedule.dayOfDailyBar(startMs))
  // days and bars share their index, so index + count steps over trading days, not calendar days.
  // A close of 10.00 on the day and 10.50 three bars later give a returnT3 of 5. A day older than
  // the bars read isn't found, and its three returns are null.
  return (day: Day) => {
    const index = days.indexOf(day)
    const after = (count: number) => {
      const later = index < 0 ? undefined : bars[index + count]
      return later ? 100 * (later.close / bars[index]!.close - 1) : null
    }
    return { returnT1: after(1), returnT3: after(3), returnT5: after(5) }
  }
}

function listingTable(listings: DragonBoardEntry[], { markets, language }: Reading): MarketTable {
  return {
    columns: [
      { key: 'instrument', label: 'instrument', form: 'instrument' },
      { key: 'change', label: 'change', form: 'change' },
      { key: 'net', label: 'netInflow', form: 'amount' },
      { key: 'turnover_rate', label: 'turnoverRate', form: 'percent' },
      { key: 'reason', label: 'reason', form: 'text' },
    ],
    rows: listings.map((listing) => [
      markets.catalogue.findBySymbol(listing.subject.subjectId),
      numberOf(listing, 'pctChange'),
      numberOf(listing, 'netBuy'),
      numberOf(listing, 'turnoverRate'),
      reasonText(listing, language),
    ]),
  }
}

function historyTable(listings: DragonBoardEntry[], language: Language): MarketTable {
  return {
    columns: [
      { key: 'date', label: 'date', form: 'date' },
      { key: 'change', label: 'change', form: 'change' },
      { key: 'net', label: 'netInflow', form: 'amount' },
      { key: 'reason', label: 'reason', form: 'text' },
    ],
    rows: listings.map((listing) => [
      listing.asOf,
      numberOf(listing, 'pctChange'),
      numberOf(listing, 'netBuy'),
      reasonText(listing, language),
    ]),
  }
}

/** The exchange words its reasons in simplified Chinese. All other readers are told what kind of reason it is. */
function reasonText({ reason }: DragonBoardEntry, language: Language): string {
  // A kind without a name of its own falls back to the exchange's words for the other languages
  // too.
  const name = DRAGON_REASON_NAMES[classifyDragonReason(reason.displayName)]
  return name && language !== 'zh-CN' ? DRAGON_TEXTS[language][name] : reason.displayName
}

/** A seat as the page calls it. */
export function seatText(name: string, language: Language): string {
  const { seatFund, seatInstitution, seatConnect } = DRAGON_TEXTS[language]
  const anonymous = { 'core-inst': seatFund, inst: seatInstitution, connect: seatConnect, quant: '', branch: '' }
  // A category with a common label hides the seat's own name behind it; the others pass on to the
  // shortened name.
  return anonymous[dragonSeatCategory(name)] || shortSeatName(name)
}

function numberOf({ metrics }: DragonItem, name: string): number | null {
  const value = metrics[name]
  return isFiniteNumber(value) ? value : null
}
