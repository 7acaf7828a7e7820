import { instrumentLookupOf } from '#market-data/instruments/instrumentLookup.ts'
import { catalogNamesOf } from '#market-data/instruments/instrumentNames.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { AssetType } from '#packages/core/markets/assetType.ts'

export type PinyinScorer = (candidate: StockInfo, query: string) => number

const SCORES = {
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

const codeOrder = new Intl.Collator('zh-CN')

/** Returns the best matches first. Without a scorer, pinyin is not looked at. */
export function rankSymbolCandidates(
  records: readonly StockInfo[],
  query: string,
  limit: number,
  scorePinyin?: PinyinScorer,
): StockInfo[] {
  const text = query.replaceAll(/\s/g, '')
  const best = new Map<string, { candidate: StockInfo; score: number }>()
  for (const record of records) {
    const candidate = normalizeStockInfo(record, { codeStyle: 'compact' })
    if (!candidate || record.availabilityStatus === 'unsupported') continue
    const score = scoreSymbolMatch(candidate, text, scorePinyin)
    if (score === -Infinity) continue
    const key = toQualifiedCode(candidate)
    if (score > (best.get(key)?.score ?? -Infinity)) best.set(key, { candidate, score })
  }
  return [...best.values()]
    .sort((a, b) => b.score - a.score || compareCodes(a.candidate.code, b.candidate.code))
    .slice(0, limit)
    .map(({ candidate }) => candidate)
}

/** Returns minus infinity when nothing matches. */
export function scoreSymbolMatch(candidate: StockInfo, query: string, scorePinyin?: PinyinScorer): number {
  const text = query.trim().toLowerCase()
  return text ? scoreText(candidate, text, scorePinyin) + (TYPE_BONUS[candidate.type] ?? 0) : -Infinity
}

export function hasLetters(query: string): boolean {
  return /[a-z]/i.test(query)
}

function scoreText(candidate: StockInfo, text: string, scorePinyin?: PinyinScorer): number {
  // Only letters and digits can be typed, so "btcusdt" has to find BTC/USDT.
  const code = candidate.code.toLowerCase().replaceAll('/', '')
  const position = code.indexOf(text)
  if (code === text) return SCORES.exactCode
  if (position === 0) return SCORES.codeStart - Math.min(SCORES.maxUntyped, code.length - text.length)

  const skipped = position < 0 ? Infinity : position * SCORES.perSkippedCharacter
  const pinyinScore = hasLetters(text) ? scorePinyin?.(candidate, text) : undefined
  if (position > 0 && pinyinScore === undefined) return SCORES.inCode - skipped
  return Math.max(SCORES.lettersInCode - skipped, scoreName(candidate, text), pinyinScore ?? -Infinity)
}

/** A record has one name, but its reader may see and type that of another language. Spaces do not count. */
function scoreName(candidate: StockInfo, text: string): number {
  const { name, aliases = [], instrumentId } = candidate
  const known = catalogNamesOf(instrumentId) ?? catalogNamesOf(instrumentLookupOf(candidate))
  const translations = Object.values(known?.localizedNames ?? {})
  const [typed = '', ...names] = [text, name, ...translations, ...aliases].map((each) =>
    each.toLowerCase().replaceAll(/\s/g, ''),
  )
  if (names.some((each) => each.startsWith(typed))) return SCORES.nameStart
  return names.some((each) => each.includes(typed)) ? SCORES.inName : -Infinity
}

function compareCodes(a: string, b: string): number {
  return a.length - b.length || codeOrder.compare(a, b)
}
