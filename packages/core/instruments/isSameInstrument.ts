import { lowerText } from '#packages/core/records/trimmedText.ts'
import { canonicalSymbolKey, symbolCodeKey, type KeyedSymbol } from './canonicalSymbolKey.ts'

/**
 * Whether two records name one instrument. While only one of them has its identifier, code and type decide, so that a
 * record stays the same instrument when it is resolved.
 */
export function isSameInstrument(a: KeyedSymbol | null | undefined, b: KeyedSymbol | null | undefined): boolean {
  if (!a || !b) return false
  if (a === b || canonicalSymbolKey(a) === canonicalSymbolKey(b)) return true
  if (!a.instrumentId === !b.instrumentId) return false
  return symbolCodeKey(a) === symbolCodeKey(b) && lowerText(a.type) === lowerText(b.type)
}
