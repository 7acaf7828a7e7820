// A scan finds more than a chart can show. These functions choose what it does show.
import type { PatternOverlay, PatternScanResult, PatternStructure } from './patterns.ts'
import { PATTERN_NAME_KEYS } from './patternVocabulary.ts'
import type { WyckoffOverlay, WyckoffResult, WyckoffStructure } from './wyckoff.ts'
import { isEndedWyckoffState } from './wyckoffVocabulary.ts'

const PATTERN_LIMITS = { leading: 3, secondary: 3, candles: 5 }

/** The structures come in drawing order, so the confirmed ones are last. What is selected is always among them. */
export function selectPatternAnnotations(
  result: PatternScanResult,
  { showStructures, showCandles, showHistory }: Record<'showStructures' | 'showCandles' | 'showHistory', boolean>,
  selectedId: string | null,
): PatternOverlay {
  // A pattern without a name key is dropped for good: the selected one is looked up in this list
  // too.
  const named = result.structures.filter(({ pattern }) => Object.hasOwn(PATTERN_NAME_KEYS, pattern))
  // Newest first, so that the limits cut off the oldest. When structures are hidden, this is
  // empty, and only the selected one can still appear.
  const ranked = showStructures ? named.toSorted((a, b) => b.detectedAt - a.detectedAt) : []
  const limited = (list: PatternStructure[], limit: number) => (showHistory ? list : list.slice(0, limit))
  const leading = ranked.filter(({ state }) => state === 'confirmed')
  const forming = ranked.filter(({ state }) => state === 'forming')
  const finished = ranked.filter(({ state }) => state !== 'confirmed' && state !== 'forming')
  // Forming structures use up the secondary places before finished ones: with 2 forming and 4
  // finished, just the newest finished one stays. The reversal then puts it first, beneath the
  // forming ones.
  const structures = [
    ...limited([...forming, ...finished], PATTERN_LIMITS.secondary).toReversed(),
    ...limited(leading, PATTERN_LIMITS.leading),
  ]
  const standing = result.candles.filter(({ state }) => state === 'confirmed' || state === 'pending')
  // Takes the last five in the order given, without sorting. History also brings back the candles
  // in other states.
  const candles = showHistory ? result.candles : standing.slice(-PATTERN_LIMITS.candles)
  return {
    structures: withSelected(structures, named, selectedId),
    candles: withSelected(showCandles ? candles : [], result.candles, selectedId),
    selectedId,
  }
}

export function summarizePatternCounts({ structures }: PatternScanResult) {
  const count = (...states: PatternStructure['state'][]) =>
    structures.filter(({ state }) => states.includes(state)).length
  return {
    active: count('forming', 'confirmed'),
    completed: count('target_hit'),
    abandoned: count('invalidated', 'expired'),
  }
}

/** Returns the selected structure, else the newest that is forming, else the newest that is confirmed. */
export function pickWyckoffStructure(
  result: WyckoffResult | null,
  selectedId: string | null,
): WyckoffStructure | undefined {
  // `toSorted` works on a copy, so the result keeps its order. A null result leads to undefined.
  const newestFirst = result?.structures.toSorted((a, b) => b.detectedAt - a.detectedAt) ?? []
  const inState = (wanted: string) => newestFirst.find(({ state }) => state === wanted)
  return newestFirst.find(({ id }) => id === selectedId) ?? inState('forming') ?? inState('confirmed')
}

export function selectWyckoffAnnotations(
  result: WyckoffResult,
  { showEnded, ...display }: Omit<WyckoffOverlay, 'structures' | 'primaryId'> & { showEnded: boolean },
): WyckoffOverlay {
  // Passing null keeps the primary structure independent of the selection, which is added below.
  const primary = pickWyckoffStructure(result, null)
  const ended = result.structures.filter(({ state }) => showEnded && isEndedWyckoffState(state))
  // The primary one is forming or confirmed, so it can't be among the ended ones as well.
  const structures = withSelected(primary ? [...ended, primary] : ended, result.structures, display.selectedId)
  return { ...display, structures, primaryId: primary?.id ?? null }
}

function withSelected<Item extends { id: string }>(
  kept: Item[],
  all: readonly Item[],
  selectedId: string | null,
): Item[] {
  // `includes` compares by identity, so `kept` must hold the very objects of `all`, or the
  // selected one would appear twice. It goes first, and so is drawn beneath the others. A null id
  // adds nothing.
  return [...all.filter((item) => item.id === selectedId && !kept.includes(item)), ...kept]
}
