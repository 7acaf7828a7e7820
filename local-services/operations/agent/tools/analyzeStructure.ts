/*
 * Reads one instrument on several timeframes and condenses the reports into one piece of evidence
 * and a chart with the nearest levels drawn in. The run settles which timeframes to read, gathers
 * a report for each, then picks the primary one among those that have bars. Strength, levels,
 * events and the chart come from the primary timeframe alone, while rows, limits and resonance
 * cover all that were read. The order of STRUCTURE_INTERVALS carries through the map of reports
 * into the rows, and the split between shorter and longer timeframes rests on it.
 */
import { z } from 'zod'
import type { PriceLevel } from '#analysis/report/levels/findSupportResistance.ts'
import { drawKline } from '#local-services/operations/agent/blocks/drawKline.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import { priceText } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term } from '#local-services/operations/agent/wording/terms.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import {
  STRUCTURE_INTERVALS,
  type StructureAnalysisV2,
  type StructureInterval,
  type StructureResonance,
  type StructureTimeframe,
} from '#packages/core/agent/evidence/structureEvidence.ts'
import type { TrendDirection } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal, type Reading } from './AgentTool.ts'
import { chooseSeries, type ChosenSeries, instrumentIdArg, lastTradedUntil } from './chosenSeries.ts'
import { reportOn, type SeriesReport } from './reportOn.ts'

/**
 * Bounds both the argument and the final choice, since the primary timeframe may be added to a
 * list that is already full.
 */
const MAX_TIMEFRAMES = 5
const AVERAGE_PERIODS = [5, 10, 20, 60]
/**
 * Has to equal the largest of AVERAGE_PERIODS: a timeframe with at least this many bars counts as
 * ready, which promises that no average is missing.
 */
const LONGEST_AVERAGE = 60
/** The report sees no trend in fewer. */
const FEWEST_TREND_BARS = 20
const LEVELS_PER_SIDE = { support: 3, resistance: 2 }
/** Levels of two timeframes that lie so close, as a part of the price, are one. */
const SAME_LEVEL = 0.005
/**
 * Counted in bars of the primary timeframe: of 200 bars, patterns at position 190 or later are
 * told.
 */
const RECENT_BARS = 10
const MAX_EVENTS = 3

/** The lowest scores of the bands above "weak". */
const BANDS = [
  { from: 70, band: 'strong' },
  { from: 55, band: 'leaning_strong' },
  { from: 46, band: 'range' },
  { from: 31, band: 'leaning_weak' },
  { from: 0, band: 'weak' },
] as const

/** What makes a level, by the report's name for it. */
const SOURCES: Record<string, Texts> = {
  peakTrough: {
    'zh-CN': '前期高低点',
    'zh-TW': '前期高低點',
    en: 'earlier turns',
    ja: '過去の高値・安値',
    ko: '이전 고점·저점',
  },
  volumeProfile: {
    'zh-CN': '成交密集区',
    'zh-TW': '成交密集區',
    en: 'heavy trading',
    ja: '出来高の集中',
    ko: '거래 밀집 구간',
  },
  roundPrice: { 'zh-CN': '整数关口', 'zh-TW': '整數關卡', en: 'round price', ja: '節目の価格', ko: '라운드 가격' },
  fibonacci: { 'zh-CN': '斐波那契回撤', 'zh-TW': '費波那契回檔', en: 'Fibonacci', ja: 'フィボナッチ', ko: '피보나치' },
  movingAverage: { 'zh-CN': '均线', 'zh-TW': '均線', en: 'moving average', ja: '移動平均線', ko: '이동평균선' },
  recentExtreme: {
    'zh-CN': '近期高低点',
    'zh-TW': '近期高低點',
    en: 'recent extreme',
    ja: '直近の高値・安値',
    ko: '최근 고점·저점',
  },
}

/**
 * The timeframe and the bar count are both passed in for either text, though "unread" has no place
 * for the count.
 */
const LIMITS = {
  unread: {
    'zh-CN': '{timeframe}没有K线',
    'zh-TW': '{timeframe}沒有K棒',
    en: '{timeframe}: no bars',
    ja: '{timeframe}のデータなし',
    ko: '{timeframe}: 봉 없음',
  },
  limited: {
    'zh-CN': '{timeframe}只有 {bars} 根K线，长期均线不可用',
    'zh-TW': '{timeframe}只有 {bars} 根K棒，長期均線不可用',
    en: '{timeframe}: too few bars ({bars}) for the longer averages',
    ja: '{timeframe}は{bars}本のみで、長期の移動平均線は使えません',
    ko: '{timeframe}: 봉이 {bars}개뿐이라 장기 이동평균선을 쓸 수 없음',
  },
} satisfies Record<string, Texts>

const args = z.object({
  instrumentId: instrumentIdArg,
  timeframes: z.array(z.enum(STRUCTURE_INTERVALS)).min(1).max(MAX_TIMEFRAMES).optional(),
  primary: z.enum(STRUCTURE_INTERVALS).optional().describe('The timeframe whose strength and levels are told.'),
})

/**
 * What a run hands on as its data. The digest takes the evidence alone.
 */
export interface StructureReading {
  evidence: StructureAnalysisV2
  /**
   * Its interval is the primary one in use, which differs from the requested one when that has no
   * bars.
   */
  series: ChosenSeries
  /** Of the primary timeframe. */
  report: SeriesReport['report']
}

export const analyzeStructure = defineTool({
  purpose:
    'How an instrument stands on several timeframes at once: trend, strength, and the support and resistance around ' +
    'its price, with a chart of them.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  digest: ({ evidence }: StructureReading) => {
    // Only the digest renames the times. The evidence that the run returns keeps them as "time".
    return { ...evidence, asOf: withBarEnd(evidence.asOf), timeframes: evidence.timeframes.map(withBarEnd) }
  },
  async run({ instrumentId, timeframes, primary: wanted }: z.output<typeof args>, reading) {
    const { markets, language } = reading
    const chosen = chooseSeries({ instrumentId }, reading)
    // The chart's own interval counts only if it is one of STRUCTURE_INTERVALS; otherwise the
    // daily one stands in.
    const requested = wanted ?? STRUCTURE_INTERVALS.find((interval) => interval === chosen.interval) ?? '1d'
    // The requested timeframe goes last, so cutting from the front can't drop it. Five timeframes
    // plus a sixth as primary lose the first of the five. If the primary is already among them,
    // the set has at most five and nothing is cut.
    const selected = [...new Set([...(timeframes ?? neighboursOf(requested)), requested])].slice(-MAX_TIMEFRAMES)
    const reports = new Map<StructureInterval, SeriesReport>()
    // Going through the constant, not the selection, puts the reports in its order whatever order
    // the caller gave.
    for (const interval of STRUCTURE_INTERVALS.filter((one) => selected.includes(one))) {
      reports.set(interval, await reportOn({ ...chosen, interval }, reading))
      if (reading.turns.isOver) await reading.turns.next()
    }
    const readable = [...reports].filter(([, { bars }]) => bars.length > 0).map(([interval]) => interval)
    // When the requested timeframe is empty, the last readable one in order takes its place: with
    // 1w empty but 1d and 1mo filled, 1mo becomes primary. The evidence keeps both, as primary and
    // requestedPrimary.
    const primary = readable.includes(requested) ? requested : readable.at(-1)
    if (!primary) throw new ToolRefusal('no_bars')

    const series = { ...chosen, interval: primary }
    const { bars, report, levels } = reports.get(primary)!
    const last = bars.at(-1)!
    // Empty timeframes get a row too, which makes the quality partial and adds a limit.
    const rows = [...reports].map(([interval, one]) => describeTimeframe({ ...chosen, interval }, one, reading))
    // Resistances are reversed so that the farthest comes first. The list then runs in to the
    // price and out again through the supports.
    const nearest = [
      ...nearestOf(levels.resistances, LEVELS_PER_SIDE.resistance).toReversed(),
      ...nearestOf(levels.supports, LEVELS_PER_SIDE.support),
    ]
    // The band is the first whose lower bound the score reaches, so BANDS has to stay sorted from
    // high to low: 58 misses 70, reaches 55 and is "leaning_strong". The last bound of 0 catches
    // every score that isn't negative.
    const evidence: StructureAnalysisV2 = {
      id: reading.newEvidenceId(),
      kind: 'structure_analysis',
      rulesVersion: 2,
      source: DATA_ROUTES.bars,
      quality: rows.every(({ status }) => status === 'ready') ? 'complete' : 'partial',
      instrumentId: chosen.instrument.instrumentId,
      close: last.close,
      timeframeSet: { selected: [...reports.keys()], primary, requestedPrimary: requested },
      asOf: {
        time: lastTradedUntil(markets, chosen.instrument, primary, last),
        interval: primary,
        adjustment: chosen.adjustment,
        forming: !markets.isClosed(last),
      },
      limits: rows
        .filter(({ status }) => status !== 'ready')
        .map(({ interval, status, bars: count }) =>
          fillText(LIMITS[status === 'unread' ? 'unread' : 'limited'][language], {
            timeframe: timeframeName(interval, language),
            bars: count,
          }),
        ),
      strength:
        bars.length < FEWEST_TREND_BARS
          ? null
          : { score: report.score, band: BANDS.find(({ from }) => report.score >= from)!.band },
      timeframes: rows,
      resonance: resonanceOf(rows, primary),
      levels: nearest.map((level) => {
        // A level lies between two ticks. It is drawn where its text says.
        const price = Number(priceText(chosen.instrument, level.price))
        // The distance and the match with other timeframes are also worked out from the rounded
        // price.
        return describeLevel({ ...level, price }, last.close, primary, reports, language)
      }),
      events: report.patterns
        .filter(({ position }) => position >= bars.length - RECENT_BARS)
        .toReversed()
        .slice(0, MAX_EVENTS)
        .map(({ name, type }) => ({ text: name, direction: DIRECTIONS[type] })),
    }
    // The lines are built from the evidence's own levels, so the index in each field path points
    // at the level it draws.
    const kline = drawKline({
      series,
      bars,
      evidenceId: evidence.id,
      sources: [sourceOf(evidence, sourceName('bars', language), reading.retrievedAt)],
      language,
      lines: evidence.levels.map(({ kind, price }, i) => ({
        label: term(kind, language),
        price,
        tone: kind === 'support' ? 'plan' : 'target',
        field: `levels.${i}.price`,
      })),
    })
    const data: StructureReading = { evidence, series, report }
    return { data, evidence: [evidence], blocks: kline ? [kline] : [] }
  },
})

/** Under the name by which other readings tell it. */
function withBarEnd<Row extends { time: number }>({ time, ...others }: Row) {
  return { latestBarMs: time, ...others }
}

const DIRECTIONS = { bullish: 'up', bearish: 'down', neutral: 'sideways' } as const

/** The next shorter and the next longer one that traders look at. */
function neighboursOf(primary: StructureInterval): StructureInterval[] {
  const usual: StructureInterval[] = ['15m', '1h', '1d', '1w', '1mo']
  // Position in the constant stands for length, so an interval outside the usual list still finds
  // its neighbours.
  const order = (interval: StructureInterval) => STRUCTURE_INTERVALS.indexOf(interval)
  const shorter = usual.findLast((one) => order(one) < order(primary))
  const longer = usual.find((one) => order(one) > order(primary))
  // At either end one neighbour is missing: 15m gives only 15m and 1h, while 1d gives 1h, 1d and
  // 1w.
  return [shorter, primary, longer].filter((one) => one !== undefined)
}

function describeTimeframe(
  series: ChosenSeries,
  { bars, report }: SeriesReport,
  { markets }: Reading,
): StructureTimeframe {
  const { instrument, interval } = series
  const last = bars.at(-1)
  const closes = bars.map(({ close }) => close)
  // A period longer than the history is left out, so 30 bars give three averages, not four.
  const averages = AVERAGE_PERIODS.filter((period) => period <= closes.length).map(
    (period) => closes.slice(-period).reduce((sum, close) => sum + close, 0) / period,
  )
  // The start of the first trading window on the last day that opened. A last bar that ended by
  // then is stale, as it holds nothing of that day. Without a window the 0 makes no bar stale.
  const newestMs = instrument.schedule.windowsOf(instrument.schedule.lastOpenedDay(markets.endMs)).at(0)?.startMs ?? 0
  // With 20 to 59 bars a timeframe is limited, yet has a direction and an RSI. With none, the time
  // is 0 and both average counts are 0.
  return {
    interval: interval as StructureInterval,
    direction: closes.length < FEWEST_TREND_BARS ? 'unknown' : report.trend,
    status: closes.length === 0 ? 'unread' : closes.length < LONGEST_AVERAGE ? 'limited' : 'ready',
    forming: last !== undefined && !markets.isClosed(last),
    stale: last !== undefined && last.endMs <= newestMs,
    bars: closes.length,
    time: last ? lastTradedUntil(markets, instrument, interval, last) : 0,
    averagesBelow: averages.filter((average) => average < (last?.close ?? 0)).length,
    averages: averages.length,
    rsi: closes.length < FEWEST_TREND_BARS ? null : report.momentumAnalysis.rsiValue,
  }
}

/** Whether the timeframes agree, and if not, whether the longer ones differ from the shorter ones. */
function resonanceOf(rows: StructureTimeframe[], primary: StructureInterval): StructureResonance {
  // The checks build on each other: once the case of all unknown is gone, a shared direction is a
  // known one.
  const counts = { up: 0, sideways: 0, down: 0, unknown: 0 }
  for (const { direction } of rows) counts[direction]++
  const directions = rows.map(({ direction }) => direction)
  const [first] = directions
  if (counts.unknown === rows.length) return { code: 'unknown', counts }
  if (rows.length === 1) return { code: 'single', direction: first!, interval: primary, counts }
  if (directions.every((direction) => direction === first)) return { code: 'all', direction: first!, counts }
  // Always found, since equal directions have returned above, and at least 1, so neither group of
  // a split is empty.
  const change = directions.findIndex((direction) => direction !== first)
  const isSplit = directions.slice(change).every((direction) => direction === directions[change])
  // Up, up, down splits after the second row, but up, down, up changes twice and is mixed. One
  // unknown row also makes it mixed, so a group never bears an unknown direction.
  if (!isSplit || counts.unknown > 0) return { code: 'mixed', counts }
  const group = (members: StructureTimeframe[]): { intervals: StructureInterval[]; direction: TrendDirection } => ({
    intervals: members.map(({ interval }) => interval),
    direction: members[0]!.direction,
  })
  return { code: 'split', shorter: group(rows.slice(0, change)), longer: group(rows.slice(change)), counts }
}

function nearestOf(levels: PriceLevel[], count: number): PriceLevel[] {
  // Sorts a copy, because the report's own list is read again when levels are matched across
  // timeframes.
  return levels.toSorted((a, b) => a.distancePercent - b.distancePercent).slice(0, count)
}

/** They fill a row or a label, so the first one begins like a sentence. */
export function nameLevelSources(methods: readonly string[], language: Language): string[] {
  // A method without an entry in SOURCES is dropped before the capital is set, so the first name
  // that remains gets it.
  const names = methods.flatMap((method) => SOURCES[method]?.[language] ?? [])
  return names.map((name, i) => (i === 0 ? name.charAt(0).toUpperCase() + name.slice(1) : name))
}

function describeLevel(
  { price, type, methods }: PriceLevel,
  close: number,
  primary: StructureInterval,
  reports: ReadonlyMap<StructureInterval, SeriesReport>,
  language: Language,
): StructureAnalysisV2['levels'][number] {
  // Both sides are searched, since a support on one timeframe may be a resistance on another. For
  // a level at 100, one at 100.4 matches and one at 100.6 doesn't.
  const hasLevel = ({ levels }: SeriesReport) =>
    [...levels.supports, ...levels.resistances].some((other) => Math.abs(other.price / price - 1) < SAME_LEVEL)
  // The distance is signed: a level at 95 with a close of 100 gives -5. The primary timeframe is
  // listed without a match, as the level comes from it.
  return {
    kind: type,
    price,
    distancePct: 100 * (price / close - 1),
    sources: nameLevelSources(methods, language),
    intervals: [...reports]
      .filter(([interval, one]) => interval === primary || hasLevel(one))
      .map(([interval]) => interval),
  }
}
