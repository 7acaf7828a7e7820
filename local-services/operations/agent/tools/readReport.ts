/*
 * Makes the technical report of one instrument on one timeframe and turns it into evidence and a
 * short digest. `reportOn` computes bars, report and levels, `describeReport` makes the evidence
 * with score and RSI, and the tool adds the latest close and the levels to its facts. The full
 * finding goes on as data, which `digestReport` shortens.
 */
import { z } from 'zod'
import type { PriceLevel } from '#analysis/report/levels/findSupportResistance.ts'
import { priceText } from '#local-services/operations/agent/wording/figures.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import { defineTool, ToolRefusal } from './AgentTool.ts'
import { chooseSeries, type ChosenSeries, dateOfBar, instrumentIdArg, intervalArg } from './chosenSeries.ts'
import { LATEST_CLOSE_LABELS } from '#packages/core/agent/latestClose.ts'
import { describeReport, FEWEST_BARS } from './readTimeframes.ts'
import { reportOn, type SeriesReport } from './reportOn.ts'

/**
 * `evidenceId` names the evidence made from these same bars, so the figures can be traced to it.
 */
export interface ReportReading extends SeriesReport {
  series: ChosenSeries
  evidenceId: string
}

const args = z.object({
  instrumentId: instrumentIdArg,
  interval: intervalArg,
})

export const readReport = defineTool({
  purpose:
    'The technical report of an instrument on one timeframe: its trend, a score from 0 to 100 (50 is neutral), signals, ' +
    'chart patterns, and the nearest support and resistance.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  digest: digestReport,
  async run(wanted: z.output<typeof args>, reading) {
    const series = chooseSeries(wanted, reading)
    const found = await reportOn(series, reading)
    const { bars, report } = found
    // Comes before the evidence is made: below 20 bars `describeReport` gives no facts, and the
    // close and the levels would be added to evidence marked as unavailable.
    if (bars.length < FEWEST_BARS) throw new ToolRefusal('no_bars')
    const { language } = reading
    // A side without a level adds no fact.
    const levelFacts = (['support', 'resistance'] as const).flatMap((side) => {
      const price = report[side]
      return price === undefined ? [] : { label: term(side, language), value: priceText(series.instrument, price) }
    })
    const evidence = describeReport(series, found, reading)
    // The distances of the levels are measured from it.
    const close = priceText(series.instrument, bars.at(-1)!.close)
    // Added at the end, so the score and the RSI keep the first two places.
    evidence.facts.push({ label: LATEST_CLOSE_LABELS[language], value: close }, ...levelFacts)
    return { data: { ...found, series, evidenceId: evidence.id }, evidence: [evidence] }
  },
})

/** The sentences of a report, without the figures behind them. */
function digestReport({ series, bars, report, levels, evidenceId }: ReportReading) {
  const price = (value: number) => priceText(series.instrument, value)
  const pricesOf = (list: PriceLevel[]) => list.map((level) => price(level.price))
  return {
    evidenceId,
    instrumentId: series.instrument.instrumentId,
    interval: series.interval,
    trend: report.trend,
    score: report.score,
    summary: report.summary,
    signals: report.signals,
    supports: pricesOf(levels.supports),
    resistances: pricesOf(levels.resistances),
    patterns: report.patterns.map(({ name, type, description, position }) => {
      // `position` counts within the same `bars` that the report was built from, so the two must
      // travel together.
      return { name, type, description, date: dateOfBar(series, bars[position]!) }
    }),
  }
}
