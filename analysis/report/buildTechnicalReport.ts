/*
 * Turns bars into one report of scores, levels, patterns and sentences. The indicators are
 * computed once and go, together with the bars, to the five scorers and the pattern search. Their
 * results and the levels are gathered as findings, from which the signals and the summary are
 * drawn as phrases, a key with its values, and put into words only at the end. Too few bars skip
 * all of this and get a report of neutral figures in the same shape.
 */
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { findSupportResistance, type PriceLevel, type SupportResistance } from './levels/findSupportResistance.ts'
import { histogramSupportResistance } from './levels/histogramSupportResistance.ts'
import { buildDetectorSeries, type DetectedPattern, type PatternType } from './patterns/DetectedPattern.ts'
import { PATTERN_REGISTRY, runPatternDetector } from './patterns/patternRegistry.ts'
import { patternNameKey, postProcessPatterns } from './patterns/settlePatterns.ts'
import { computeReportIndicators, type IndicatorFormulas } from './ReportIndicators.ts'
import { tell, type Phrase, type ReportWording } from './reportTexts.ts'
import { classifyMarketRegime, compositeScore, type Analyses } from './scores/marketRegime.ts'
import { scoreMaStructure } from './scores/scoreMaStructure.ts'
import { scoreMomentum } from './scores/scoreMomentum.ts'
import { scoreTrend, type TrendDirection } from './scores/scoreTrend.ts'
import { scoreVolatility } from './scores/scoreVolatility.ts'
import { NO_VOLUME_ANALYSIS, scoreVolume } from './scores/scoreVolume.ts'
import { volatilityContext } from './volatilityContext.ts'

/**
 * With exactly ten bars, the 20-bar and 60-bar series have no defined entry yet, so whatever reads
 * the indicators must cope with columns of NaN.
 */
const FEWEST_BARS = 10
/** A divergence is known five bars after its last extreme, and is news for a week after that. */
const RECENT_PATTERN_BARS = 10
/**
 * A share of the level, not of the price: a support of 100 is near below 102, a resistance of 100
 * above 98.
 */
const NEAR_LEVEL = 0.02
const MISSING_LEVEL = '—'

export type RiskLevel = 'low' | 'medium' | 'high'
/**
 * `strength` is the effective strength here, already lessened by the distance from the last close,
 * and not the field of the same name in `PriceLevel`.
 */
type ReportedLevel = Pick<PriceLevel, 'price' | 'tier' | 'priceMin' | 'priceMax'> & { strength: number }

export interface TechnicalReport extends Analyses {
  trend: TrendDirection
  /** The score of the trend. */
  trendStrength: number
  /** The nearest ones. Absent when the bars show none. */
  support?: number
  /**
   * It can be present while `resistanceLevels` is empty, because the histogram fallback fills this
   * field alone. The same goes for `support`.
   */
  resistance?: number
  /** The strongest first. */
  supportLevels: ReportedLevel[]
  /**
   * Ordered by strength, so the first entry need not be the nearest one, which is `resistance`.
   */
  resistanceLevels: ReportedLevel[]
  /** Oldest first. */
  patterns: DetectedPattern[]
  /**
   * Six sentences in a fixed order, followed by the first signal if there is one.
   */
  summary: string
  signals: string[]
  riskLevel: RiskLevel
  /** 0 to 100; 50 is neutral. */
  score: number
}

export interface ReportOptions extends ReportWording {
  formulas: IndicatorFormulas
  /** How many of the bars are closed. The others have only a part of their volume. By default all are. */
  closedCount?: number
  /** Those of the same bars, for a caller that needs them too. */
  levels?: SupportResistance
}

/**
 * Reads a chart as a technical analyst would: its trend, five scores, patterns, and support and resistance. It reads
 * nothing but its arguments, so page and service come to equal reports.
 */
export function buildTechnicalReport(bars: BarColumns, options: ReportOptions): TechnicalReport {
  const { formulas, closedCount = bars.length, translate, priceText } = options
  const wording = { translate, priceText }
  // This comes before any computing, and the code below relies on it: reading the last close needs
  // at least one bar.
  if (bars.length < FEWEST_BARS) return insufficientReport(wording)

  const indicators = computeReportIndicators(bars, formulas)
  const subject = { bars, closedCount, indicators, wording }
  const analyses: Analyses = {
    trendAnalysis: scoreTrend(subject),
    maAnalysis: scoreMaStructure(subject),
    momentumAnalysis: scoreMomentum(subject),
    volatilityAnalysis: scoreVolatility(subject),
    volumeAnalysis: scoreVolume(subject),
  }
  const { supports, resistances } = options.levels ?? findSupportResistance(bars)
  // The histogram is computed when either side is empty, but each side takes its value only if it
  // has no levels of its own. With a support at 95 and no resistance, 95 stays and just the
  // resistance comes from the histogram. If that has none either, the field stays undefined.
  const fallback = supports.length > 0 && resistances.length > 0 ? {} : histogramSupportResistance(bars)
  // Supports lie below the last close and resistances above it, so the highest support and the
  // lowest resistance are the nearest: of 90 and 95, 95 is taken. The checks on length are needed
  // because `Math.max` of nothing is -Infinity, which would pass for a level.
  const findings: Findings = {
    analyses,
    score: compositeScore(analyses, classifyMarketRegime(analyses)),
    riskLevel: judgeRisk(analyses),
    support: supports.length > 0 ? Math.max(...supports.map(({ price }) => price)) : fallback.support,
    resistance: resistances.length > 0 ? Math.min(...resistances.map(({ price }) => price)) : fallback.resistance,
    patterns: findPatterns(subject),
    price: bars.close[bars.length - 1]!,
    firstRecentBar: bars.length - RECENT_PATTERN_BARS,
  }
  // Told before the report is put together, since the summary ends with the first of them. The
  // order of the rules in `findSignals` thus decides which one that is.
  const signals = findSignals(findings).map((signal) => tell(wording, signal))
  // The sentences of the summary are joined without a separator, so any space between them has to
  // come from the texts of each language. `trimEnd` removes the one left over at the end.
  return {
    trend: analyses.trendAnalysis.direction,
    trendStrength: analyses.trendAnalysis.score,
    support: findings.support,
    resistance: findings.resistance,
    supportLevels: supports.map(reportLevel),
    resistanceLevels: resistances.map(reportLevel),
    patterns: findings.patterns,
    summary: [...summarize(findings).map((phrase) => tell(wording, phrase)), ...signals.slice(0, 1)].join('').trimEnd(),
    signals,
    riskLevel: findings.riskLevel,
    ...analyses,
    score: findings.score,
  }
}

/** What signals and summary are drawn from. */
interface Findings extends Pick<TechnicalReport, 'score' | 'riskLevel' | 'support' | 'resistance' | 'patterns'> {
  analyses: Analyses
  price: number
  /**
   * With 300 bars this is 290, so patterns at 290 to 299 are recent. With ten bars it is 0, and
   * every pattern is.
   */
  firstRecentBar: number
}

/**
 * Gathers the records of all detectors before settling them, so that they can be weighed against
 * each other. Names are looked up afterwards, from the records that settling leaves. A record
 * without a message uses its name as its description.
 */
function findPatterns({ bars, closedCount, indicators, wording }: Parameters<typeof scoreTrend>[0]): DetectedPattern[] {
  const context = volatilityContext(bars, indicators.atr)
  const series = buildDetectorSeries(bars, indicators, closedCount)
  const records = PATTERN_REGISTRY.flatMap((entry) => runPatternDetector(entry, series, context))
  return postProcessPatterns(records, series).map((record) => {
    const { patternId, type, strength, position, startPosition, message } = record
    const name = wording.translate(patternNameKey(record))
    return {
      patternId,
      name,
      type,
      strength,
      position,
      startPosition,
      description: message ? tell(wording, message) : name,
    }
  })
}

/**
 * Draws the signals from a table of rules. Each rule is judged on its own, so several can hold at
 * once, and their order in the table is the order in the report.
 */
function findSignals({ analyses, score, support, resistance, patterns, price, firstRecentBar }: Findings): Phrase[] {
  const { trendAnalysis, momentumAnalysis, volatilityAnalysis, volumeAnalysis } = analyses
  const { maAlignment, direction } = trendAnalysis
  const { macdSignal, macdDivergence } = momentumAnalysis
  const recent = patterns.filter(({ position }) => position >= firstRecentBar)
  const hasRecent = (id: string) => recent.some(({ patternId }) => patternId === id)
  const hasRecentType = (wanted: PatternType) => recent.some(({ type }) => type === wanted)
  // The second halves of the last two rules are negated on purpose. With no resistance,
  // `resistance - price` is NaN and its comparison false, so the negation is true and a near
  // support is still told; turning the operator round instead would silence it. A tie goes to the
  // support: at price 100 between 99 and 101, the first rule holds and the second does not.
  const rules: [holds: boolean, phrase: Phrase][] = [
    [score >= 70, { key: 'logicUi.engine.report.signalScoreBullish', values: { score } }],
    [score <= 30, { key: 'logicUi.engine.report.signalScoreBearish', values: { score } }],
    [maAlignment === 'bullish' && macdSignal === 'golden', { key: 'logicUi.engine.report.signalMaMacdBullish' }],
    [maAlignment === 'bearish' && macdSignal === 'death', { key: 'logicUi.engine.report.signalMaMacdBearish' }],
    [macdDivergence === 'bearish', { key: 'logicUi.engine.report.signalMacdTopDivergence' }],
    [macdDivergence === 'bullish', { key: 'logicUi.engine.report.signalMacdBottomDivergence' }],
    [hasRecent('rsi_bullish_divergence'), { key: 'logicUi.engine.report.signalRsiBullDivergence' }],
    [hasRecent('rsi_bearish_divergence'), { key: 'logicUi.engine.report.signalRsiBearDivergence' }],
    [hasRecent('macd_bullish_divergence'), { key: 'logicUi.engine.report.signalMacdHistBullDivergence' }],
    [hasRecent('macd_bearish_divergence'), { key: 'logicUi.engine.report.signalMacdHistBearDivergence' }],
    [volumeAnalysis.vpDivergence === 'bearish', { key: 'logicUi.engine.report.signalVolumePriceShrinkRise' }],
    [volatilityAnalysis.bollState === 'squeeze', { key: 'logicUi.engine.report.signalBollSqueeze' }],
    [hasRecentType('bullish') && direction === 'up', { key: 'logicUi.engine.report.signalTrendBullResonance' }],
    [hasRecentType('bearish') && direction === 'down', { key: 'logicUi.engine.report.signalTrendBearResonance' }],
    // Between two close levels, only the nearer one is told. Without a level, no comparison with it holds.
    [
      price < support! * (1 + NEAR_LEVEL) && !(resistance! - price < price - support!),
      { key: 'logicUi.engine.report.signalNearSupport', prices: { support: support! } },
    ],
    [
      price > resistance! * (1 - NEAR_LEVEL) && !(price - support! <= resistance! - price),
      { key: 'logicUi.engine.report.signalNearResistance', prices: { resistance: resistance! } },
    ],
  ]
  // Filtering has to come before any telling, because the phrase of a near-level rule that does
  // not hold may carry an undefined price.
  return rules.filter(([holds]) => holds).map(([, phrase]) => phrase)
}

/**
 * Phrases and not finished texts, because they are put as values into a sentence whose language is
 * known only when it is told.
 */
const TREND_LABELS: Record<TrendDirection, Phrase> = {
  up: { key: 'logicUi.engine.label.trendUp' },
  down: { key: 'logicUi.engine.label.trendDown' },
  sideways: { key: 'logicUi.engine.label.trendSideways' },
}
const RISK_LABELS: Record<RiskLevel, Phrase> = {
  low: { key: 'logicUi.engine.label.riskLow' },
  medium: { key: 'logicUi.engine.label.riskMid' },
  high: { key: 'logicUi.engine.label.riskHigh' },
}

function summarize({ analyses, score, riskLevel, support, resistance }: Findings): Phrase[] {
  const { trendAnalysis, maAnalysis, momentumAnalysis } = analyses
  // The bounds are those of the first two signals, so word and signal agree: 70 is bullish, 69 and
  // 31 are neutral, 30 is bearish.
  const sentiment: Phrase = {
    key:
      score >= 70
        ? 'logicUi.engine.label.sentimentBullish'
        : score <= 30
          ? 'logicUi.engine.label.sentimentBearish'
          : 'logicUi.engine.label.sentimentNeutral',
  }
  const trend = TREND_LABELS[trendAnalysis.direction]
  const rsi = { value: formatFixed(momentumAnalysis.rsiValue, 0), label: momentumAnalysis.rsiLabel }
  const position = { value: formatFixed(maAnalysis.bollPosition, 0), label: maAnalysis.bollLabel }
  // Known levels go into the sentence as prices, missing ones as plain values, so that no
  // placeholder stays unfilled. A support of 9.5 without a resistance gives the prices `support:
  // 9.5` and the values `resistance: '—'`.
  const levels = Object.entries({ support, resistance })
  const known = levels.filter((level): level is [string, number] => level[1] !== undefined)
  const missing = levels.filter(([, price]) => price === undefined).map(([name]) => [name, MISSING_LEVEL])
  return [
    { key: 'logicUi.engine.report.summaryScore', values: { score, label: sentiment } },
    { key: 'logicUi.engine.report.summaryTrend', values: { trend, maAlignment: trendAnalysis.maAlignmentLabel } },
    { key: 'logicUi.engine.report.summaryRsi', values: rsi },
    { key: 'logicUi.engine.report.summaryBoll', values: position },
    {
      key: 'logicUi.engine.report.summaryLevels',
      prices: Object.fromEntries(known),
      values: Object.fromEntries(missing) as Record<string, string>,
    },
    { key: 'logicUi.engine.report.summaryRisk', values: { risk: RISK_LABELS[riskLevel] } },
  ]
}

/**
 * One sign of unrest is enough for high, while low needs both figures to be calm. A ratio of 0.7
 * is low with a z-score of 0.4, medium with -1.2 and high with -2.
 */
function judgeRisk({ volatilityAnalysis: { atrRatio, zScore } }: Analyses): RiskLevel {
  if (atrRatio >= 1.5 || Math.abs(zScore) >= 2) return 'high'
  return atrRatio <= 0.8 && Math.abs(zScore) < 1 ? 'low' : 'medium'
}

function reportLevel({ price, effectiveStrength, tier, priceMin, priceMax }: PriceLevel): ReportedLevel {
  return { price, strength: effectiveStrength, tier, priceMin, priceMax }
}

/**
 * Gives every required field a neutral value, so that a reader needs no special case: scores of
 * 50, a volatility ratio of 1, a z-score of 0. The nearest levels are left out, as in a full
 * report that finds none.
 */
function insufficientReport(wording: ReportWording): TechnicalReport {
  const insufficient = wording.translate('logicUi.engine.label.insufficient')
  const unknown = wording.translate('logicUi.engine.label.unknown')
  return {
    trend: 'sideways',
    trendStrength: 0,
    supportLevels: [],
    resistanceLevels: [],
    patterns: [],
    summary: wording.translate('logicUi.engine.report.reportInsufficient'),
    signals: [],
    riskLevel: 'medium',
    trendAnalysis: {
      score: 50,
      direction: 'sideways',
      maAlignment: 'mixed',
      maAlignmentLabel: insufficient,
      priceVsMa: unknown,
      trendDays: 0,
      details: [],
    },
    maAnalysis: {
      score: 50,
      crosses: [],
      adhesion: 0,
      adhesionLabel: unknown,
      bollPosition: 50,
      bollLabel: unknown,
      details: [],
    },
    momentumAnalysis: {
      score: 50,
      rsiValue: 50,
      rsiLabel: unknown,
      macdSignal: 'none',
      macdHistTrend: 'flat',
      macdDivergence: 'none',
      kdjK: 50,
      kdjD: 50,
      kdjLabel: unknown,
      details: [],
    },
    volatilityAnalysis: {
      score: 50,
      bollWidth: 0,
      bollState: 'normal',
      atrValue: 0,
      atrRatio: 1,
      atrLabel: unknown,
      zScore: 0,
      zScoreLabel: unknown,
      details: [],
    },
    volumeAnalysis: {
      ...NO_VOLUME_ANALYSIS,
      consecutiveLabel: wording.translate('logicUi.engine.label.none'),
      details: [],
    },
    score: 50,
  }
}
