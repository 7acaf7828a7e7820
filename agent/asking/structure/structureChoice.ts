// The timeframes that the user has chosen for structure analyses.
import { t } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { StructureChoice } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

/** In the order in which they are always shown. */
export const OFFERED_TIMEFRAMES = ['15m', '1h', '1d', '1w', '1mo'] as const

const STORE_KEY = 'agent-structure-timeframes'
/**
 * Used when nothing stored can be kept.
 */
const USUAL: StructureChoice = { selected: ['1h', '1d', '1w'], primary: '1d' }

/**
 * What is stored may have any shape, so it is read field by field. A missing primary becomes the
 * text "undefined", which matches no timeframe, and the first one kept takes its place.
 */
export function loadStructureChoice(): StructureChoice {
  const { selected, primary } = fieldsOf(readStoredJson(STORE_KEY))
  return (
    tidyStructureChoice({ selected: asStringList(selected), primary: String(primary) }, OFFERED_TIMEFRAMES) ?? USUAL
  )
}

export function saveStructureChoice(choice: StructureChoice): void {
  writeStoredJson(STORE_KEY, choice)
}

/**
 * Without a stock, all the offered timeframes count as available.
 */
export function structureTimeframesOf(stock: StockInfo | null | undefined): string[] {
  return OFFERED_TIMEFRAMES.filter((timeframe) => !stock || isTimeframeSupported(stock, timeframe))
}

/** Keeps what is available. Undefined when that is nothing. */
function tidyStructureChoice(
  { selected, primary }: StructureChoice,
  available: readonly string[],
): StructureChoice | undefined {
  // Takes the order of `available` and drops unknown or repeated entries. A stored 1w, 2h, 1h with
  // 2h as primary becomes 1h, 1w with 1h as primary.
  const kept = available.filter((timeframe) => selected.includes(timeframe))
  return kept.length > 0 ? { selected: kept, primary: kept.includes(primary) ? primary : kept[0]! } : undefined
}

/**
 * Names the timeframes in the order of the selection, without marking the primary one.
 */
export function structureSummary({ selected }: StructureChoice): string {
  return selected.map((timeframe) => translateTimeframeLabel(timeframe, t)).join(' · ')
}
