import { pinyin } from 'pinyin-pro'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { spokenNamesOf, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { lettersAndDigits } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { plainAliases } from '#packages/core/instruments/spelling/plainAliases.ts'
import { readWrittenCode, type WrittenCode } from '#packages/core/instruments/spelling/readWrittenCode.ts'
import { searchedCodeOf, type SearchedCode } from '#packages/core/instruments/spelling/searchedCode.ts'
import { INDEX_CONTRACT_DIGITS } from '#packages/core/markets/futures/futuresProducts.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { CATALOG_FILTER_KEYS, type CatalogRowFilter } from '#packages/core/wire/catalogue.ts'

const BETWEEN_WORDS = /[^\p{L}\p{M}\p{N}]+/u
const DATED_SYMBOL = /^([a-z]+)(\d{4})(\.[a-z]+)$/
const CHINESE = /\p{Script=Han}/u
const MAY_BE_PINYIN = /^[a-z][a-z\d]*$/

/** "btc usdt" and "科创 50" name an instrument. A shorter word such as "P/E" could become one without its sign. */
const NAMES_WITHOUT_SIGNS = /\p{Script=Han}|^(?=.*\p{L}).{4}/u

/** What a search looks at, each text in the form of `lettersAndDigits`. */
interface SearchedTexts extends SearchedCode {
  /** Every way to write the whole code. */
  codes: string[]
  /** Those without an exchange. */
  plainCodes: string[]
  names: string[]
  /** The names in lower case, with the signs that the others lack. */
  signedNames: string[]
  /** `plainCodes` and `names`: what a text may be a part of. */
  parts: string[]
  /** All of these in lines. A search looks at little else, since a text that is nowhere in them can't match. */
  lines: string
}

interface JoinedLines {
  lines: string
  ends: readonly number[]
}

/** The ways in which a text can match, best first. Whoever types TA means PTA's futures, and no name that begins so. */
const MATCHES: ((texts: SearchedTexts, text: string) => boolean)[] = [
  ({ codes, plainCodes }, text) => codes.includes(text) || plainCodes.includes(text),
  ({ symbol }, text) => symbol.startsWith(text),
  ({ names }, text) => names.includes(text),
  ({ parts }, text) => parts.some((part) => part.startsWith(text)),
  ({ plainCodes, signedNames }, text) =>
    plainCodes.some((code) => code.includes(text)) || signedNames.some((name) => holdsText(name, text)),
  ({ code, symbol }, text) => symbol.includes(text) && symbol.indexOf(text) < code.length,
]

const searchedTexts = new WeakMap<Instrument, SearchedTexts>()
const spellingsByInstrument = new WeakMap<Instrument, string[]>()
const bySpelling = new WeakMap<Catalogue, ReadonlyMap<string, readonly Instrument[]>>()
const byWholeText = new WeakMap<Catalogue, ReadonlyMap<string, readonly Instrument[]>>()
const readingsByName = new Map<string, SearchedTexts>()
const linesOfTexts = new WeakMap<Catalogue, JoinedLines>()
const linesOfReadings = new WeakMap<Catalogue, JoinedLines>()

/**
 * Returns the instruments that the text names exactly: by identifier, else by symbol, else by alias or name. More than
 * one result means that the text is ambiguous.
 */
export function lookUp(catalogue: Catalogue, lookup: string): Instrument[] {
  const text = lowerText(lookup)
  const named = catalogue.find(text) ?? findBySymbol(catalogue, text) ?? findExpired(catalogue, text)
  return named ? [named] : [...(spelledIn(catalogue).get(text) ?? [])]
}

/**
 * The same for what a person or a language model has written, where nobody chooses from a list: SH600519, NASDAQ:AAPL or
 * 岚川酒业(600519). The code has to be whole.
 */
export function lookUpWritten(catalogue: Catalogue, written: string): readonly Instrument[] {
  const found = lookUp(catalogue, written)
  if (found.length > 0) return found
  const text = lettersAndDigits(written)
  const code = readWrittenCode(written, { isLookedUp: true })
  if (code.market) {
    const listed = catalogue.instruments.filter((instrument) => isCodeOf(instrument, code))
    // A coin that several exchanges trade: the text may name one of them.
    const named = listed.filter((instrument) => searchedTextsOf(instrument).codes.includes(text))
    if (listed.length > 0) return named.length > 0 ? named : listed
  }
  const canBeWhole = NAMES_WITHOUT_SIGNS.test(text)
  const named = beginningWith(catalogue, text).filter((instrument) => {
    const texts = searchedTextsOf(instrument)
    const isWhole = canBeWhole && (texts.codes.includes(text) || texts.names.includes(text))
    return isWhole || isCodeWithName(texts, text)
  })
  return named.length > 0 || code.market ? named : lookUp(catalogue, code.code)
}

/**
 * Best matches first: by the text as it was typed, by the pinyin of names, and by the code and the market or the name that
 * the text consists of. Otherwise in the catalogue's order. Every instrument matches the empty query.
 */
export function searchCatalogue(catalogue: Catalogue, query: string): readonly Instrument[] {
  if (!query.trim()) return catalogue.instruments
  const text = lettersAndDigits(query)
  if (!text) return []
  const rankBy = (textsOf: (instrument: Instrument) => SearchedTexts) => {
    const holding = holdingAnywhere(catalogue, text, textsOf)
    return MATCHES.flatMap((matches) => holding.filter((instrument) => matches(textsOf(instrument), text)))
  }
  const code = readWrittenCode(query, { isLookedUp: true })
  const inMarket = catalogue.instruments.filter(({ market }) => market === code.market)
  // Several exchanges trade the same coin: "okx:btc" means that of OKX.
  const onExchange = code.type
    ? inMarket.filter((instrument) => searchedTextsOf(instrument).codes.some((own) => own.startsWith(text)))
    : []
  // "*ST" means the shares that bear this sign, and not all that are called ST.
  const typed = lowerText(query)
  const bears = (instrument: Instrument) => searchedTextsOf(instrument).signedNames.some((name) => name.includes(typed))
  const bearing = typed === text ? [] : holdingAnywhere(catalogue, typed, searchedTextsOf).filter(bears)
  const found = new Set([
    ...lookUp(catalogue, query),
    ...bearing,
    ...rankBy(searchedTextsOf),
    ...(MAY_BE_PINYIN.test(text) ? rankBy(readingsOf) : []),
    ...onExchange,
    ...inMarket.filter((instrument) => isCodeOf(instrument, code)),
    ...inMarket.filter((instrument) => isCodeOf(instrument, code, { isBeginning: true })),
  ])
  if (found.size > 0) return [...found]
  return beginningWith(catalogue, text).filter((one) =>
    isCodeWithName(searchedTextsOf(one), text, { isBeginning: true }),
  )
}

/**
 * The instruments in whose lines a text stands. Questions are searched for names word by word, so the lines of the whole
 * catalogue are one text: one search through it takes a third of the time of a look at each instrument.
 */
function holdingAnywhere(
  catalogue: Catalogue,
  text: string,
  textsOf: (instrument: Instrument) => SearchedTexts,
): readonly Instrument[] {
  const { lines, ends } = linesOf(catalogue, textsOf)
  const holding: Instrument[] = []
  for (let at = lines.indexOf(text); at >= 0;) {
    const place = lastIndexWhere(ends.length, (index) => ends[index]! <= at) + 1
    holding.push(catalogue.instruments[place]!)
    at = lines.indexOf(text, ends[place])
  }
  return holding
}

/** The lines of all instruments, and where those of each end. */
function linesOf(catalogue: Catalogue, textsOf: (instrument: Instrument) => SearchedTexts): JoinedLines {
  const known = textsOf === readingsOf ? linesOfReadings : linesOfTexts
  let joined = known.get(catalogue)
  if (!joined) {
    const lines = catalogue.instruments.map((instrument) => `${textsOf(instrument).lines}\n`)
    let end = 0
    joined = { lines: lines.join(''), ends: lines.map(({ length }) => (end += length)) }
    known.set(catalogue, joined)
  }
  return joined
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

/** The instruments that a spelling stands for. */
function spelledIn(catalogue: Catalogue): ReadonlyMap<string, readonly Instrument[]> {
  let known = bySpelling.get(catalogue)
  if (!known) bySpelling.set(catalogue, (known = groupByText(catalogue, spellingsOf)))
  return known
}

/** The instruments with whose code or name a text begins, in the catalogue's order. */
function beginningWith(catalogue: Catalogue, text: string): Instrument[] {
  let known = byWholeText.get(catalogue)
  if (!known) {
    const textsOf = (instrument: Instrument) => {
      const { codes, names } = searchedTextsOf(instrument)
      return [...codes, ...names]
    }
    byWholeText.set(catalogue, (known = groupByText(catalogue, textsOf)))
  }
  const found = new Set<Instrument>()
  for (let length = 1; length <= text.length; length++) {
    for (const instrument of known.get(text.slice(0, length)) ?? []) found.add(instrument)
  }
  return found.size > 0 ? catalogue.instruments.filter((instrument) => found.has(instrument)) : []
}

/** The instruments of each text, in the catalogue's order. A long text can name hundreds of them. */
function groupByText(catalogue: Catalogue, textsOf: (instrument: Instrument) => string[]) {
  const found = new Map<string, Instrument[]>()
  for (const instrument of catalogue.instruments) {
    for (const text of new Set(textsOf(instrument))) {
      const others = found.get(text)
      if (others) others.push(instrument)
      else found.set(text, [instrument])
    }
  }
  return found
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

interface Completeness {
  /** Whether the beginning of the code or the name is enough. */
  isBeginning?: boolean
}

function isCodeOf(instrument: Instrument, { code, market, type }: WrittenCode, { isBeginning }: Completeness = {}) {
  if (instrument.market !== market || (type && instrument.type !== type)) return false
  const text = lettersAndDigits(code)
  const { plainCodes } = searchedTextsOf(instrument)
  // Hong Kong's codes may lack some of their leading zeros: 00700, 0700 and 700 are the same.
  if (market === 'HK') return plainCodes.some((own) => new RegExp(`^0*${text}${isBeginning ? '' : '$'}`).test(own))
  return plainCodes.some((own) => (isBeginning ? own.startsWith(text) : own === text))
}

/** What goes over several words begins with one. Else "rsi" would be found in "US Dollar / Singapore Dollar". */
function holdsText(name: string, text: string): boolean {
  if (name.includes(text)) return true
  const words = name.split(BETWEEN_WORDS)
  return words.some((_, place) => words.slice(place).join('').startsWith(text))
}

function isCodeWithName({ codes, names }: SearchedTexts, text: string, { isBeginning }: Completeness = {}): boolean {
  const isRest = (rest: string) => (own: string) => (isBeginning ? own.startsWith(rest) : own === rest)
  const joins = (first: string[], second: string[]) =>
    first.some((one) => one && text.startsWith(one) && text !== one && second.some(isRest(text.slice(one.length))))
  return joins(codes, names) || joins(names, codes)
}

function searchedTextsOf(instrument: Instrument): SearchedTexts {
  let texts = searchedTexts.get(instrument)
  if (!texts) {
    const { displaySymbol, aliases, market, exchange, futures } = instrument
    const { code, symbol } = searchedCodeOf(displaySymbol)
    const ownAliases = plainAliases(aliases).map(lettersAndDigits)
    // A product's code stands for its main contract.
    const product = futures?.kind === 'main' ? [code.replace(/\d+$/, '')] : []
    const plainCodes = [...new Set([code, ...product, ...ownAliases])]
    const signedNames = spokenNamesOf(instrument).map((name) => name.normalize('NFKC').toLowerCase())
    const names = signedNames.map(lettersAndDigits)
    const withExchange = [displaySymbol, market + code, exchange + code, ...aliases].map(lettersAndDigits)
    const codes = [...new Set([symbol, code, ...withExchange])]
    const parts = [...plainCodes, ...names]
    texts = {
      code,
      symbol,
      codes,
      plainCodes,
      names,
      signedNames,
      parts,
      lines: [...new Set([...codes, ...parts, ...signedNames])].join('\n'),
    }
    searchedTexts.set(instrument, texts)
  }
  return texts
}

/** The full pinyin and the initials of the Chinese name, with "v" for "ü" as keyboards have it. */
function readingsOf({ names: { zh } }: Instrument): SearchedTexts {
  let readings = readingsByName.get(zh)
  if (!readings) {
    const syllables = CHINESE.test(zh)
      ? pinyin(zh.replaceAll(/\s/g, ''), { toneType: 'none', type: 'array', v: true })
      : []
    const texts = [syllables.join(''), syllables.map((syllable) => syllable[0]).join('')].map(lettersAndDigits)
    const own = { names: texts, signedNames: texts, parts: texts, lines: texts.join('\n') }
    readingsByName.set(zh, (readings = { code: '', symbol: '', codes: [], plainCodes: [], ...own }))
  }
  return readings
}
