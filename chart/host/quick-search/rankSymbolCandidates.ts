import { instrumentLookupOf } from '#market-data/instruments/instrumentLookup.ts'
import { catalogNamesOf } from '#market-data/instruments/instrumentNames.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { lettersAndDigits, signedNameCheck } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { plainAliases } from '#packages/core/instruments/spelling/plainAliases.ts'
import { searchedCodeOf, wholeCodesOf, type SearchedCode } from '#packages/core/instruments/spelling/searchedCode.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { AssetType } from '#packages/core/markets/assetType.ts'
import { productByMainSymbol } from '#packages/core/markets/futures/futuresProducts.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export type PinyinScorer = (candidate: StockInfo, query: string) => number

const SCORES = {
  signedName: 230,
  exactCode: 220,
  codeStart: 180,
  /** A code loses a point for each character that is still to be typed, up to this many. */
  maxUntyped: 24,
  inCode: 140,
  /** Letters inside a code count for less than a name's pinyin. */
  lettersInCode: 58,
  perSkippedCharacter: 2,
  nameStart: 90,
  inName: 56,
}

/** Decides between instruments that share a code, such as the stock and the index 000001. */
const TYPE_BONUS: Partial<Record<AssetType, number>> = { stock: 2, index: 1 }
/** A product's main contract comes before its months, but "hs300" means the index and not its futures. */
const MAIN_CONTRACT_BONUS = 0.5

const codeOrder = new Intl.Collator('zh-CN')

interface Candidate extends SearchedCode {
  stock: StockInfo
  key: string
  wholeCodes: string[]
}

/** Each key that is typed reads all stocks of the mainland again. */
const candidates = new WeakMap<StockInfo, Candidate | null>()

/**
 * Returns the best matches first. Without a scorer, pinyin is not looked at. The catalogue reads more spellings than this
 * ranking, so what it has `found` for this very text follows in its own order.
 */
export function rankSymbolCandidates(
  records: readonly StockInfo[],
  query: string,
  limit: number,
  scorePinyin?: PinyinScorer,
  found: readonly StockInfo[] = [],
): StockInfo[] {
  const text = lettersAndDigits(query)
  const isSignedName = signedNameCheck(query)
  const best = new Map<string, { candidate: Candidate; score: number }>()
  for (const [index, record] of [...found, ...records].entries()) {
    const candidate = text ? candidateOf(record) : null
    if (!candidate) continue
    const score = Math.max(
      isSignedName([candidate.stock.name]) ? SCORES.signedName : scoreSymbolMatch(candidate, text, scorePinyin),
      index < found.length ? -index : -Infinity,
    )
    if (score > (best.get(candidate.key)?.score ?? -Infinity)) best.set(candidate.key, { candidate, score })
  }
  return [...best.values()]
    .sort((a, b) => b.score - a.score || compareCodes(a.candidate.stock.code, b.candidate.stock.code))
    .slice(0, limit)
    .map(({ candidate }) => candidate.stock)
}

function candidateOf(record: StockInfo): Candidate | null {
  let candidate = candidates.get(record)
  if (candidate === undefined) {
    const stock =
      record.availabilityStatus === 'unsupported' ? null : normalizeStockInfo(record, { codeStyle: 'compact' })
    const key = stock ? toQualifiedCode(stock) : ''
    candidate = stock && { stock, key, wholeCodes: wholeCodesOf(stock), ...searchedCodeOf(key) }
    candidates.set(record, candidate)
  }
  return candidate
}

/** Returns minus infinity when nothing matches. */
function scoreSymbolMatch(candidate: Candidate, text: string, scorePinyin?: PinyinScorer): number {
  const { type, code } = candidate.stock
  // The gold exchange's AU9999 only looks like one.
  const isMain = Boolean(productByMainSymbol.get(code)?.indexSymbol)
  return scoreText(candidate, text, scorePinyin) + (isMain ? MAIN_CONTRACT_BONUS : (TYPE_BONUS[type] ?? 0))
}

export function hasLetters(query: string): boolean {
  return /[a-z]/i.test(query)
}

function scoreText(candidate: Candidate, text: string, scorePinyin?: PinyinScorer): number {
  const { stock, code, symbol, wholeCodes } = candidate
  const position = code.indexOf(text)
  if (wholeCodes.includes(text)) return SCORES.exactCode
  if (position === 0 || symbol.startsWith(text))
    return SCORES.codeStart - clamp(code.length - text.length, 0, SCORES.maxUntyped)

  const skipped = position < 0 ? Infinity : position * SCORES.perSkippedCharacter
  const pinyinScore = hasLetters(text) ? scorePinyin?.(stock, text) : undefined
  if (position > 0 && pinyinScore === undefined) return SCORES.inCode - skipped
  return Math.max(SCORES.lettersInCode - skipped, scoreName(stock, text), pinyinScore ?? -Infinity)
}

/** A record has one name, but its reader may see and type that of another language. */
function scoreName(stock: StockInfo, text: string): number {
  const { name, aliases, instrumentId } = stock
  const known = catalogNamesOf(instrumentId) ?? catalogNamesOf(instrumentLookupOf(stock))
  const translations = Object.values(known?.localizedNames ?? {})
  const names = [name, ...translations, ...plainAliases(aliases)].map(lettersAndDigits)
  if (names.some((each) => each.startsWith(text))) return SCORES.nameStart
  return names.some((each) => each.includes(text)) ? SCORES.inName : -Infinity
}

function compareCodes(a: string, b: string): number {
  return a.length - b.length || codeOrder.compare(a, b)
}
