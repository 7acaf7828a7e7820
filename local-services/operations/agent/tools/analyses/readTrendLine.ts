/*
 * Looks for the newest trend line that holds and returns its two points and its present price,
 * with evidence and sometimes a chart. When the question is about the chart the reader has open,
 * the search follows what is visible there, and no second chart is drawn. Otherwise a path runs
 * from the line's first point to the newest bar. Finding no line is a normal result, with evidence
 * but no metrics; having no bars is a refusal.
 */
import { z } from 'zod'
import { findTrendLine, type TrendLine } from '#analysis/report/levels/findTrendLine.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import { drawKline } from '#local-services/operations/agent/blocks/drawKline.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  chooseSeries,
  type ChosenSeries,
  dateOfBar,
  instrumentIdArg,
  intervalArg,
  timeOfBar,
} from '#local-services/operations/agent/tools/chosenSeries.ts'
import { describeReference } from '#local-services/operations/agent/tools/market/describeReference.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term } from '#local-services/operations/agent/wording/terms.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { ANALYSED_BARS } from './closedBars.ts'

/**
 * Holds the exact opening time beside the date, because several intraday bars share one date and a
 * line drawn from dates alone would miss its bars.
 */
interface LinePoint {
  /** When its bar opened. */
  time: string
  date: string
  price: number
}

export interface TrendLineReading {
  series: ChosenSeries
  evidenceId: string
  /** Undefined when prices have crossed every line. */
  line?: { direction: TrendLine['direction']; from: LinePoint; to: LinePoint; now: number }
}

const args = z.object({
  instrumentId: instrumentIdArg,
  interval: intervalArg,
})

export const readTrendLine = defineTool({
  purpose:
    'The newest trend line that holds: the two lows or highs that it rests on, and where it stands now. ' +
    'With these two points "draw_on_chart" draws it as a ray.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  // A shorter form of the reading: the ISO time is parsed back to milliseconds and worded by
  // timeOfBar for the series, and the date is dropped. A missing line is told in words, so that it
  // does not look like a field left out.
  digest: ({ series, evidenceId, line }: TrendLineReading) => {
    const told = ({ time, price }: LinePoint) => ({ time: timeOfBar(series, { startMs: Date.parse(time) }), price })
    return { evidenceId, line: line ? { ...line, from: told(line.from), to: told(line.to) } : 'none holds' }
  },
  run({ instrumentId, interval }: z.output<typeof args>, reading) {
    const { language, markets } = reading
    const { context } = reading.request
    // No instrumentId means the instrument on the chart. Asking for another one, or having no
    // chart context, makes this false.
    const isOnChart = context !== null && (instrumentId ?? context.instrumentId) === context.instrumentId
    // The chart's visible range counts only if no interval was asked for, since a range seen on
    // one timeframe says little about another. Asking for an interval therefore leaves this
    // undefined, though isOnChart may still be true.
    const shown = isOnChart && interval === undefined ? context : undefined
    const series = chooseSeries(
      { instrumentId, interval: interval ?? (shown && sourceIntervalOf(shown.interval)) },
      reading,
    )
    const { instrument } = series
    const all = markets.newestBars(instrument, series.interval, ANALYSED_BARS, series.adjustment)
    // An intraday chart has no place for a point before its first bar.
    const bars = shown?.interval === 'intraday' ? all.filter(({ startMs }) => startMs >= shown.visibleFromMs) : all
    const last = bars.at(-1)
    if (!last) throw new ToolRefusal('no_bars')
    const columns = toColumns(bars)
    // If the view begins at bar 380, the first search gets 380, and a second one without a start
    // follows if it finds nothing. Without a shown chart the start is 0. When no bar lies in the
    // view, findIndex gives -1, which Math.max turns into 0.
    const firstShown = bars.findIndex(({ startMs }) => startMs >= (shown?.visibleFromMs ?? 0))
    const found = findTrendLine(columns, Math.max(0, firstShown)) ?? findTrendLine(columns)
    // The index counts within bars, from which the columns were made. Filtering bars after
    // toColumns would shift the points to wrong bars.
    const pointAt = ({ index, price }: TrendLine['from']): LinePoint => {
      const { startMs } = bars[index]!
      return { time: new Date(startMs).toISOString(), date: dateOfBar(series, { startMs }), price }
    }
    // The two points keep the price found, but the present value is rounded the way the instrument
    // is quoted.
    const line = found && {
      direction: found.direction,
      from: pointAt(found.from),
      to: pointAt(found.to),
      now: quotedPrice(instrument, found.now),
    }

    const title = term('trendLine', language)
    // A falling line rests on highs and a rising one on lows. Without a line the word goes unused,
    // as the metrics are empty.
    const side = term(line?.direction === 'falling' ? 'high' : 'low', language)
    const evidence = describeReference(
      {
        topic: 'trend_line',
        title,
        source: DATA_ROUTES.bars,
        day: dayOfDateKey(dateOfBar(series, last)),
        instrumentId: instrument.instrumentId,
        sections: [
          {
            id: 'line',
            title,
            totalRows: 0,
            columns: [],
            rows: [],
            metrics: line
              ? [
                  { key: 'from_price', label: side, value: line.from.price, unit: '', asOf: line.from.date },
                  { key: 'to_price', label: side, value: line.to.price, unit: '', asOf: line.to.date },
                  { key: 'now_price', label: title, value: line.now, unit: '' },
                ]
              : [],
          },
        ],
      },
      reading,
    )
    // The chart itself stands beside the answer.
    const kline =
      found && line && !isOnChart
        ? drawKline({
            series,
            bars,
            language,
            evidenceId: evidence.id,
            sources: [sourceOf(evidence, sourceName('bars', language), reading.retrievedAt)],
            paths: [
              {
                points: [
                  { timeMs: bars[found.from.index]!.startMs, price: line.from.price },
                  { timeMs: last.startMs, price: line.now },
                ],
                tone: line.direction === 'rising' ? 'up' : 'down',
              },
            ],
          })
        : undefined
    // Spreading undefined adds nothing, so without a line the key is absent.
    const data: TrendLineReading = { series, evidenceId: evidence.id, ...(line && { line }) }
    return { data, evidence: [evidence], blocks: kline ? [kline] : [] }
  },
})
