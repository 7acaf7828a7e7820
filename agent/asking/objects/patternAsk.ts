// Asking about a pattern that was recognised on the first chart.
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { clipEntryText, normalizeEntryTimeMs, optionalEntryNumber } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { PatternRecognitionStore } from '#state/analyses/recognitionStores.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'
import { entryBaseOf } from './ChartAskPayload.ts'

/**
 * Picks the stock and is also the question's target, so the two have to stay the same.
 */
const CHART_INDEX = 0
const LENGTHS = { name: 32, state: 16 }

/**
 * Name and state must not be blank, or there is no entry. The rest is optional.
 */
interface AskedPattern {
  /** As the user reads it. */
  name: string
  state: string
  breakout?: boolean
  target?: number
  invalidation?: number
  detectedAtMs?: number | undefined
  confirmedAtMs?: number | undefined
  volumeRatio?: number | undefined
}

/** `detail` tells the question what the card shows. `onDone` takes away what would cover the agent's panel. */
export function askAboutPattern(pattern: AskedPattern, detail: string, onDone?: () => void): void {
  // The entry and its key describe the `source` of the recognition, while the target is the stock
  // that the chart follows now. They are read separately, and either may be missing.
  const { source } = PatternRecognitionStore.getState()
  const stock = followedStock(useAppStore.getState(), CHART_INDEX)
  // The question opens even without a source or a stock, then with no entry or no target. The
  // source calls its interval `timeframe`, hence the renaming.
  openAskAi({
    scene: 'patterns.card',
    values: { name: pattern.name, detail },
    ...(stock && { targetSymbol: stock, targetChartIndex: CHART_INDEX }),
    data: source && patternObjectEntry({ ...source, interval: source.timeframe, ...pattern }),
    object: entryObjectKey('stock-chart', source?.instrumentId),
    ...(onDone && { onDone }),
  })
}

/**
 * Takes plain facts and reads no store.
 */
export function patternObjectEntry(
  facts: AskedPattern & { instrumentId: string; interval: string; adjustment: string },
): EntryData | null {
  const base = entryBaseOf(facts.instrumentId, facts.interval, facts.adjustment)
  const name = clipEntryText(facts.name, LENGTHS.name)
  const state = clipEntryText(facts.state, LENGTHS.state)
  if (!base || !name || !state) return null
  // An optional fact that is missing or unusable loses its key instead of spoiling the entry: an
  // `invalidation` of NaN disappears while a `target` of 12.5 stays. A `breakout` of false is
  // kept, since only undefined is removed.
  const pattern = withoutUndefined({
    name,
    state,
    breakout: facts.breakout,
    target: optionalEntryNumber(facts.target),
    invalidation: optionalEntryNumber(facts.invalidation),
    detectedAtMs: normalizeEntryTimeMs(facts.detectedAtMs),
    confirmedAtMs: normalizeEntryTimeMs(facts.confirmedAtMs),
    volumeRatio: optionalEntryNumber(facts.volumeRatio),
  })
  return { kind: 'chart_object', object: 'pattern', ...base, pattern }
}
