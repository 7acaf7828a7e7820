/*
 * Reads the last trading range of an instrument in Wyckoff's terms from its closed bars. One
 * structure is picked from those found, and its events are prepared once, then used for the
 * reading, the table and the marks on the chart. Without a structure the tool still answers, with
 * evidence that has no rows or metrics and with no chart. The finding names have to be loaded
 * first, since kind, phase, state and events are all worded through them.
 */
import { z } from 'zod'
import { barsNeededFor } from '#analysis/patterns/recognizePatterns.ts'
import { loadFindingNames } from '#analysis/findingNames.ts'
import { findWyckoffStructures, MIN_WYCKOFF_BARS } from '#analysis/wyckoff/findWyckoffStructures.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import { drawKline } from '#local-services/operations/agent/blocks/drawKline.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableSection } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  chooseSeries,
  type ChosenSeries,
  dateOfBar,
  instrumentIdArg,
  intervalArg,
} from '#local-services/operations/agent/tools/chosenSeries.ts'
import { describeReference } from '#local-services/operations/agent/tools/market/describeReference.ts'
import { sourceName, term } from '#local-services/operations/agent/wording/terms.ts'
import { pickWyckoffStructure } from '#packages/core/analysis/selectAnnotations.ts'
import {
  isBullishWyckoffKind,
  isWyckoffEventAtLow,
  WYCKOFF_KIND_KEYS,
  WYCKOFF_PHASE_KEYS,
  WYCKOFF_STATE_KEYS,
  wyckoffEventCode,
  wyckoffEventNameKey,
} from '#packages/core/analysis/wyckoffVocabulary.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { ANALYSED_BARS, closedBars } from './closedBars.ts'

export interface WyckoffReading {
  series: ChosenSeries
  evidenceId: string
  /** Undefined when the bars show no range. */
  structure?: {
    /**
     * Kind, phase and state are names in the reader's language, not codes, so don't branch on
     * them.
     */
    kind: string
    phase: string
    state: string
    support: number
    resistance: number
    /**
     * Absent when the structure has no events yet.
     */
    lastEvent?: { date: string; name: string }
  }
}

const args = z.object({
  instrumentId: instrumentIdArg,
  interval: intervalArg,
})

export const readWyckoff = defineTool({
  purpose: "The Wyckoff reading of an instrument's last trading range: its kind, phase, edges and events.",
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run(wanted: z.output<typeof args>, reading) {
    const { language } = reading
    const series = chooseSeries(wanted, reading)
    // Here too few bars are refused by closedBars, so the search below gets at least
    // MIN_WYCKOFF_BARS and bars.at(-1)! has a bar to give.
    const bars = closedBars(series, reading, { count: barsNeededFor(ANALYSED_BARS), atLeast: MIN_WYCKOFF_BARS })
    const names = await loadFindingNames(language)
    const dateOf = (startMs: number) => dateOfBar(series, { startMs })
    const structures = findWyckoffStructures(toColumns(bars))
    // asOf is the opening time of the newest closed bar, so the pick relates to the same bars that
    // were searched.
    const found = pickWyckoffStructure({ asOf: bars.at(-1)!.startMs, structures }, null)
    // Without a structure the list is empty and the callback does not run, which is why found!
    // holds inside it. The short code labels a mark on the chart, the full name fills the table
    // and the reading.
    const events = (found?.events ?? []).map(({ type, t: barMs, p: price, major }) => ({
      barMs,
      price,
      major,
      code: wyckoffEventCode(type),
      name: names(wyckoffEventNameKey(found!.kind, type)),
      isAbove: !isWyckoffEventAtLow(found!.kind, type),
    }))
    // A structure that is still a hypothesis is named so in place of its state, in the data and
    // the evidence alike. The last event is taken from the end of the list, which relies on events
    // running from oldest to newest; the table reverses them on the same ground.
    const structure = found && {
      kind: names(WYCKOFF_KIND_KEYS[found.kind]),
      phase: names(WYCKOFF_PHASE_KEYS[found.phase]),
      state: names(found.hypothesis ? 'chartUi.wyckoff.hypothesis' : WYCKOFF_STATE_KEYS[found.state]),
      support: found.range.support,
      resistance: found.range.resistance,
      ...(events.length > 0 && { lastEvent: { date: dateOf(events.at(-1)!.barMs), name: events.at(-1)!.name } }),
    }

    const title = sourceName('wyckoff', language)
    // Lists all events, the newest first, while the chart marks the major ones alone. An event
    // missing from the chart can thus still be found here.
    const table = {
      columns: [
        { key: 'date', label: 'date', form: 'date' },
        { key: 'event', label: { text: names('chartUi.wyckoff.card.events') }, form: 'text' },
        { key: 'price', label: 'price', form: 'price' },
      ],
      rows: events.toReversed().map(({ barMs, name, price }) => [dateOf(barMs), name, price]),
    } as const
    // The section starts as the plain table of events and gains the metrics for kind, phase, state
    // and both edges. Its day is that of the last bar read, not of the last event.
    const evidence = describeReference(
      {
        topic: 'wyckoff_structure',
        title,
        source: DATA_ROUTES.wyckoff,
        day: dayOfDateKey(dateOf(bars.at(-1)!.startMs)),
        instrumentId: series.instrument.instrumentId,
        sections: [
          {
            ...tableSection(table, { id: 'events', title, language }),
            metrics: structure
              ? [
                  { key: 'kind', label: title, value: structure.kind, unit: '' },
                  { key: 'phase', label: names('chartUi.wyckoff.card.phase'), value: structure.phase, unit: '' },
                  { key: 'state', label: term('state', language), value: structure.state, unit: '' },
                  ...(['resistance', 'support'] as const).map((edge) => ({
                    key: `${edge}_price`,
                    label: term(edge, language),
                    value: structure[edge],
                    unit: '',
                  })),
                ]
              : [],
          },
        ],
      },
      reading,
    )
    // Both edges of the range become lines. A mark's side depends on its own event, at a low or
    // not, but its tone depends on the kind of the whole structure, so all marks share one tone.
    const kline =
      found &&
      drawKline({
        series,
        bars,
        language,
        evidenceId: evidence.id,
        sources: [sourceOf(evidence, title, reading.retrievedAt)],
        lines: (['resistance', 'support'] as const).map((edge) => ({
          label: term(edge, language),
          price: found.range[edge],
          tone: edge === 'support' ? 'accent' : 'mine',
          field: edge,
        })),
        marks: events
          .filter(({ major }) => major)
          .map(({ barMs, code, isAbove }) => ({
            barMs,
            label: code,
            isAbove,
            tone: isBullishWyckoffKind(found.kind) ? 'up' : 'down',
          })),
      })
    // The structure key is left out when nothing was found, which matches the optional field of
    // WyckoffReading.
    const data: WyckoffReading = { series, evidenceId: evidence.id, ...(structure && { structure }) }
    return { data, evidence: [evidence], blocks: kline ? [kline] : [] }
  },
})
