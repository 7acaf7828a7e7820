/*
 * Computes the technical report of a series from its newest 300 bars. The bars become columns, the
 * columns give support and resistance, and both go into the report, so it works with the same
 * levels that are returned beside it. Before the two heavy steps it waits for a new turn when the
 * present one is over.
 */
import { buildTechnicalReport, type TechnicalReport } from '#analysis/report/buildTechnicalReport.ts'
import { findSupportResistance, type SupportResistance } from '#analysis/report/levels/findSupportResistance.ts'
import { loadReportTexts } from '#analysis/report/reportTexts.ts'
import * as formulas from '#chart/indicators/engine/indicatorFormulas.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { priceText } from '#local-services/operations/agent/wording/figures.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { Reading } from './AgentTool.ts'
import type { ChosenSeries } from './chosenSeries.ts'

/** As many as the page reports on. */
const REPORT_BARS = 300

/**
 * Holds the promise and not the loaded texts, so two calls at the same time share one load per
 * language.
 */
const texts = new Map<Language, ReturnType<typeof loadReportTexts>>()

export interface SeriesReport {
  /** Oldest first; the last one may be forming. */
  bars: MarketBar[]
  report: TechnicalReport
  levels: SupportResistance
}

/** The technical report on the newest bars of a series, as the page makes it of a chart. */
export async function reportOn(
  series: ChosenSeries,
  { markets, language, turns }: Pick<Reading, 'markets' | 'language' | 'turns'>,
): Promise<SeriesReport> {
  const { instrument, interval, adjustment } = series
  const bars = markets.newestBars(instrument, interval, REPORT_BARS, adjustment)
  if (!texts.has(language)) texts.set(language, loadReportTexts(language))
  const translate = await texts.get(language)!
  if (turns.isOver) await turns.next()
  const columns = toColumns(bars)
  const levels = findSupportResistance(columns)
  if (turns.isOver) await turns.next()
  // A forming last bar is in the columns but not in `closedCount`: 300 bars with one forming give
  // 299.
  const report = buildTechnicalReport(columns, {
    formulas,
    translate,
    priceText: (price) => priceText(instrument, price),
    closedCount: bars.filter((bar) => markets.isClosed(bar)).length,
    levels,
  })
  return { bars, report, levels }
}
