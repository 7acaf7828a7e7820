/*
 * Runs the report, or a single pattern detector, on given bars with the real formulas and the
 * English texts. Both helpers compute everything anew from the bars and share just the loaded
 * texts.
 */
import * as formulas from '#chart/indicators/engine/indicatorFormulas.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { buildTechnicalReport, type ReportOptions } from './buildTechnicalReport.ts'
import { buildDetectorSeries, type PatternRecord } from './patterns/DetectedPattern.ts'
import { PATTERN_REGISTRY, runPatternDetector } from './patterns/patternRegistry.ts'
import { computeReportIndicators } from './ReportIndicators.ts'
import { loadReportTexts } from './reportTexts.ts'
import { volatilityContext } from './volatilityContext.ts'

/**
 * Awaited at the top level, so importing modules don't run before the texts are there and reportOn
 * can stay synchronous.
 */
const translate = await loadReportTexts('en')

/** A report in English. Prices read like a coin's. */
export function reportOn(bars: BarColumns, options: Partial<ReportOptions> = {}) {
  const priceText = (price: number) => formatFixed(price, instrumentPriceDecimals(price))
  // The options come last and can therefore replace the formulas, the texts or the price format.
  return buildTechnicalReport(bars, { formulas, translate, priceText, ...options })
}

/** Everything that one detector finds, before findings are settled. */
export function detect(patternId: string, bars: BarColumns, closedCount?: number): PatternRecord[] {
  const entry = PATTERN_REGISTRY.find(({ id }) => id === patternId)
  // An unknown id throws, since an empty result would look like a detector that found nothing.
  if (!entry) throw new Error(`There is no pattern ${patternId}`)
  const indicators = computeReportIndicators(bars, formulas)
  return runPatternDetector(
    entry,
    buildDetectorSeries(bars, indicators, closedCount),
    volatilityContext(bars, indicators.atr),
  )
}
