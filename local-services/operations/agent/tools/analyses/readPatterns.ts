/*
 * Finds the chart patterns and candle patterns in the newest closed bars of a series and returns
 * them in three forms: data for the answer, evidence with a table, and a chart block. One
 * selection of annotations feeds all three, so they agree on what was found. The names have to be
 * loaded before patterns are described, and the evidence has to exist before the chart is drawn,
 * because the chart refers to its id. Too few bars, or a recognition that is not "ok", ends in a
 * refusal instead of an empty reading.
 */
import { z } from 'zod'
import { loadFindingNames } from '#analysis/findingNames.ts'
import { barsNeededFor, recognizePatterns } from '#analysis/patterns/recognizePatterns.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import { drawKline } from '#local-services/operations/agent/blocks/drawKline.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableSection } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  chooseSeries,
  type ChosenSeries,
  dateOfBar,
  instrumentIdArg,
  intervalArg,
} from '#local-services/operations/agent/tools/chosenSeries.ts'
import { describeReference } from '#local-services/operations/agent/tools/market/describeReference.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import type { CandleSignal, PatternDirection, PatternStructure } from '#packages/core/analysis/patterns.ts'
import {
  CANDLE_PATTERN_NAME_KEYS,
  CANDLE_PATTERN_STATE_KEYS,
  PATTERN_NAME_KEYS,
  PATTERN_STATE_KEYS,
  type CandlePatternId,
  type PatternId,
} from '#packages/core/analysis/patternVocabulary.ts'
import { selectPatternAnnotations } from '#packages/core/analysis/selectAnnotations.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { ANALYSED_BARS, closedBars } from './closedBars.ts'

/**
 * Shared by the paths of structures and the marks of candle patterns, so one direction has one
 * tone across the chart. A new PatternDirection needs an entry here.
 */
const TONES = { bullish: 'up', bearish: 'down', neutral: 'muted' } as const
const SHOWN = { showStructures: true, showCandles: true, showHistory: false }

/**
 * One shape for both sorts of pattern. The id stays the same in every language, while name and
 * state are already worded in the reader's language, so compare by id.
 */
export interface FoundPattern {
  id: PatternId | CandlePatternId
  date: string
  name: string
  state: string
  direction: PatternDirection
  /** Candle patterns have none. */
  levels?: PatternStructure['levels']
}

export interface PatternReading {
  series: ChosenSeries
  /** The newest first. */
  patterns: FoundPattern[]
  /**
   * The id of the evidence returned by the same run, which the chart block carries too.
   */
  evidenceId: string
}

const args = z.object({
  instrumentId: instrumentIdArg,
  interval: intervalArg,
})

export const readPatterns = defineTool({
  purpose: 'Chart patterns and candle patterns of an instrument, with breakout, target and invalidation, on its chart.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run(wanted: z.output<typeof args>, reading) {
    const { language } = reading
    const series = chooseSeries(wanted, reading)
    // Asks for as many bars as barsNeededFor wants for a lookback of 500, while the lookback
    // itself stays at 500. With atLeast 1 an empty series is refused here, and the later
    // bars.at(-1)! depends on that.
    const bars = closedBars(series, reading, { count: barsNeededFor(ANALYSED_BARS), atLeast: 1 })
    const result = recognizePatterns(toColumns(bars), { lookback: ANALYSED_BARS })
    if (result.status !== 'ok') throw new ToolRefusal('no_bars')
    // Must come before the mapping below. describeStructure and describeSignal are hoisted and may
    // be called before their place in the code, but the constants they use, names and dateOf, may
    // not.
    const names = await loadFindingNames(language)
    const { structures, candles } = selectPatternAnnotations(result, SHOWN, null)
    const dateOf = (startMs: number) => dateOfBar(series, { startMs })
    // The end time is carried along just for sorting, since a date alone could not order two
    // patterns of one day. The sort is stable: a candle pattern that ended later than a structure
    // comes first, and when both ended on the same bar the structure stays ahead.
    const patterns = [
      ...structures.map((structure) => ({ endMs: structure.endT, pattern: describeStructure(structure) })),
      ...candles.map((signal) => ({ endMs: signal.bars.at(-1)!, pattern: describeSignal(signal) })),
    ]
      .toSorted((a, b) => b.endMs - a.endMs)
      .map(({ pattern }) => pattern)

    function describeStructure({ pattern, state, direction, levels, endT }: PatternStructure): FoundPattern {
      const [name, stateName] = [names(PATTERN_NAME_KEYS[pattern]), names(PATTERN_STATE_KEYS[state])]
      return { id: pattern, date: dateOf(endT), name, state: stateName, direction, levels }
    }

    // A candle pattern can span several bars and is dated by its last one. It has no levels, so
    // its three price cells in the table stay empty.
    function describeSignal({ pattern, state, direction, bars: times }: CandleSignal): FoundPattern {
      const [name, stateName] = [names(CANDLE_PATTERN_NAME_KEYS[pattern]), names(CANDLE_PATTERN_STATE_KEYS[state])]
      return { id: pattern, date: dateOf(times.at(-1)!), name, state: stateName, direction }
    }

    const title = sourceName('analysis', language)
    const label = (key: string) => ({ text: names(`chartUi.patterns.card.${key}`) })
    // A level that is missing or 0 becomes an empty cell, so 0 is not quoted as a price. The chart
    // lines below leave out such levels too.
    const table = {
      columns: [
        { key: 'date', label: 'date', form: 'date' },
        { key: 'pattern', label: { text: title }, form: 'text' },
        { key: 'state', label: 'state', form: 'text' },
        { key: 'breakout', label: label('breakout'), form: 'price' },
        { key: 'target', label: label('target'), form: 'price' },
        { key: 'invalidation', label: label('invalidation'), form: 'price' },
      ],
      rows: patterns.map(({ date, name, state, levels }) => [
        date,
        name,
        state,
        ...[levels?.breakout, levels?.target, levels?.invalidation].map((price) =>
          price ? quotedPrice(series.instrument, price) : undefined,
        ),
      ]),
    } as const
    // Dated by the last closed bar, the day up to which was looked, and not by the newest pattern.
    // It is made even when no pattern was found.
    const evidence = describeReference(
      {
        topic: 'chart_patterns',
        title,
        source: DATA_ROUTES.patterns,
        day: dayOfDateKey(dateOf(bars.at(-1)!.startMs)),
        instrumentId: series.instrument.instrumentId,
        sections: [tableSection(table, { id: 'patterns', title, language })],
      },
      reading,
    )
    // The one that the chart draws last is the most important.
    const leading = structures.at(-1)
    // Horizontal lines come from the leading structure alone; its invalidation appears in the
    // table but not as a line.
    const kline = drawKline({
      series,
      bars,
      language,
      evidenceId: evidence.id,
      sources: [sourceOf(evidence, title, reading.retrievedAt)],
      lines: leading
        ? (['breakout', 'target'] as const)
            .filter((key) => leading.levels[key] > 0)
            .map((key) => ({
              label: label(key).text,
              price: leading.levels[key],
              tone: key === 'target' ? 'target' : 'accent',
              field: key,
            }))
        : [],
      paths: structures.flatMap(({ lines, pivots, direction }) => {
        // A structure with two lines gives two paths. One without lines gives a single path
        // through its pivots.
        const shapes = lines.length > 0 ? lines.map(({ from, to }) => [from, to]) : [pivots]
        return shapes.map((points) => ({
          points: points.map(({ t: timeMs, p: price }) => ({ timeMs, price })).toSorted((a, b) => a.timeMs - b.timeMs),
          tone: TONES[direction],
        }))
      }),
      marks: candles.map(({ pattern, direction, bars: times }) => ({
        barMs: times.at(-1)!,
        label: names(CANDLE_PATTERN_NAME_KEYS[pattern]),
        isAbove: direction === 'bearish',
        tone: TONES[direction],
      })),
    })
    const data: PatternReading = { series, patterns, evidenceId: evidence.id }
    // With no patterns the chart is dropped, as it would show bare bars, but data and evidence
    // still go back.
    return { data, evidence: [evidence], blocks: kline && patterns.length > 0 ? [kline] : [] }
  },
})
