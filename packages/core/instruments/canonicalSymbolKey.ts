import { marketFromSymbol } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { normalizeInstrumentId } from './instrumentId.ts'
import { normalizeStockInfo } from './normalizeStockInfo.ts'
import { qualifyPlainCode, toQualifiedCode, type CodeAndMarket } from './toQualifiedCode.ts'

export interface KeyedSymbol extends CodeAndMarket {
  instrumentId?: string | undefined
  type?: string | undefined
  kind?: string | undefined
  productType?: string | undefined
}

type SymbolRef = KeyedSymbol | string | null | undefined

export interface SymbolKeySet {
  /** Instrument identifiers in their canonical form. */
  ids: ReadonlySet<string>
  /** The keys are `canonicalSymbolKey` values. */
  keys: ReadonlySet<string>
}

/** The key by which every map and cache compares instruments. Empty for none. */
export function canonicalSymbolKey(symbol: SymbolRef): string {
  if (!symbol || typeof symbol === 'string') return symbolCodeKey(symbol)
  const id = normalizeInstrumentId(symbol.instrumentId)
  if (id) return `instrument:${id}`
  const codeKey = symbolCodeKey(symbol)
  return codeKey && codeKey + keyPart(symbol.type) + keyPart(symbol.kind) + keyPart(symbol.productType)
}

/** Quotes are stored under the key of a text and found by that of a record, so a record's key is that of its qualified code. */
export function symbolCodeKey(symbol: SymbolRef): string {
  if (!symbol) return ''
  if (typeof symbol === 'string') return keyOfText(symbol)
  return qualifyPlainCode(symbol) ?? keyOfText(toQualifiedCode(symbol))
}

export function symbolKeySetHas({ ids, keys }: SymbolKeySet, symbol: SymbolRef): boolean {
  if (!symbol || ids.size + keys.size === 0) return false
  if (keys.has(canonicalSymbolKey(symbol))) return true
  if (typeof symbol === 'string') return false
  const id = normalizeInstrumentId(symbol.instrumentId)
  if (id) return ids.has(id)
  const normalized = normalizeStockInfo(symbol)
  return normalized !== null && keys.has(canonicalSymbolKey(normalized))
}

/** A text without a market is treated as a ticker or a pair, and normalised as one. */
function keyOfText(text: string): string {
  return toQualifiedCode({ code: text, market: marketFromSymbol(text) ?? 'FX' })
}

function keyPart(value: unknown): string {
  const text = lowerText(value)
  return text && `|${text}`
}
