/*
 * Finds the instruments that fit a typed text and puts them in order. The scorer gives a candidate
 * the number of the first test that holds, and the ranking sorts by that number. The composer's
 * search gathers candidates from the watchlist, the catalogue and, for pinyin, the full stock
 * list, ranks them, and moves whole matches to the front. Query and names pass through the same
 * reduction before the scorer compares them. A separate resolver takes a text as one whole
 * instrument and uses no scores.
 */
import { getLocale } from '#app/i18n/i18n.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { catalogNamesOf } from '#market-data/instruments/instrumentNames.ts'
import { loadStockList, searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { lettersAndDigits, signedNameCheck } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { plainAliases } from '#packages/core/instruments/spelling/plainAliases.ts'
import { searchedCodeOf, wholeCodesOf } from '#packages/core/instruments/spelling/searchedCode.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

type Searched = Pick<StockInfo, 'code' | 'name' | 'aliases'>
type Pinyin = typeof import('#market-data/instruments/pinyin/pinyinKeys.ts')

export interface InstrumentMatch {
  match: boolean
  /** From 0 to 100. */
  score: number
}

const MAX_RESULTS = 8
const LETTERS = /^[a-z]+$/i
const NO_MATCH: InstrumentMatch = { match: false, score: 0 }

/**
 * How well an instrument fits what was typed. The first test that holds decides. Without the converter, Chinese names
 * are not found by their pinyin.
 */
export function scoreInstrumentMatch(stock: Searched, typed: string, pinyin?: Pinyin): InstrumentMatch {
  const query = plainName(typed)
  // A blank text matches with score 0, while a text of which the reduction leaves nothing matches
  // no instrument.
  if (!query) return { match: !typed.trim(), score: 0 }
  const aliases = [...new Set(plainAliases(stock.aliases).map(plainName).filter(Boolean))]
  const { code, symbol } = searchedCodeOf(stock.code)
  const name = plainName(stock.name)
  // The query is not empty from here on, so without the converter these empty keys fail each
  // pinyin test by themselves.
  const keysOf = (text: string) => pinyin?.pinyinKeys(text) ?? { full: '', initials: '' }
  const { full, initials } = keysOf(stock.name)
  const isLoose = (text: string) => pinyin?.matchPinyinLoose(text, query) === true
  // The pairs of one alias come before those of the next, so the first alias with a test that
  // holds decides. Without one the result is undefined, and the chain of tests goes on.
  const aliasScore = (scores: (alias: string) => [holds: boolean, score: number][]) =>
    aliases.flatMap(scores).find(([holds]) => holds)?.[1]
  const spellings = [
    code,
    name,
    full,
    initials,
    ...aliases.flatMap((alias) => [alias, ...Object.values(keysOf(alias))]),
  ]
  // Only a text of two or more words can pass the last test, where each word may be found in a
  // different spelling, say one in the code and another in the name.
  const words = typed.split(/\s+/).map(lettersAndDigits).filter(Boolean)

  // The order decides, not the size: a query inside the code gets 80 even when the name begins
  // with it, which alone would give 90.
  const score =
    (symbol.startsWith(query) && 100) ||
    (code.includes(query) && 80) ||
    (name.startsWith(query) && 90) ||
    (name.includes(query) && 70) ||
    aliasScore((alias) => [
      [alias.startsWith(query), 88],
      [alias.includes(query), 68],
    ]) ||
    (initials.startsWith(query) && 85) ||
    (initials.includes(query) && 60) ||
    (full.startsWith(query) && 83) ||
    (full.includes(query) && 55) ||
    aliasScore((alias) => {
      const keys = keysOf(alias)
      return [
        [keys.initials.startsWith(query), 82],
        [keys.initials.includes(query), 58],
        [keys.full.startsWith(query), 80],
        [keys.full.includes(query), 53],
      ]
    }) ||
    (isLoose(stock.name) && 50) ||
    (aliases.some(isLoose) && 48) ||
    (words.length > 1 && words.every((word) => spellings.some((spelling) => spelling.includes(word))) && 40)
  return score ? { match: true, score } : NO_MATCH
}

/** The same in either Chinese script. */
function plainName(text: string): string {
  return simplifiedText(lettersAndDigits(text))
}

/** The best first. */
export function searchInstruments(
  candidates: readonly StockInfo[],
  typed: string,
  { limit = MAX_RESULTS, pinyin }: { limit?: number; pinyin?: Pinyin | undefined } = {},
): StockInfo[] {
  // The scorer lets a blank text match, so without this line it would list the first candidates by
  // length of code.
  if (!typed.trim()) return []
  // Equal scores are settled by the shorter code, then by the codes' own order, so the result does
  // not depend on the order of the sources.
  return candidates
    .map((stock) => ({ stock, ...scoreInstrumentMatch(stock, typed, pinyin) }))
    .filter(({ match }) => match)
    .toSorted(
      (a, b) =>
        b.score - a.score ||
        a.stock.code.length - b.stock.code.length ||
        a.stock.code.localeCompare(b.stock.code, 'zh-CN'),
    )
    .slice(0, limit)
    .map(({ stock }) => stock)
}

/**
 * Looks through the user's own list and the catalogue. For letters that a Chinese reader of the mainland's edition has
 * typed, it also looks through all its stocks.
 */
export async function searchForComposer(
  typed: string,
  watchlist: readonly StockInfo[],
  signal: AbortSignal,
): Promise<StockInfo[]> {
  // A digit or a Chinese character in the text makes this false, and then neither the full list
  // nor the converter is loaded.
  const readsPinyin = EDITION === 'cn' && getLocale().startsWith('zh') && LETTERS.test(lettersAndDigits(typed))
  // One failure rejects the whole search, so the caller has to have something else to show.
  const [found, stocks, pinyin] = await Promise.all([
    searchUniverse({ keyword: typed, limit: MAX_RESULTS, pickerOnly: true }, signal),
    readsPinyin ? loadStockList() : [],
    readsPinyin ? importWithRecovery(() => import('#market-data/instruments/pinyin/pinyinKeys.ts')) : undefined,
  ])
  // For an instrument in several sources the last one's object is kept, at the place of the first.
  const known = new Map([...watchlist, ...found.items, ...stocks].map((stock) => [canonicalSymbolKey(stock), stock]))
  const ranked = searchInstruments([...known.values()], typed, { pinyin })
  const text = lettersAndDigits(typed)
  const isSignedName = signedNameCheck(typed)
  // An instrument whose complete code or name was typed goes to the front, whatever its score.
  const whole = found.items.filter((stock) => {
    const names = namesOf(stock)
    return isSignedName(names) || [...wholeCodesOf(stock), ...names.map(lettersAndDigits)].includes(text)
  })
  // The catalogue also knows names in other languages, so what it has found comes last, too.
  const inOrder = [...whole, ...ranked, ...found.items].map((stock) => [canonicalSymbolKey(stock), stock] as const)
  // A Map keeps a key at its first place, so an instrument in several lists keeps its best rank.
  // Duplicates go before the cut, or they would use up places.
  return [...new Map(inOrder).values()].slice(0, MAX_RESULTS)
}

function namesOf({ name, instrumentId }: StockInfo): string[] {
  return [name, ...Object.values(catalogNamesOf(instrumentId)?.localizedNames ?? {})]
}

/** What somebody means who has typed an instrument whole. With a market in the text, only that market's code counts. */
export function resolveTypedInstrument(
  typed: string,
  candidates: readonly StockInfo[],
): { stock: StockInfo; exact: boolean } | null {
  const text = typed.trim()
  if (!text || candidates.length === 0) return null
  const compact = upperText(text.replaceAll(/\s/g, ''))
  // "000001 .sh" has become "000001.SH" and gives the head "000001" and the market "SH". Without a
  // dot the market is undefined.
  const [head = '', market] = compact.split('.')
  const codeOf = (stock: StockInfo) => upperText(toQualifiedCode(stock))
  const isTyped = (stock: StockInfo) =>
    /^\d{6}$/.test(head) && (market ? codeOf(stock) === compact : codeOf(stock).split('.')[0] === head)
  // A code goes before a name, and the first candidate wins where two markets share the code.
  const exact = candidates.find(isTyped) ?? candidates.find(({ name }) => name.trim() === text)
  if (exact) return { stock: exact, exact: true }
  // A single candidate is returned as a guess, marked as not exact. Among several nothing is
  // guessed.
  return candidates.length === 1 ? { stock: candidates[0]!, exact: false } : null
}
