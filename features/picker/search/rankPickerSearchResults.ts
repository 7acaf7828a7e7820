/*
 * Merges the answers of several search scopes into one list without duplicates, the best matches
 * first. Each instrument gets a tier from how its codes, names and pinyin readings fit the
 * keyword, and the tier goes into a row of numbers in which lower is better. Rows are compared
 * from left to right, so a number counts only where those before it are equal. The mainland
 * edition adds scope, exchange and listing to that row.
 */
import { displayCodeOf, type PickerInstrument } from '#features/picker/PickerInstrument.ts'
import type { PinyinKeys } from '#market-data/instruments/pinyin/pinyinKeys.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import { lettersAndDigits, signedNameCheck } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { wholeCodesOf } from '#packages/core/instruments/spelling/searchedCode.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { EDITION } from '#packages/core/markets/edition.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'

const EXCHANGE_ORDER = ['SH', 'SZ', 'BJ']
const CHINESE = /\p{Script=Han}/u
/** Letters, and digits as in "hs300". */
export const MAY_BE_PINYIN = /^[a-z]+\d*$/i

/** The keyword is one of the instrument's spellings, begins its code, begins a name, or stands somewhere in them. */
type MatchTier = 0 | 1 | 1.5 | 2

interface Ranking {
  edition: typeof EDITION
  /** Absent until the converter has loaded. */
  pinyinKeys?: ((name: string) => PinyinKeys) | undefined
}

export function pickerMatchTier(item: PickerInstrument, typed: string, { edition, pinyinKeys }: Ranking): MatchTier {
  const keyword = lettersAndDigits(typed)
  // Every text begins with an empty keyword, so without this line each instrument would rank at
  // least as a code match.
  if (!keyword) return 2
  const isMainland = edition === 'cn'
  const code = displayCodeOf(item)
  const { name, aliases = [], localizedNames = {} } = item
  const names = isMainland ? [name, ...aliases, localizedNames['zh-CN'] ?? '', localizedNames['zh-TW'] ?? ''] : [name]
  // The letters before the digits of a contract: a display code "rb2505" gives "rb", so typing
  // "rb" is a whole match and not just a beginning.
  const productCode = isMainland && /^[a-z]+(?=\d)/i.exec(code)?.[0]
  const codes = [item.code, code, writtenCodeText(item), code.split('.')[0] ?? '', productCode || '']
  const begins = (text: string) => lettersAndDigits(text).startsWith(keyword)
  const whole = [...codes, ...names, ...Object.values(localizedNames)].map(lettersAndDigits)
  if ([...whole, ...wholeCodesOf(item)].includes(keyword)) return 0
  // Empty until the converter has loaded. Instruments then rank by codes and names alone, and the
  // caller ranks again when the converter arrives.
  const readings =
    isMainland && pinyinKeys && MAY_BE_PINYIN.test(keyword)
      ? names.filter((text) => CHINESE.test(text)).flatMap((text) => Object.values(pinyinKeys(text)))
      : []
  if (readings.includes(keyword)) return 0
  // Codes go before names: "60" gives tier 1 if a code begins with it, and 1.5 if only a name
  // does.
  if (codes.some(begins)) return 1
  return [...names, ...readings].some(begins) ? 1.5 : 2
}

/** Lists each instrument once, under the first scope that found it. */
export function rankPickerSearchResults(
  results: readonly { items: readonly PickerInstrument[] }[],
  keyword: string,
  ranking: Ranking,
): PickerInstrument[] {
  const isSignedName = signedNameCheck(keyword)
  // A map keeps the order of insertion and the sort is stable, so rows of equal rank stay in the
  // order of the scopes and their answers.
  const rows = new Map<string, { item: PickerInstrument; rank: number[] }>()
  for (const [scopeOrder, { items }] of results.entries()) {
    for (const item of items) {
      const key = toQualifiedCode(item)
      if (rows.has(key)) continue
      const tier = pickerMatchTier(item, keyword, ranking)
      // Within one call all ranks have the same length, which `compareRanks` relies on: six
      // numbers for the mainland, two otherwise, the signed name included.
      const rank = ranking.edition === 'cn' ? mainlandRank(item, keyword, tier, scopeOrder) : [tier]
      const isSigned = isSignedName([item.name, ...Object.values(item.localizedNames ?? {})])
      rows.set(key, { item, rank: [isSigned ? 0 : 1, ...rank] })
    }
  }
  return [...rows.values()].sort((a, b) => compareRanks(a.rank, b.rank)).map(({ item }) => item)
}

/** A pair counts as named by its first half: whoever types BTC or XAU means BTC/USDT or XAU/USD. */
function mainlandRank(item: PickerInstrument, keyword: string, tier: MatchTier, scopeOrder: number): number[] {
  // With "btc", a BTC/USDT of tier 1 moves up to 0. The fourth number returned then keeps it
  // behind a true whole match of the same scope and exchange.
  const isPromoted = tier > 0 && lowerText(item.code).startsWith(`${lowerText(keyword)}/`)
  // Markets outside the list share the number 3, after the three exchanges.
  const exchangeOrder = EXCHANGE_ORDER.includes(item.market)
    ? EXCHANGE_ORDER.indexOf(item.market)
    : EXCHANGE_ORDER.length
  const isMainListing = item.productType === 'futures-continuous'
  return [isPromoted ? 0 : tier, scopeOrder, exchangeOrder, Number(isPromoted), Number(!isMainListing)]
}

function compareRanks(a: number[], b: number[]): number {
  // The first difference decides: [0, 1, 0] goes before [0, 2, 0]. No difference gives -1, and
  // thus a tie.
  const index = a.findIndex((value, i) => value !== b[i])
  return index < 0 ? 0 : a[index]! - b[index]!
}
