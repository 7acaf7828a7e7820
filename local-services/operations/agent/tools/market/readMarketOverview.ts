/*
 * Sums up one stock market: rising, falling and unchanged shares, limit counts for A-shares,
 * turnover, and the leaders at both ends. One set of quotes feeds all the share counts; only the
 * price limits and the index are read separately. The breadth is counted first, the evidence is
 * made from it, and the evidence id is added last, which is why the helpers work on a breadth
 * without that id.
 */
import { z } from 'zod'
import { quoteShares, type QuotedShare } from '#local-services/data/overview/readStockMarket.ts'
import { BOARD_MARKETS, type BoardMarket } from '#local-services/market/catalogue/boards.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import {
  bindTo,
  draftBlock,
  sourceOf,
  tableText,
  type BlockDraft,
} from '#local-services/operations/agent/blocks/draftBlock.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { sourceName, term, type Term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { ReferenceEvidence } from '#packages/core/agent/evidence/referenceEvidence.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude } from '#packages/core/numbers/magnitudes.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { describeReference } from './describeReference.ts'

const TITLES: Record<BoardMarket, Texts> = {
  CN: {
    'zh-CN': 'A股市场概况',
    'zh-TW': 'A股市場概況',
    en: 'A-share market',
    ja: '中国A株市場の概況',
    ko: '중국 A주 시장 개요',
  },
  HK: {
    'zh-CN': '港股市场概况',
    'zh-TW': '港股市場概況',
    en: 'Hong Kong market',
    ja: '香港市場の概況',
    ko: '홍콩 시장 개요',
  },
  US: { 'zh-CN': '美股市场概况', 'zh-TW': '美股市場概況', en: 'US market', ja: '米国市場の概況', ko: '미국 시장 개요' },
}

export interface MarketBreadth {
  market: BoardMarket
  /** The change of the market's index on the day, in percent. */
  indexChangePct: number
  up: number
  down: number
  flat: number
  /** Only A-shares have price limits. */
  limitUp: number | null
  limitDown: number | null
  turnover: number
  asOfMs: number
  /** The shares with the largest gains and the largest losses. */
  gainers: QuotedShare[]
  losers: QuotedShare[]
  evidenceId: string
}

/** The index that stands for its market. */
export const INDICES: Record<BoardMarket, string> = { CN: '000300.SH', HK: 'HSI', US: 'SPX' }

const NAMED_SHARES = 3
export const MAX_NAMED_SHARES = 30

const args = z.object({
  market: z.enum(BOARD_MARKETS).optional().describe("Without it: the market of the chart's instrument."),
  leaders: z
    .number()
    .int()
    .min(1)
    .max(MAX_NAMED_SHARES)
    .optional()
    .describe('How many gainers and losers. 3 unless given.'),
})

export const readMarketOverview = defineTool({
  purpose: 'How many shares of a stock market are up and down, how many are at their price limits, and the turnover.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ market: wanted, leaders = NAMED_SHARES }: z.output<typeof args>, reading) {
    const { language } = reading
    const market = wanted ?? marketOfChart(reading)
    const shares = await quoteMarket(market, reading)
    const breadth = countBreadth(market, shares, { reading, leaders })
    // shares[0]! holds because quoteMarket refuses an empty market. The day is the one that the
    // first share's schedule gives for the latest quote time. The section carries metrics only,
    // hence no rows or columns.
    const evidence = describeReference(
      {
        topic: 'market_overview',
        title: TITLES[market][language],
        source: DATA_ROUTES.marketOverview,
        day: shares[0]!.share.schedule.lastOpenedDay(breadth.asOfMs),
        asOfMs: breadth.asOfMs,
        sections: [
          { id: 'breadth', title: '', totalRows: 0, columns: [], rows: [], metrics: metricsOf(breadth, language) },
        ],
      },
      reading,
    )
    return {
      data: { ...breadth, evidenceId: evidence.id },
      evidence: [evidence],
      blocks: [drawBreadth(breadth, evidence, language)],
    }
  },
})

/** The trading days of the market that a question without a chart is about. */
export const OWN_DAYS = tradingScheduleOf({ market: OWN_MARKET === 'CN' ? 'SH' : OWN_MARKET })

/** The market of the chart's share, index, fund or future, or the edition's own. */
export function marketOfChart({ request: { context }, markets }: Reading): BoardMarket {
  return marketOf(context ? markets.catalogue.find(context.instrumentId) : undefined)
}

export function marketOf(instrument: Instrument | undefined): BoardMarket {
  // The prefix takes the dash along: 'cn-stock' starts with 'cn-' and gives CN. No instrument, or
  // one whose class has none of these prefixes, gives the edition's own market.
  return BOARD_MARKETS.find((market) => instrument?.assetClass.startsWith(`${market.toLowerCase()}-`)) ?? OWN_MARKET
}

/** Every share of a market that is not suspended, with its quote. */
export async function quoteMarket(market: BoardMarket, { markets, turns }: Reading): Promise<QuotedShare[]> {
  const shares = await turns.run(markets.read((simulated, nowMs) => quoteShares(simulated, market, nowMs)))
  // Callers may rely on at least one share: without any, there would be no latest quote time to
  // date the answer by.
  if (shares.length === 0) throw new ToolRefusal('no_bars')
  return shares
}

function countBreadth(
  market: BoardMarket,
  shares: QuotedShare[],
  { reading: { markets }, leaders }: { reading: Reading; leaders: number },
): Omit<MarketBreadth, 'evidenceId'> {
  const count = (matches: (share: QuotedShare) => boolean) => shares.filter(matches).length
  // Read share by share. A share without limits gives undefined, which no price equals, so it
  // isn't counted as being at one.
  const limitsOf = ({ share }: QuotedShare) => markets.read((simulated, nowMs) => simulated.limits(share, nowMs))
  const hasLimits = market === 'CN'
  // Sorts a copy, so shares keeps its order. Leaders are cut off first and filtered by sign after,
  // so a list may be shorter than asked, but no share stands in both. With 3 leaders and changes
  // of 2, 0.5, -1 and -3, the gainers are 2 and 0.5, and the losers -3 and -1.
  const byChange = shares.toSorted((a, b) => b.changePct - a.changePct)
  // For limits, null says that the market has none, unlike a 0, and makes the figure drop out
  // later. asOfMs is the latest quote of all shares.
  return {
    gainers: byChange.slice(0, leaders).filter(({ changePct }) => changePct > 0),
    losers: byChange
      .slice(-leaders)
      .reverse()
      .filter(({ changePct }) => changePct < 0),
    market,
    indexChangePct: indexChangeOf(market, markets),
    up: count(({ quote }) => quote.last > quote.previousClose),
    down: count(({ quote }) => quote.last < quote.previousClose),
    flat: count(({ quote }) => quote.last === quote.previousClose),
    limitUp: hasLimits ? count((share) => share.price === limitsOf(share)?.up) : null,
    limitDown: hasLimits ? count((share) => share.price === limitsOf(share)?.down) : null,
    turnover: shares.reduce((sum, { turnover }) => sum + turnover, 0),
    asOfMs: Math.max(...shares.map(({ quote }) => quote.asOfMs)),
  }
}

function indexChangeOf(market: BoardMarket, markets: MarketMoment): number {
  // The index must be in the catalogue, which the ! takes for granted. A last price of 4040 after
  // a close of 4000 gives 1, in percent.
  const index = markets.catalogue.findBySymbol(INDICES[market])!
  const { last, previousClose } = markets.read((simulated, nowMs) => simulated.quote(index, nowMs))
  return (last / previousClose - 1) * 100
}

/**
 * Sets which figures are shown, and in what order, for the evidence, the text and the grid alike.
 * The first name is both the field of the breadth and the key of its metric; the second is the
 * term for its label.
 */
const FIGURES = [
  ['up', 'rising'],
  ['flat', 'unchanged'],
  ['down', 'falling'],
  ['limitUp', 'limitUp'],
  ['limitDown', 'limitDown'],
  ['turnover', 'turnover'],
] as const satisfies [Exclude<keyof MarketBreadth, 'gainers' | 'losers' | 'indexChangePct'>, Term][]

function metricsOf(breadth: Omit<MarketBreadth, 'evidenceId'>, language: Language) {
  // Leaves out null figures, so the evidence for Hong Kong and the US has four metrics, and that
  // for A-shares six.
  return FIGURES.filter(([field]) => breadth[field] !== null).map(([field, label]) => ({
    key: field,
    label: term(label, language),
    value: breadth[field],
    unit: '',
  }))
}

function drawBreadth(
  breadth: Omit<MarketBreadth, 'evidenceId'>,
  evidence: ReferenceEvidence,
  language: Language,
): BlockDraft {
  // Ties a shown value to the evidence by metric key. The second argument must therefore be a key
  // that metricsOf writes: the amount slot, for one, is bound to 'turnover'.
  const bound = bindTo(evidence.id)
  const { market, up, down, flat, limitUp, limitDown, turnover, asOfMs } = breadth
  // The same filter as in metricsOf, so that what is shown has its metric in the evidence. It also
  // makes breadth[field]! below hold.
  const shown = FIGURES.filter(([field]) => breadth[field] !== null)
  const content = {
    title: evidence.title,
    sources: [sourceOf(evidence, sourceName('market', language), evidence.retrievedAt)],
    text: tableText(
      shown.map(([, label]) => term(label, language)),
      [
        shown.map(([field]) =>
          field === 'turnover' ? formatMagnitude(turnover, language) : formatCount(breadth[field]!),
        ),
      ],
    ),
  }
  // Must agree with hasLimits in countBreadth: the breadth bar takes both limit counts, which are
  // null for the other markets.
  if (market !== 'CN') {
    const metrics = shown.map(([field, label]) => ({
      label: term(label, language),
      value: bound(breadth[field], field),
      format: { style: field === 'turnover' ? ('amount' as const) : ('count' as const) },
    }))
    return draftBlock({
      ...content,
      type: 'metric_grid',
      components: [{ component: 'MetricGrid', data: { path: '/metrics' } }],
      data: { metrics: { metrics } },
    })
  }
  return draftBlock({
    ...content,
    type: 'breadth',
    components: [{ component: 'BreadthBar', data: { path: '/breadth' } }],
    data: {
      breadth: {
        scope: 'a_share_all',
        asOf: new Date(asOfMs).toISOString(),
        up: bound(up, 'up'),
        down: bound(down, 'down'),
        flat: bound(flat, 'flat'),
        limitUp: bound(limitUp, 'limitUp'),
        limitDown: bound(limitDown, 'limitDown'),
        amount: bound(turnover, 'turnover'),
      },
    },
  })
}
