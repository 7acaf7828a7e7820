// Every catalogue row that the page has seen, and the texts that name it. Identifiers are the same for every user, so
// the registry lives as long as the page.
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { registerCatalogNames } from './instrumentNames.ts'

/** Bare digits name different instruments in different markets (000001), whether or not the page has seen both. */
const BARE_DIGITS = /^\d+$/

/** Null marks a text that names two instruments. */
const instrumentRegistry = new Map<string, InstrumentId | null>()
const rowsById = new Map<InstrumentId, CatalogInstrument>()

onStartFresh(() => {
  instrumentRegistry.clear()
  rowsById.clear()
})

/** `lookup` is a further text that the service has resolved to the row, such as an older form of its identifier. */
export function registerCatalogInstrument(row: CatalogInstrument, lookup = ''): void {
  const { instrumentId } = row
  rowsById.set(instrumentId, row)
  registerCatalogNames(row)
  for (const text of [instrumentId, row.displaySymbol, lookup, ...row.aliases]) {
    const key = normalizeInstrumentId(text)
    if (!key || BARE_DIGITS.test(key)) continue
    const known = instrumentRegistry.get(key)
    instrumentRegistry.set(key, known === undefined || known === instrumentId ? instrumentId : null)
  }
}

/** Returns the row that an identifier, symbol or alias names, unless it is unknown or names several. */
export function findRegisteredInstrument(text: string | null | undefined): CatalogInstrument | undefined {
  const instrumentId = instrumentRegistry.get(normalizeInstrumentId(text))
  return instrumentId ? rowsById.get(instrumentId) : undefined
}
