import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { INDEX_CONTRACT_DIGITS } from '#packages/core/markets/futures/futuresProducts.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { CATALOG_FILTER_KEYS, type CatalogRowFilter } from '#packages/core/wire/catalogue.ts'

const DATED_SYMBOL = /^([a-z]+)(\d{4})(\.[a-z]+)$/

/** Best first. */
const MATCHES: ((spellings: string[], text: string) => boolean)[] = [
  (spellings, text) => spellings.includes(text),
  (spellings, text) => spellings.some((spelling) => spelling.startsWith(text)),
  (spellings, text) => spellings.some((spelling) => spelling.includes(text)),
]

const spellingsByInstrument = new WeakMap<Instrument, string[]>()

/**
 * Returns the instruments that the text names exactly: by identifier, else by symbol, else by alias or name. More than
 * one result means that the text is ambiguous.
 */
export function lookUp(catalogue: Catalogue, lookup: string): Instrument[] {
  const text = lowerText(lookup)
  const named = catalogue.find(text) ?? findBySymbol(catalogue, text) ?? findExpired(catalogue, text)
  return named ? [named] : catalogue.instruments.filter((instrument) => spellingsOf(instrument).includes(text))
}

/** Best matches first, else in the catalogue's order. Every instrument matches the empty query. */
export function searchCatalogue(catalogue: Catalogue, query: string): readonly Instrument[] {
  const text = lowerText(query)
  if (!text) return catalogue.instruments
  const ranked = MATCHES.flatMap((matches) =>
    catalogue.instruments.filter((instrument) => matches(spellingsOf(instrument), text)),
  )
  return [...new Set([...lookUp(catalogue, text), ...ranked])]
}

/** Returns the filter as a test, with its texts brought to lower case once instead of for each instrument. */
export function compileFilter(filter: CatalogRowFilter): (instrument: Instrument) => boolean {
  const wanted = CATALOG_FILTER_KEYS.filter((key) => filter[key]).map((key) => ({ key, text: lowerText(filter[key]) }))
  return (instrument) => wanted.every(({ key, text }) => instrument[key].toLowerCase() === text)
}

function findBySymbol(catalogue: Catalogue, symbol: string): Instrument | undefined {
  return catalogue.instruments.find((instrument) => spellingsOf(instrument)[0] === symbol)
}

/**
 * The catalogue finds an expired contract by identifier only. That identifier is built from the index contract's, with
 * the month's digits put in.
 */
function findExpired(catalogue: Catalogue, symbol: string): Instrument | undefined {
  const [, product, digits, exchange] = DATED_SYMBOL.exec(symbol) ?? []
  const index = digits && findBySymbol(catalogue, `${product}${INDEX_CONTRACT_DIGITS}${exchange}`)
  return index ? catalogue.find(index.instrumentId.replace(INDEX_CONTRACT_DIGITS, digits)) : undefined
}

/** In lower case, the symbol first. */
function spellingsOf(instrument: Instrument): string[] {
  let spellings = spellingsByInstrument.get(instrument)
  if (!spellings) {
    const { displaySymbol, aliases, names } = instrument
    spellings = [displaySymbol, ...aliases, names.zh, names.en].map(lowerText)
    spellingsByInstrument.set(instrument, spellings)
  }
  return spellings
}
