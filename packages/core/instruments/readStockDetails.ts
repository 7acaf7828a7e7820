/*
 * Reads the optional fields of an instrument out of an untyped record. Each value is reduced to a
 * clean text, list, number or flag, or to an empty value, and `withoutEmptyFields` then drops the
 * empty ones. A caller can therefore spread the result without adding blank fields.
 */
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { lowerText, trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import { normalizeInstrumentId } from './instrumentId.ts'
import type { ProviderBinding, StockInfo } from './StockInfo.ts'

/**
 * The status is looked up in this list, so one that is not listed becomes undefined and is left
 * out.
 */
const AVAILABILITY_STATUSES = ['ready', 'unknown', 'unsupported'] as const

type StockDetails = Omit<StockInfo, 'code' | 'displaySymbol' | 'tqsdkSymbol' | 'name' | 'aliases' | 'market' | 'type'>

/** The optional fields that need no knowledge of the code, in the record's order. */
export function readStockDetails(raw: Record<string, unknown>): StockDetails {
  return withoutEmptyFields({
    instrumentId: normalizeInstrumentId(raw['instrumentId']),
    marketGroup: trimmedText(raw['marketGroup']),
    productType: lowerText(raw['productType']),
    sessionProfile: lowerText(raw['sessionProfile']),
    category: lowerText(raw['category']),
    catalogSource: lowerText(raw['catalogSource']),
    quoteSource: lowerText(raw['quoteSource']),
    klineSource: lowerText(raw['klineSource']),
    adjustmentSupported: typeof raw['adjustmentSupported'] === 'boolean' ? raw['adjustmentSupported'] : undefined,
    supportedIntervals: readTexts(raw['supportedIntervals']),
    providerBindings: normalizeProviderBindings(raw['providerBindings']),
    underlying: upperText(raw['underlying']),
    settlementCurrency: upperText(raw['settlementCurrency']),
    currency: upperText(raw['currency']),
    tickSize: readPositive(raw['tickSize']),
    lotSize: readPositive(raw['lotSize']),
    availabilityStatus: AVAILABILITY_STATUSES.find((status) => status === lowerText(raw['availabilityStatus'])),
    kind: trimmedText(raw['kind']) || trimmedText(raw['stockKind']),
  })
}

/**
 * Anything but an array gives an empty list, which `readStockDetails` then omits. `source` stays
 * outside `withoutEmptyFields` because a binding must have one, and bindings where it is empty are
 * dropped at the end.
 */
export function normalizeProviderBindings(value: unknown): ProviderBinding[] {
  if (!Array.isArray(value)) return []
  return value
    .filter(isRecord)
    .map((raw) => ({
      source: lowerText(raw['source']),
      ...withoutEmptyFields({
        exchange: trimmedText(raw['exchange']),
        sourceSymbol: trimmedText(raw['sourceSymbol']),
        capabilities: readTexts(raw['capabilities']),
        quality: lowerText(raw['quality']),
      }),
    }))
    .filter((binding) => binding.source)
}

/**
 * Entries without text are removed, so a list of blanks ends up empty and counts as a missing
 * field.
 */
export function readTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.map(trimmedText).filter(Boolean) : []
}

export function withoutEmptyFields<Fields extends object>(fields: Fields) {
  // A plain truthiness test would lose `adjustmentSupported: false`, which differs from not being
  // told. Only undefined, an empty text and an empty list count as empty.
  const isFilled = (value: unknown) => (Array.isArray(value) ? value.length > 0 : value !== undefined && value !== '')
  const filled = Object.entries(fields).filter(([, value]) => isFilled(value))
  return Object.fromEntries(filled) as { [Name in keyof Fields]?: Exclude<Fields[Name], undefined> }
}

/**
 * Zero and negative sizes count as missing, because a tick or a lot has to be above 0.
 */
function readPositive(value: unknown): number | undefined {
  return isFiniteNumber(value) && value > 0 ? value : undefined
}
