/*
 * Turns a value of unknown shape into a picker or market event with a fixed set of fields, or into
 * undefined when its event, result or interaction identifier is unusable. The lists of texts,
 * numbers and flags serve twice: the interface derives its optional fields from them, and the
 * reader walks them at run time. A name added to one of these lists is therefore both typed and
 * let through.
 */
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf, type Fields } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const EVENTS = [
  'picker.open',
  'picker.close',
  'picker.category.switch',
  'picker.categories.request',
  'picker.categories.result',
  'picker.catalog.request',
  'picker.catalog.result',
  'picker.search',
  'picker.symbol.click',
  'market.kline.request',
  'market.kline.response',
  'market.kline.render',
  'market.depth.request',
  'market.depth.response',
  'market.depth.render',
  'market.tail_k.received',
  'market.tail_k.render',
] as const

const RESULTS = [
  'success',
  'technical_failure',
  'empty_data',
  'expected_rejection',
  'operational_limit',
  'client_cancelled',
] as const

/** The limits are in characters. */
const TEXT_LIMITS = {
  interactionId: 128,
  failureClass: 128,
  filterReason: 128,
  stage: 64,
  categoryKey: 64,
  categoryLabel: 64,
  subcategoryKey: 64,
  subcategoryLabel: 64,
  symbol: 64,
  symbolName: 128,
  timeframe: 8,
  source: 64,
  transport: 8,
  reason: 128,
  errorCode: 128,
  chartType: 32,
  clientVersion: 32,
  clientBuildId: 96,
}

const NUMBERS = [
  'keywordLength',
  'durationMs',
  'rowCount',
  'rawRowCount',
  'filteredRowCount',
  'fromMs',
  'toMs',
  'firstBarTime',
  'lastBarTime',
  'countBack',
  'bidLevels',
  'askLevels',
  'dataAgeMs',
  'successCount',
  'renderedBrickCount',
  'httpStatus',
] as const

const FLAGS = ['keywordPresent', 'degraded', 'renderFallback', 'workerMode'] as const

/**
 * A caller may pass undefined for a field it has no value for, and the reader then leaves the
 * field out.
 */
type Optional<Name extends string, Value> = { [Field in Name]?: Value | undefined }

export interface PickerMarketEvent
  extends
    Optional<keyof typeof TEXT_LIMITS, string>,
    Optional<(typeof NUMBERS)[number], number>,
    Optional<(typeof FLAGS)[number], boolean> {
  event: (typeof EVENTS)[number]
  result: (typeof RESULTS)[number]
  /**
   * Makes required what the text limits alone would leave optional.
   */
  interactionId: string
}

/** Keeps only the known fields, so that nothing else a caller holds, such as a typed keyword, can leave the page. */
export function readPickerMarketEvent(given: unknown): PickerMarketEvent | undefined {
  const fields = fieldsOf(given)
  const { event, result, interactionId } = fields
  if (!isOneOf(event, EVENTS) || !isOneOf(result, RESULTS) || !trimmedText(interactionId)) return undefined

  // This default stays unless the text loop finds a usable clientBuildId and writes over it.
  const kept: Fields = { clientBuildId: 'unknown' }
  for (const [name, limit] of Object.entries(TEXT_LIMITS)) {
    const text = trimmedText(fields[name])
    if (text) kept[name] = text.slice(0, limit)
  }
  // Negative numbers are raised to 0, so a durationMs of -5 is kept as 0.
  for (const name of NUMBERS) if (isFiniteNumber(fields[name])) kept[name] = Math.max(0, fields[name])
  for (const name of FLAGS) if (typeof fields[name] === 'boolean') kept[name] = fields[name]
  // The cast relies on interactionId being among the text limits: it was checked above, but only
  // the loop copies it.
  return { ...kept, event, result } as PickerMarketEvent
}
