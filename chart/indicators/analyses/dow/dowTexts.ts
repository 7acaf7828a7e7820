// The lines of Dow theory's legend and tooltips.
import type { MessageParams } from '#app/i18n/catalog/lookupMessage.ts'
import { t } from '#app/i18n/i18n.ts'
import { headedLines, type TooltipLine } from '#chart/indicators/analyses/tooltip.ts'
import {
  resolveDowAnalysisBars,
  type DowTheoryColors,
  type DowTheoryParams,
} from '#packages/core/analysis/dowTheoryParams.ts'
import type {
  DowIndexConfirmation,
  DowPattern123,
  DowPattern2B,
  DowSwingPoint,
  DowTheoryResult,
  DowTrend,
  DowTrendLine,
  DowVolumeConfirmation,
} from '#packages/core/analysis/DowTheoryResult.ts'
import { patternColor } from './dowColors.ts'

type PriceText = (price: number) => string

export const VOLUME_LOOKS = {
  confirm: { color: '#10b981', sign: '✓', title: 'volumeConfirm', description: 'volumeConfirmDesc' },
  diverge: { color: '#ee6570', sign: '✗', title: 'volumeDiverge', description: 'volumeDivergeDesc' },
  neutral: { color: '#94a3b8', sign: '—', title: 'volumeNeutralTitle', description: 'volumeNeutralDesc' },
}

/**
 * There is no entry for the status `unavailable`, so `formatIndexConfirmation` has to return
 * before it looks a status up here.
 */
const INDEX_TEXTS = { confirmed: 'indexConfirmed', diverge: 'indexDiverge', neutral: 'indexNeutral' }
/**
 * Each value serves twice in the legend: as the name of a message and as a key of
 * `DowTheoryColors`. Renaming one means changing both places.
 */
const STAGES = {
  accumulation: 'stageAccumulation',
  participation: 'stageParticipation',
  excess: 'stageExcess',
} as const
/**
 * Inclusive lower bounds for the size of a correlation, whatever its sign. Below `medium` it
 * counts as weak.
 */
const CORRELATION = { strong: 0.7, medium: 0.4 }

/**
 * Takes names relative to the Dow section of the messages. Many names are assembled from parts at
 * run time, so a search for the full key may not find where it is used.
 */
const say = (name: string, params?: MessageParams) => t(`indicatorsUi.dow.${name}`, params)

/** The legend names the latest pattern of each kind, and the stage of the latest primary trend. */
export function buildDowLegendLines(
  result: DowTheoryResult,
  params: DowTheoryParams,
  colors: DowTheoryColors,
): TooltipLine[] {
  const { currentState: state, indexConfirmation } = result
  // A choppy trend has no direction, so its line carries no colour of its own.
  const trendColors = { up: colors.bullishPattern, down: colors.bearishPattern, choppy: undefined }
  const trendLine = (name: string, trend: DowTrend, more?: MessageParams) => ({
    text: say(name, { trend: say(`trend.${trend}`), ...more }),
    color: trendColors[trend],
  })
  // `at(-1)` gives undefined for an empty list, which leads to the "None" texts below. The stages
  // may be missing altogether, and then their line is dropped.
  const [last123, last2b, stage] = [result.patterns123.at(-1), result.patterns2b.at(-1), result.primaryStages?.at(-1)]
  // Optional lines are written as `condition && line`, and `headedLines` drops the false and
  // undefined ones. The primary trend is named only if there is a swing point. A stage's
  // confidence is a share shown as a whole percentage: 0.734 becomes 73.
  return headedLines([
    t('chartUi.advancedIndicators.dowTheoryName'),
    result.swingPoints.length === 0
      ? say('legendPrimaryNone')
      : trendLine('legendPrimaryLine', state.primaryTrend, {
          bars: state.trendDurationBars,
          unit: t('indicatorsUi.units.bars'),
        }),
    result.analysisWindowClamped && say('legendWindowLine', { max: resolveDowAnalysisBars(params.maxAnalysisBars) }),
    params.showSecondary && trendLine('legendSecondaryLine', state.secondaryTrend),
    params.showMinor && trendLine('legendMinorLine', state.minorTrend),
    say('legendVolumeLine', { label: say(`volumeState.${state.volumeConfirmation}`) }),
    last123
      ? { text: say('legend123Line', { label: patternSummary(last123) }), color: patternColor(colors, last123) }
      : say('legend123None'),
    last2b
      ? { text: say('legend2bLine', { label: patternSummary(last2b) }), color: patternColor(colors, last2b) }
      : say('legend2bNone'),
    indexConfirmation && say('legendIndexLine', { label: formatIndexConfirmation(indexConfirmation) }),
    stage && {
      text: say('legendStageLine', { stage: say(STAGES[stage.stage]), pct: Math.round(stage.confidence * 100) }),
      color: colors[STAGES[stage.stage]],
    },
    say('legendHoverHint'),
  ])
}

/**
 * Joins the message name from kind and status: a confirmed bearish pattern gives
 * `t123TopConfirmed`. A status other than `confirmed` counts as forming.
 */
export function pattern123Title({ kind, status }: DowPattern123): string {
  return say(`t123${kind === 'bearish' ? 'Top' : 'Bottom'}${status === 'confirmed' ? 'Confirmed' : 'Forming'}`)
}

export function buildPattern123Tooltip(pattern: DowPattern123, color: string, priceText: PriceText): TooltipLine[] {
  const isBearish = pattern.kind === 'bearish'
  // The first two steps are listed in any case. The third reads as done or awaited by whether
  // `point3` exists, not by the pattern's status.
  const steps = ['Step1', 'Step2', pattern.point3 ? 'Step3Done' : 'Step3Wait']
  // The key price is that of the third point, or of the second as long as the third is missing.
  return headedLines(
    [
      `${say(isBearish ? 't123TopTitle' : 't123BottomTitle')} · ${statusText(pattern)}`,
      ...steps.map((step) => say(`t123${isBearish ? 'Bear' : 'Bull'}${step}`)),
      say('keyPriceLine', { price: priceText((pattern.point3 ?? pattern.point2).price) }),
    ],
    color,
  )
}

export function buildPattern2BTooltip(pattern: DowPattern2B, color: string, priceText: PriceText): TooltipLine[] {
  // The words complete the message names. A bearish pattern first broke the prior high and needs
  // the prior low broken: `brokePriorHighLine`, then `thenBrokePriorLowLine` if confirmed or
  // `awaitBrokePriorLow` if not. A bullish one mirrors this.
  const [title, broken, awaited] = pattern.kind === 'bearish' ? ['Top', 'High', 'Low'] : ['Bottom', 'Low', 'High']
  // Compared with undefined rather than tested for truth, so that a price of 0 is still formatted.
  // The dash can show only in a confirmed pattern, as the awaiting text takes no price.
  const price = pattern.confirmPrice === undefined ? '-' : priceText(pattern.confirmPrice)
  return headedLines(
    [
      `${say(`t2b${title}Title`)} · ${statusText(pattern)}`,
      say(`brokePrior${broken}Line`, { price: priceText(pattern.priorExtremePrice) }),
      pattern.status === 'confirmed'
        ? say(`thenBrokePrior${awaited}Line`, { price })
        : say(`awaitBrokePrior${awaited}`),
      say('sperandeoNote'),
    ],
    color,
  )
}

export function buildSwingTooltip(swing: DowSwingPoint, color: string, priceText: PriceText): TooltipLine[] {
  const { label, provisional } = swing
  // A provisional swing differs in two places: its title, and a warning as the last line. The
  // swing's label completes two message names, so a new label needs both texts.
  return headedLines(
    [
      say(provisional ? 'swingTitleProvisionalLine' : 'swingTitleLine', { label, desc: say(`swing${label}`) }),
      say(`semantic${label}`),
      say('swingLevelPriceLine', { level: say(`level.${swing.level}`), price: priceText(swing.price) }),
      provisional && say('swingProvisionalWarn'),
    ],
    color,
  )
}

export function buildVolumeTooltip({ status, volumeRatio }: DowVolumeConfirmation): TooltipLine[] {
  // The status alone decides title, description and heading colour. The ratio is only printed,
  // with two decimals: 1.5 becomes 1.50.
  const { title, description, color } = VOLUME_LOOKS[status]
  return headedLines([say(title), say(description), say('volumeRatioLine', { ratio: volumeRatio.toFixed(2) })], color)
}

export function buildTrendLineTooltip(line: DowTrendLine, color: string, priceText: PriceText): TooltipLine[] {
  // Also the stem of the description's name, as in `trendlineUpDesc`.
  const name = line.direction === 'ascending' ? 'trendlineUp' : 'trendlineDown'
  // The title follows `isActive`, while the line with the break price depends on `brokenAt` alone.
  return headedLines(
    [
      `${say(name)} · ${say(line.isActive ? 'trendlineActive' : 'trendlineBroken')}`,
      say(`${name}Desc`),
      say('trendlinePointsLine', { p1: priceText(line.p1.price), p2: priceText(line.p2.price) }),
      line.brokenAt && say('trendlineBrokenLine', { price: priceText(line.brokenAt.price) }),
    ],
    color,
  )
}

function formatIndexConfirmation({ status, correlationCoef: coef }: DowIndexConfirmation): string {
  if (status === 'unavailable') return say('indexUnavailable')
  // Size and sign are handled apart, so that a strong negative correlation ranks as high as a
  // positive one. A coefficient of −0.52 has the size 0.52, gets `tierMedium`, and is passed on as
  // the sign "−" and the text "0.52".
  const size = Math.abs(coef)
  const tier = size >= CORRELATION.strong ? 'tierStrong' : size >= CORRELATION.medium ? 'tierMedium' : 'tierWeak'
  return say('indexLine', {
    status: say(INDEX_TEXTS[status]),
    tier: say(tier),
    sign: coef >= 0 ? '+' : '−',
    coef: size.toFixed(2),
  })
}

function patternSummary(pattern: DowPattern123 | DowPattern2B): string {
  return `${say(`reversal.${pattern.kind}`)} · ${statusText(pattern)}`
}

/**
 * Shared by the legend and the tooltips of both pattern types, so a status is worded alike in all
 * of them.
 */
function statusText({ status }: DowPattern123 | DowPattern2B): string {
  return say(status === 'confirmed' ? 'statusConfirmedCheck' : 'statusFormingDots')
}
