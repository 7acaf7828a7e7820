/*
 * Reads the latest prices of up to 20 instruments and gives them as data, evidence and drawn
 * blocks. The instruments are first parted by the state of their session, because one piece of
 * evidence carries one session state. `quoteGroup` then reads the quotes of a group and works out
 * their changes under a shared evidence id, and `drawQuotes` makes a card of one instrument or a
 * table of several. The terms decide whether prices are raw or adjusted as on the chart, and they
 * pass unchanged from the arguments down to `latestQuote`.
 */
import { z } from 'zod'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import {
  bindTo,
  draftBlock,
  sourceOf,
  tableText,
  type BlockDraft,
} from '#local-services/operations/agent/blocks/draftBlock.ts'
import {
  changeText,
  countVolume,
  nameIn,
  priceText,
  volumeText,
} from '#local-services/operations/agent/wording/figures.ts'
import { tableBlock, type MarketColumn } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { sourceName, term, type Term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { QuoteRow } from '#packages/core/agent/evidenceChecks.ts'
import type { RealtimeQuoteEvidence, SessionState } from '#packages/core/agent/evidence/referenceEvidence.ts'
import { dateKeyOfDay, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import { formatMagnitude } from '#packages/core/numbers/magnitudes.ts'
import { deriveQuoteChange, usesSettlementBasis } from '#packages/core/quotes/quoteChange.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal, type Reading } from './AgentTool.ts'
import { chooseSeries } from './chosenSeries.ts'

const MAX_INSTRUMENTS = 20
/** A longer break within a day parts its night from its daytime hours. */
const LONGEST_MIDDAY_BREAK_MS = 3 * HOUR_MS

/**
 * One instrument's quote with what was derived from it. `session` and `evidenceId` are those of
 * its group, so the instruments of a group share both.
 */
export interface QuotedInstrument {
  instrument: Instrument
  quote: MarketQuote
  /** In the instrument's currency and in percent, from the price that its market measures changes by. */
  change: number | null
  changePercent: number | null
  session: SessionState
  evidenceId: string
}

/** Prices as the market has traded them, or as the bars of a chart have them, whose adjustment may change all of them. */
const PRICE_TERMS = ['traded', 'chart'] as const
type PriceTerms = (typeof PRICE_TERMS)[number]

const args = z.object({
  instrumentIds: z.array(z.string().max(191)).min(1).max(MAX_INSTRUMENTS).describe("The instruments' ids."),
  terms: z
    .enum(PRICE_TERMS)
    .optional()
    .describe(
      'Adjusted charts show other prices than those that were traded. "chart": to compare with bars, levels and ' +
        'drawings. "traded": to compare with holdings and alerts. Without it: "chart" in a replay, else "traded".',
    ),
})

export const readQuotes = defineTool({
  purpose: "The latest price of instruments, with the change, the day's open, high and low, volume and turnover.",
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  digest: (quoted: QuotedInstrument[]) => quoted.map(tellQuote),
  run({ instrumentIds, terms }: z.output<typeof args>, reading) {
    const { markets } = reading
    // Repeated ids count once and unknown ones drop out silently; the refusal below comes when
    // none is left.
    const instruments = [...new Set(instrumentIds)].flatMap((id) => markets.catalogue.find(id) ?? [])
    if (instruments.length === 0) throw new ToolRefusal('unknown_instrument')
    const sessions = new Map(instruments.map((instrument) => [instrument, sessionStateOf(instrument, markets.endMs)]))
    // Groups stand in the order in which their states first appear, so the data may leave the
    // order of the ids: A trading, B closed and C trading come out as A, C, B.
    const groups = [...new Set(sessions.values())].map((session) => {
      const members = instruments.filter((instrument) => sessions.get(instrument) === session)
      return quoteGroup(session, members, { reading, terms })
    })
    return {
      data: groups.flatMap(({ quoted }) => quoted),
      evidence: groups.map(({ evidence }) => evidence),
      blocks: groups.flatMap((group) => drawQuotes(group, reading.language)),
    }
  },
})

/** Beside what the evidence holds, the head of a chart shows the change in money. The volume stands in the table below. */
function tellQuote({ instrument, quote, change, changePercent, session }: QuotedInstrument): object {
  // Which of the two former prices is told depends on the instrument, so that the change stands
  // beside the price it is measured from.
  const { last, open, high, low, previousClose, previousSettlement, asOfMs } = quote
  return {
    instrumentId: instrument.instrumentId,
    session,
    asOfMs,
    currency: instrument.currency,
    last,
    change,
    changePercent,
    ...(usesSettlementBasis(instrument) ? { previousSettlement } : { previousClose }),
    open,
    high,
    low,
  }
}

/** The markets that are in the same part of their day. */
interface QuoteGroup {
  evidence: RealtimeQuoteEvidence
  quoted: QuotedInstrument[]
}

/** In a replay, the prices of its time would stand beside bars in those of today. */
export function adjustmentOfPrices(
  { instrumentId }: Instrument,
  reading: Reading,
  terms: PriceTerms = reading.request.context?.replayCutoffMs === undefined ? 'traded' : 'chart',
): Adjustment {
  // For the chart, the series is chosen without an interval, since its adjustment is what is
  // wanted here.
  return terms === 'chart' ? chooseSeries({ instrumentId }, reading).adjustment : 'raw'
}

/**
 * Without terms the default of `adjustmentOfPrices` applies, since an undefined argument triggers
 * it: raw prices now, the chart's adjustment in a replay.
 */
export function latestQuote(instrument: Instrument, reading: Reading, terms?: PriceTerms): MarketQuote {
  return reading.markets.quoteIn(instrument, adjustmentOfPrices(instrument, reading, terms))
}

function quoteGroup(
  sessionState: SessionState,
  instruments: Instrument[],
  { reading, terms }: { reading: Reading; terms: PriceTerms | undefined },
): QuoteGroup {
  const { markets, language, retrievedAt } = reading
  // Drawn once before the loop, because the evidence and its quotes must carry the same id.
  const id = reading.newEvidenceId()
  const quoted = instruments.map((instrument): QuotedInstrument => {
    const quote = latestQuote(instrument, reading, terms)
    const { last: price, previousClose, previousSettlement } = quote
    const { instrumentId } = instrument
    // Both former prices go in together with the instrument's id, as the basis of the change
    // differs between instruments.
    const measured = deriveQuoteChange({ instrumentId, price, preClose: previousClose, previousSettlement })
    const { change, changePercent } = measured
    return { instrument, quote, change, changePercent, session: sessionState, evidenceId: id }
  })
  const evidence: RealtimeQuoteEvidence = {
    id,
    kind: 'realtime_quote',
    source: DATA_ROUTES.quotes,
    quality: 'complete',
    retrievedAt,
    sessionState,
    quotes: quoted.map((one) => toRow(one, markets.catalogue.day, language)),
  }
  return { evidence, quoted }
}

function toRow({ instrument, quote, changePercent }: QuotedInstrument, day: number, language: Language): QuoteRow {
  const { last, open, high, low, asOfMs, volume } = quote
  // Where there is no central volume, the amount becomes null and the unit is left out.
  const isCounted = !hasNoCentralizedVolume({ symbolCode: instrument.displaySymbol })
  // The unit decides the wording below: 'shares' gives 'share', another counted unit gives
  // 'contract' for futures and 'lot' for the rest, and 'none' gives no unit.
  const { unit, amount } = countVolume(instrument, volume)
  return withoutUndefined<QuoteRow>({
    instrumentId: instrument.instrumentId,
    name: nameIn(instrument, language),
    // Nothing is traded in a suspended share, so its price is the last one known.
    state: statusOn(instrument, day) === 'active' ? 'ready' : 'stale',
    asOfMs,
    last,
    changePct: changePercent,
    open,
    high,
    low,
    volume: isCounted ? amount : null,
    volumeUnit:
      unit === 'none' || !isCounted ? undefined : unit === 'shares' ? 'share' : instrument.futures ? 'contract' : 'lot',
    currency: instrument.currency,
  })
}

function drawQuotes({ evidence, quoted }: QuoteGroup, language: Language): BlockDraft {
  // The trading day comes from each instrument's own schedule. Quotes of one day give the source
  // that date; with two days in the group no single date holds for all of them, so it stays
  // undefined.
  const days = new Set(quoted.map(({ instrument, quote }) => instrument.schedule.tradingDayOf(quote.asOfMs)))
  // A suspended share has the price of an older day.
  const asOf = days.size === 1 ? dateKeyOfDay([...days][0]!) : undefined
  const sources = [sourceOf({ ...evidence, asOf }, sourceName('quotes', language), evidence.retrievedAt)]
  // Groups are made from the states of the instruments, so none is empty and a table has at least
  // two rows.
  return quoted.length === 1
    ? drawQuoteCard(quoted[0]!, evidence.sessionState, sources, language)
    : drawQuoteTable(quoted, sources, language)
}

/**
 * The card is written twice from one quote: as fields bound to the evidence for the page, and as
 * plain text with a label and a figure in each row.
 */
function drawQuoteCard(
  { instrument, quote, change, changePercent, evidenceId }: QuotedInstrument,
  session: SessionState,
  sources: BlockDraft['sources'],
  language: Language,
): BlockDraft {
  const bound = bindTo(evidenceId)
  const { last, open, high, low, previousClose, previousSettlement, volume, turnover, asOfMs } = quote
  const isCounted = !hasNoCentralizedVolume({ symbolCode: instrument.displaySymbol })
  // A missing price shows as a dash, since a zero would read as a price.
  const price = (value: number | null) => (value === null ? '—' : priceText(instrument, value))
  // Volume and turnover turn into dashes together where the instrument has no central volume, just
  // as they turn null in the data below.
  const figures: [Term, string][] = [
    ['last', price(last)],
    ['change', changePercent === null ? '—' : changeText(changePercent)],
    ['open', price(open)],
    ['high', price(high)],
    ['low', price(low)],
    ['volume', isCounted ? volumeText(instrument, volume, language) : '—'],
    ['turnover', isCounted ? formatMagnitude(turnover, language) : '—'],
  ]
  const name = nameIn(instrument, language)
  return draftBlock({
    type: 'quote_card',
    title: name,
    sources,
    components: [{ component: 'QuoteCard', data: { path: '/quote' } }],
    data: {
      quote: {
        instrumentId: instrument.instrumentId,
        name,
        at: new Date(asOfMs).toISOString(),
        session,
        delayed: false,
        last: bound(last, 'last'),
        change: bound(change, 'change'),
        changePct: bound(changePercent, 'changePct'),
        open: bound(open, 'open'),
        high: bound(high, 'high'),
        low: bound(low, 'low'),
        // What the change is measured against. The page names it by its field.
        prevClose: usesSettlementBasis(instrument)
          ? bound(previousSettlement, 'prevSettlement')
          : bound(previousClose, 'prevClose'),
        volume: bound(isCounted ? countVolume(instrument, volume).amount : null, 'volume'),
        amount: bound(isCounted ? turnover : null, 'amount'),
      },
    },
    text: tableText(
      [name, instrument.displaySymbol],
      figures.map(([label, value]) => [term(label, language), value]),
    ),
  })
}

/**
 * The columns fix the order of the cells: `drawQuoteTable` builds its rows as plain arrays in this
 * same order, so a change here needs one there.
 */
const QUOTE_COLUMNS: MarketColumn[] = [
  { key: 'instrument', label: 'instrument', form: 'instrument' },
  { key: 'last', label: 'last', form: 'price' },
  { key: 'change', label: 'change', form: 'change' },
  { key: 'turnover', label: 'turnover', form: 'amount' },
]

function drawQuoteTable(quoted: QuotedInstrument[], sources: BlockDraft['sources'], language: Language): BlockDraft {
  // The change column takes the percentage, not the amount of money.
  const rows = quoted.map(({ instrument, quote: { last, turnover }, changePercent }) => [
    instrument,
    last,
    changePercent,
    turnover,
  ])
  return tableBlock({ columns: QUOTE_COLUMNS, rows }, { title: sourceName('quotes', language), sources, language })
}

/**
 * Finds the part of the trading day that a moment falls in. It relies on the windows of the day
 * being in the order of time.
 */
export function sessionStateOf({ schedule }: Instrument, nowMs: number): SessionState {
  const windows = schedule.windowsOf(schedule.tradingDayOf(nowMs))
  if (windows.length === 0) return 'non_trading_day'
  // The first window that hasn't ended yet. The end is exclusive: at the very millisecond of a
  // close the window counts as over.
  const next = windows.findIndex(({ endMs }) => nowMs < endMs)
  if (next < 0) return 'closed'
  if (windows[next]!.startMs <= nowMs) return 'trading'
  // Before the first window there is no break to measure, so Infinity makes it 'pre_open'. A pause
  // from 11:30 to 13:00 is 1.5 hours and gives 'midday_break'; one from 02:30 to 09:00 is 6.5
  // hours and gives 'pre_open'. Exactly 3 hours still counts as midday.
  const breakMs = next === 0 ? Infinity : windows[next]!.startMs - windows[next - 1]!.endMs
  return breakMs > LONGEST_MIDDAY_BREAK_MS ? 'pre_open' : 'midday_break'
}
