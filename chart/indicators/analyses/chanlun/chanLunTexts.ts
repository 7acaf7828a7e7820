// The labels and tooltips of ChanLun.
import type { MessageParams } from '#app/i18n/catalog/lookupMessage.ts'
import { t } from '#app/i18n/i18n.ts'
import { localizeChanLunText } from '#app/i18n/localizeChanLunText.ts'
import { barTimeText } from '#chart/engine/axes/time/barTimeText.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { headedLines, type TooltipLine } from '#chart/indicators/analyses/tooltip.ts'
import type {
  ChanLunBi,
  ChanLunFenxing,
  ChanLunXianDuan,
  ChanLunZhongShu,
} from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type {
  ChanLunDivergence,
  ChanLunSignal,
  ChanLunSignalType,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'

/**
 * Full message keys, to be passed to t() and not to say(), which adds a prefix of its own.
 */
export const CHANLUN_GRADE_KEYS = {
  high: 'chartUi.chanLunExplain.gradeHigh',
  medium: 'chartUi.chanLunExplain.gradeMid',
  low: 'chartUi.chanLunExplain.gradeLow',
}

const CATEGORY_KEYS = {
  trend: 'chartUi.chanLunExplain.categoryTrend',
  consolidation: 'chartUi.chanLunExplain.categoryConsolidation',
}
/**
 * Appended to both 'zsLevel' and 'zsMeaning', so a new level needs a message under each.
 */
const LEVEL_SUFFIXES = { xd: 'Xd', bi_expanded: 'BiExpanded', bi: 'Bi' }
const BREAK_TEXTS = { type1_nogap: 'xdBreakType1NoGap', type1_gap: 'xdBreakType1Gap', type2: 'xdBreakType2' }
const WARNING_COLORS = { dark: '#FCA5A5', light: '#B91C1C' }
const MAX_ALTERNATES = 4

const say = (name: string, params?: MessageParams) => t(`indicatorsUi.chanlun.${name}`, params)
/**
 * Takes a share from 0 to 1 and gives whole percent: 0.456 becomes 46.
 */
const percent = (score: number) => Math.round(score * 100)

/**
 * The type has to begin with its rank and end in 'buy' for a buy. Rank 2 of a buy reads U2 in L1,
 * the translated word followed by 2 in L2, and 2U in L3 or any other mode.
 */
export function getBuySellLabel(type: ChanLunSignalType, learningMode = 'L3'): string {
  const [rank, isBuy] = [type[0]!, type.endsWith('buy')]
  if (learningMode === 'L2') return say(isBuy ? 'bspL2Buy' : 'bspL2Sell') + rank
  const letter = isBuy ? 'U' : 'D'
  return learningMode === 'L1' ? letter + rank : rank + letter
}

/** The areas of a cheap coin are tiny, and get two significant digits in place of two decimals. */
export function describeMacdAreas({ macdArea1, macdArea2, origin, explain }: ChanLunDivergence) {
  // For 0.0000025 the logarithm rounds down to −6, which gives 1 + 6 = 7 decimals and both digits,
  // 25. Zero is kept out of this branch, since its logarithm is −Infinity, and is written as 0.00.
  const text = (area: number) =>
    area.toFixed(area > 0 && area < 0.1 ? Math.min(20, 1 - Math.floor(Math.log10(area))) : 2)
  // The theory goes by the slope of the moves, so the area may well have grown.
  const byArea = macdArea2 <= macdArea1 && macdArea1 > 0 ? percent(1 - macdArea2 / macdArea1) : undefined
  // The reasons below it tell the same figure, in tenths.
  const decayPercent = origin === 'theory' ? roundTo(100 * explain.divergenceScore, 1) : byArea
  // decayPercent is undefined if the signal is not by theory and the second area is larger or the
  // first is not above zero.
  return {
    entering: text(macdArea1),
    leaving: text(macdArea2),
    decayPercent,
  }
}

/** The engine writes prices into its explanations without knowing the instrument's decimals. */
export function withChartPrices(context: PassContext, text: string): string {
  // Only digits and dots that fill a pair of plain parentheses count as a price. With two decimals
  // (2314.9973) becomes (2315.00), while a bracket that holds letters stays as it is.
  return text.replaceAll(/\(([\d.]+)\)/g, (_, price: string) => `(${formatPrice(context, Number(price))})`)
}

export function pointTooltip(context: PassContext, signal: ChanLunSignal): TooltipLine[] {
  const { type, explain, invalidatedAt } = signal
  const detail = explain.divergenceDetail
  // The search goes through the triggers as the engine wrote them. Translation follows only where
  // the line is built.
  const measure = explain.triggers.find((trigger) => trigger.includes('R='))
  const source = say(signal.sourceZhongShuLevel === 'xd' ? 'sourceZhongshuXd' : 'sourceZhongshuBi')
  // Built for every signal, but shown only if the signal is marked as invalidated.
  const invalidation = invalidatedAt
    ? say('invalidatedWithTime', {
        date: barTimeText(context, invalidatedAt.time),
        price: formatPrice(context, invalidatedAt.price),
      })
    : say('invalidatedNoTime')
  const scores = [
    say('auxStrengthLine', { value: percent(signal.strength) }),
    say('ruleScoreLine', { value: percent(explain.totalScore) }),
    say('scoreGradeLine', { grade: t(CHANLUN_GRADE_KEYS[explain.confidence]) }),
  ]
  // Without details this is undefined, and the fallback to an empty list below adds no lines.
  const detailLines = detail && [
    say('divScoreLine', { value: detail.compositeScore.toFixed(2) }),
    say('divMacdLine', { value: detail.macdScore.toFixed(2) }),
    say('divSlopeLine', { value: detail.slopeScore.toFixed(2) }),
    say('divVolumeLine', { value: detail.volumeScore.toFixed(2) }),
  ]
  // Lines that do not apply are passed as false or undefined. An invalidated point gets the
  // warning in place of the observation, and a signal by theory gets one sentence in place of the
  // three scores. Prices are rewritten before the text is translated, and only the first reason
  // for invalidation is told.
  return headedLines([
    say(`bspTitle${type}`),
    signal.invalidated && { text: `⚠ ${invalidation}`, bold: true, color: WARNING_COLORS[context.theme.name] },
    say('meaningLine', { text: say(`bspMeaning${type}`) }),
    !signal.invalidated && say('observationLine', { text: say(`bspObservation${type}`) }),
    say('sourceLine', { text: `${source} #${signal.sourceZhongShuId}` }),
    ...(signal.origin === 'theory' ? [say('conditionsMet')] : scores),
    ...(detailLines ?? []),
    measure && say('measureLine', { text: localizeChanLunText(measure) }),
    explain.invalidation[0] &&
      say('invalidationLine', { text: localizeChanLunText(withChartPrices(context, explain.invalidation[0])) }),
    explain.confidence === 'low' && say('lowConfidenceHint'),
    say('signalPriceLine', { price: formatPrice(context, signal.price) }),
    say('theoryTriggerLine'),
    chanLunAlternatesLine(signal),
  ])
}

export function centerTooltip(context: PassContext, center: ChanLunZhongShu): TooltipLine[] {
  const price = (value: number) => formatPrice(context, value)
  const { coreStartBiId: start, coreEndBiId: end } = center
  // Both ends belong to the core: ids 4 to 6 span 3 strokes. The span is never less than 1.
  const span = Math.max(end - start + 1, 1)
  const level = LEVEL_SUFFIXES[center.level]
  // What the center has beyond its core counts as extension: 5 strokes with a core of 3 are
  // extended by 2.
  return headedLines([
    say('zsTitle', { level: say(`zsLevel${level}`) }),
    say('zsMeaningLine'),
    say('zsLevelMeaningLine', { text: say(`zsMeaning${level}`) }),
    say('zsDirectionLine', { dir: say(center.direction === 'up' ? 'dirUp' : 'dirDown') }),
    say('zsZgLine', { price: price(center.zg) }),
    say('zsZdLine', { price: price(center.zd) }),
    say('zsGgDdLine', { gg: price(center.gg), dd: price(center.dd) }),
    say('zsCoreLine', { start, end, span }),
    center.biCount > span ? say('zsExtensionLine', { count: center.biCount - span }) : say('zsNoExtensionLine'),
    say('zsObservationLine'),
  ])
}

export function divergenceTooltip(context: PassContext, divergence: ChanLunDivergence): TooltipLine[] {
  const { entering, leaving, decayPercent } = describeMacdAreas(divergence)
  // A decay of 0 is a figure worth showing, so the line is left out only for undefined.
  return headedLines([
    say(divergence.type === 'top' ? 'divTopBc' : 'divBottomBc'),
    say('divTypeLine', { text: t(CATEGORY_KEYS[divergence.category]) }),
    say('divPriceLine', { price: formatPrice(context, divergence.price) }),
    say('divMacdAreaLine', { a: entering, b: leaving }),
    decayPercent !== undefined && say('divDecayLine', { pct: decayPercent }),
    divergence.origin === 'theory'
      ? say('conditionsMet')
      : say('ruleScoreLine', { value: percent(divergence.explain.totalScore) }),
  ])
}

export function biTooltip(context: PassContext, bi: ChanLunBi): TooltipLine[] {
  const { startFx, endFx, high, low } = bi
  // Inside a stroke, prices may go beyond its two fractals. One from 10 to 20 with a high of 21
  // overshoots, and only then are the extremes listed with their note.
  const overshoots = high > Math.max(startFx.price, endFx.price) || low < Math.min(startFx.price, endFx.price)
  // A sealed stroke is called sealed whatever isSure says, which only tells active from forming.
  return headedLines([
    say('biTitle', { dir: say(bi.direction === 'up' ? 'biDirUp' : 'biDirDown') }),
    say('biMeaningLine'),
    say('statusLine', {
      text: say(bi.status === 'sealed' ? 'biStatusSealed' : bi.isSure ? 'biStatusActive' : 'biStatusForming'),
    }),
    say('biStartLine', fractalFigures(context, startFx)),
    say('biEndLine', fractalFigures(context, endFx)),
    say('biMergedKlinesLine', { count: bi.mergedKlineCount }),
    overshoots && say('biExtremesLine', { high: formatPrice(context, high), low: formatPrice(context, low) }),
    overshoots && say('biExtremesNote'),
  ])
}

export function segmentTooltip(context: PassContext, segment: ChanLunXianDuan): TooltipLine[] {
  // The line about the break appears only if the segment has a break type, which must be a key of
  // BREAK_TEXTS.
  return headedLines([
    say('xdTitle', { dir: say(segment.direction === 'up' ? 'xdDirUp' : 'xdDirDown') }),
    say('xdMeaningLine'),
    say('statusLine', { text: say(segment.isSure ? 'xdStatusConfirmed' : 'xdStatusUnconfirmed') }),
    say('xdBiCountLine', { count: segment.biCount }),
    segment.breakType && say('xdBreakLine', { type: say(BREAK_TEXTS[segment.breakType]) }),
    say('xdStartLine', fractalFigures(context, segment.startBi.startFx)),
    say('xdEndLine', fractalFigures(context, segment.endBi.endFx)),
    say('xdRangeLine', { low: formatPrice(context, segment.low), high: formatPrice(context, segment.high) }),
  ])
}

/**
 * Takes the first four alternates in the order given. The labels are in the default form, not in
 * that of the learning mode: a buy of rank 2 with strength 0.62 reads 2U(62%). A signal without
 * alternates gets no line.
 */
function chanLunAlternatesLine({ alternates = [] }: ChanLunSignal): string | undefined {
  const summaries = alternates
    .slice(0, MAX_ALTERNATES)
    .map(({ type, strength }) => `${getBuySellLabel(type)}(${percent(strength)}%)`)
  return summaries.length > 0 ? say('alternatesTitle', { summaries: summaries.join(' / ') }) : undefined
}

/**
 * The parameters shared by the start and end lines of strokes and segments, whose messages expect
 * a type and a price.
 */
function fractalFigures(context: PassContext, { type, price }: ChanLunFenxing) {
  return { type: say(type === 'top' ? 'fenxingTop' : 'fenxingBottom'), price: formatPrice(context, price) }
}
