// The names in other languages that catalogue rows have brought, for screens that hold only an identifier or a symbol.
import { isUsEquityInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'

export interface CatalogNames {
  /** The names, by locale. */
  localizedNames: Record<string, string>
  /** Only of US equities in the mainland edition, whose Chinese name is often just one of their aliases. */
  aliases?: string[]
}

const namesByKey = new Map<string, CatalogNames>()

onStartFresh(() => namesByKey.clear())

export function registerCatalogNames(row: CatalogInstrument): void {
  const names: CatalogNames = { localizedNames: row.localizedNames ?? {} }
  if (EDITION === 'cn' && isUsEquityInstrument(row)) names.aliases = [...new Set([...(row.aliases ?? []), row.name])]
  if (!names.aliases && Object.keys(names.localizedNames).length === 0) return

  const text = JSON.stringify(names)
  const keys = [row.instrumentId, row.displaySymbol].map(normalizeInstrumentId)
  const changedKeys = keys.filter((key) => JSON.stringify(namesByKey.get(key)) !== text)
  for (const key of changedKeys) namesByKey.set(key, names)
}

/** Takes an identifier or a display symbol. The same object is returned until the names change. */
export function catalogNamesOf(idOrSymbol: string | undefined): CatalogNames | undefined {
  return namesByKey.get(normalizeInstrumentId(idOrSymbol))
}

/** The record's own name is in the edition's language, and stands in where the catalogue has told no other. */
export function localizedNameOf(stock: StockInfo & Partial<CatalogNames>, locale: string): string {
  if (EDITION === 'cn' && locale === 'zh-CN') return stock.name
  const names = stock.localizedNames ?? catalogNamesOf(stock.instrumentId ?? stock.displaySymbol)?.localizedNames
  return names?.[locale] ?? stock.name
}
