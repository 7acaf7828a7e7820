// Asking about the trading range that was recognised on the first chart.
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { selectMainChartStock } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { clipEntryText, isEntryNumber, normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { WyckoffStructure } from '#packages/core/analysis/wyckoff.ts'
import { WyckoffStructureStore } from '#state/analyses/recognitionStores.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { entryBaseOf } from './ChartAskPayload.ts'

const MAX_TEXT_LENGTH = 16
/**
 * Counts from the end of the list, after unusable events are gone.
 */
const MAX_EVENTS = 8

/** `name` and `detail` tell the question what the card shows. `onDone` takes away what would cover the agent's panel. */
export function askAboutWyckoff(
  { phase, events }: WyckoffStructure,
  texts: { name: string; detail: string },
  onDone?: () => void,
): void {
  // The source of the recognition fills the entry, and the main chart's stock is the target. The
  // question opens without either of them.
  const { source } = WyckoffStructureStore.getState()
  const stock = selectMainChartStock(useAppStore.getState())
  // Only major events go along, with `t` and `p` renamed to the fields that the entry uses.
  const majorEvents = events.filter(({ major }) => major).map(({ type, t, p }) => ({ type, timeMs: t, price: p }))
  openAskAi({
    scene: 'wyckoff.card',
    values: texts,
    ...(stock && { targetSymbol: stock, targetChartIndex: 0 }),
    data: source && wyckoffObjectEntry({ ...source, interval: source.timeframe, phase, events: majorEvents }),
    object: entryObjectKey('stock-chart', source?.instrumentId),
    ...(onDone && { onDone }),
  })
}

/**
 * Needs a base and a phase. Without any usable event there is still an entry, with an empty list.
 */
export function wyckoffObjectEntry(facts: {
  instrumentId: unknown
  interval: string
  phase: string
  events: readonly { type: string; timeMs: number; price: number }[]
}): EntryData | null {
  const base = entryBaseOf(facts.instrumentId, facts.interval, '')
  const phase = clipEntryText(facts.phase, MAX_TEXT_LENGTH)
  if (!base || !phase) return null
  // Only these two are taken from the base. Spreading it, as the other entries do, would bring in
  // the adjustment too, which these facts do not have.
  const { instrumentId, interval } = base
  // Filtering comes before cutting, so a bad event does not push out a good one. With one event
  // priced NaN and eleven priced 0 to 10, those priced 3 to 10 remain.
  const events = facts.events
    .map(({ type, ...event }) => ({ type: clipEntryText(type, MAX_TEXT_LENGTH), ...event }))
    .filter(({ type, timeMs, price }) => type && normalizeEntryTimeMs(timeMs) && isEntryNumber(price))
    .slice(-MAX_EVENTS)
  return { kind: 'chart_object', object: 'wyckoff', instrumentId, interval, wyckoff: { phase, events } }
}
