import { pinyin } from 'pinyin-pro'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { spokenNamesOf, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { INDEX_CONTRACT_DIGITS } from '#packages/core/markets/futures/futuresProducts.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { CATALOG_FILTER_KEYS, type CatalogRowFilter } from '#packages/core/wire/catalogue.ts'

const DATED_SYMBOL = /^([a-z]+)(\d{4})(\.[a-z]+)$/
const CHINESE = /\p{Script=Han}/u
const MAY_BE_PINYIN = /^[a-z][a-z\d]*$/

/** The ways in which a text can match, best first. */
const MATCHES: ((spellings: string[], text: string) => boolean)[] = [
  (spellings, text) => spellings.includes(text),
  (spellings, text) => spellings.some((spelling) => spelling.startsWith(text)),
  (spellings, text) => spellings.some((spelling) => spelling.includes(text)),
]

const spellingsByInstrument = new WeakMap<Instrument, string[]>()
const bySpelling = new WeakMap<Catalogue, ReadonlyMap<string, readonly Instrument[]>>()
const readingsByName = new Map<string, string[]>()

/**
 * Returns the instruments that the text names exactly: by identifier, else by symbol, else by alias or name. More than
 * one result means that the text is ambiguous.
 */
export function lookUp(catalogue: Catalogue, lookup: string): Instrument[] {
  const text = lowerText(lookup)
  const named = catalogue.find(text) ?? findBySymbol(catalogue, text) ?? findExpired(catalogue, text)
  return named ? [named] : [...(spelledIn(catalogue).get(text) ?? [])]
}

/** Best matches first and those by pinyin last, else in the catalogue's order. Every instrument matches the empty query. */
export function searchCatalogue(catalogue: Catalogue, query: string): readonly Instrument[] {
  const text = lowerText(query)
  if (!text) return catalogue.instruments
  const rankBy = (spell: (instrument: Instrument) => string[]) =>
    MATCHES.flatMap((matches) => catalogue.instruments.filter((instrument) => matches(spell(instrument), text)))
  const byPinyin = MAY_BE_PINYIN.test(text) ? rankBy(readingsOf) : []
  return [...new Set([...lookUp(catalogue, text), ...rankBy(spellingsOf), ...byPinyin])]
}

/** Returns the filter as a test, with its texts brought to lower case once instead of for each instrument. */
export function compileFilter(filter: CatalogRowFilter): (instrument: Instrument) => boolean {
  const wanted = CATALOG_FILTER_KEYS.filter((key) => filter[key]).map((key) => ({ key, text: lowerText(filter[key]) }))
  return (instrument) => wanted.every(({ key, text }) => instrument[key].toLowerCase() === text)
}

function findBySymbol(catalogue: Catalogue, symbol: string): Instrument | undefined {
  return spelledIn(catalogue)
    .get(symbol)
    ?.find((instrument) => spellingsOf(instrument)[0] === symbol)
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

/** The instruments that a spelling stands for, in the catalogue's order. A long text can name hundreds of them. */
function spelledIn(catalogue: Catalogue): ReadonlyMap<string, readonly Instrument[]> {
  let known = bySpelling.get(catalogue)
  if (!known) {
    const found = new Map<string, Instrument[]>()
    for (const instrument of catalogue.instruments) {
      for (const spelling of new Set(spellingsOf(instrument))) {
        const others = found.get(spelling)
        if (others) others.push(instrument)
        else found.set(spelling, [instrument])
      }
    }
    bySpelling.set(catalogue, (known = found))
  }
  return known
}

/** Returns the instrument's spellings in lower case, the symbol first. */
function spellingsOf(instrument: Instrument): string[] {
  let spellings = spellingsByInstrument.get(instrument)
  if (!spellings) {
    const { displaySymbol, aliases } = instrument
    spellings = [displaySymbol, ...aliases, ...spokenNamesOf(instrument)].map(lowerText)
    spellingsByInstrument.set(instrument, spellings)
  }
  return spellings
}

/** The full pinyin and the initials of the Chinese name, with "v" for "ü" as keyboards have it. */
function readingsOf({ names: { zh } }: Instrument): string[] {
  let readings = readingsByName.get(zh)
  if (!readings) {
    const syllables = CHINESE.test(zh)
      ? pinyin(zh.replaceAll(/\s/g, ''), { toneType: 'none', type: 'array', v: true })
      : []
    readings = [syllables.join(''), syllables.map((syllable) => syllable[0]).join('')].map(lowerText)
    readingsByName.set(zh, readings)
  }
  return readings
}
