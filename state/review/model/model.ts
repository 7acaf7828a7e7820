// How the review's screens write figures, and how their items become instruments.
import type { Translate } from '#app/i18n/i18n.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MISSING_NUMBER, withRealMinus, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { HOLDING_DECISIONS, type HoldingDecision } from '#packages/core/review/records/ReviewDay.ts'
import {
  IDENTITY_FIELDS,
  type InstrumentIdentity,
  type WatchItem,
  type WatchSource,
} from '#packages/core/review/records/watchItems.ts'

/** How long a toast that offers an undo stays. */
export const UNDO_TOAST_MS = 7000
/**
 * Half of the last digit shown: 0.004 is written as 0.00, while 0.005 itself no longer counts as
 * near zero.
 */
const NEAR_ZERO = 0.005

const BUILTIN_PRESETS = ['my-holdings', 'strong-leads']
const GLOBAL_REVIEW_SUFFIXES = ['SH', 'SZ', 'BJ', 'HK', 'US']

export const WATCH_SOURCE_LABEL_KEYS: Record<WatchSource, string> = {
  sector: 'reviewFlow.stockStep.watchSource.sector',
  dragon: 'reviewFlow.stockStep.watchSource.dragon',
  opportunity: 'reviewFlow.stockStep.watchSource.opportunity',
  news: 'reviewFlow.stockStep.watchSource.news',
  watchlist: 'reviewFlow.stockStep.watchSource.watchlist',
  chart: 'reviewFlow.stockStep.watchSource.chart',
  manual: 'reviewFlow.stockStep.watchSource.manual',
}

/** The `sourceId` of stocks from the day's limit-ups. */
export const LIMIT_UP_SOURCE_ID = 'limit-ups'

const DECISION_LABEL_KEYS: Record<HoldingDecision, string> = {
  hold: 'reviewDomain.decision.hold',
  add: 'reviewDomain.decision.add',
  reduce: 'reviewDomain.decision.reduce',
  exit: 'reviewDomain.decision.exit',
  watch: 'reviewDomain.decision.watch',
}

/**
 * The options keep the order of HOLDING_DECISIONS, not that of the label table.
 */
export const HOLDING_DECISION_OPTIONS = HOLDING_DECISIONS.map((key) => ({ key, labelKey: DECISION_LABEL_KEYS[key] }))

export function decisionLabelKey(decision: unknown): string {
  // The check also narrows the unknown value to a key of the table, so a decision outside the list
  // gets the label for unknown ones.
  return isOneOf(decision, HOLDING_DECISIONS) ? DECISION_LABEL_KEYS[decision] : 'reviewDomain.decision.unknown'
}

/** "+1.23%", and "--" for a missing value. */
export function formatSignedPercent(value: MaybeNumber): string {
  if (!isFiniteNumber(value)) return MISSING_NUMBER
  // A negative number brings its own hyphen from toFixed, so only the plus is added here. The sign
  // is that of the unrounded value: -0.004 becomes "−0.00%", and 0 becomes "+0.00%".
  return withRealMinus(`${value >= 0 ? '+' : ''}${value.toFixed(2)}%`)
}

/**
 * Only an exact zero or a missing value is flat. 0.004 gets the up tone, although isNearZero holds
 * for it.
 */
export function reviewToneClass(value: MaybeNumber): string {
  if (!isFiniteNumber(value) || value === 0) return 'review-tone-flat'
  return value > 0 ? 'review-tone-up' : 'review-tone-down'
}

/** Whether a value would show as 0.00. */
export function isNearZero(value: MaybeNumber): boolean {
  return isFiniteNumber(value) && Math.abs(value) < NEAR_ZERO
}

/** An amount in ten thousands. */
export function formatMoneyflowBadge(amountWan: number, t: Translate): string {
  // The sign travels apart from the amount, which is therefore formatted from its absolute value.
  // -15000 gives "−" and 150,000,000, written as 1.50亿 in Chinese.
  const sign = amountWan > 0 ? '+' : amountWan < 0 ? '−' : ''
  return t('reviewFlow.convergeBadge.moneyflow', { sign, amount: formatCompactAmount(Math.abs(amountWan) * WAN) })
}

/** Neither value ever stands in for the other. */
export function pickQuoteValue(wantsRealtime: boolean, realtime: unknown, settled: unknown): number | null {
  // A realtime value that is missing gives null even when a settled one is at hand, so the caller
  // can show the gap.
  const value = wantsRealtime ? realtime : settled
  return isFiniteNumber(value) ? value : null
}

export function toReviewInstrument(
  code: string,
  name: string,
  market: string,
  type = 'stock',
  identity: InstrumentIdentity = {},
): StockInfo {
  // Empty identity fields are left out altogether, so that spreading them below can't overwrite
  // the code, name or type with nothing.
  const known = Object.fromEntries(
    IDENTITY_FIELDS.flatMap((field) => (identity[field] ? [[field, identity[field]]] : [])),
  )
  const base = { code, name, type, ...known }
  // A market that doesn't fit the code may make the first attempt fail, so the second leaves the
  // market out. If that fails too, the values are returned as they came, which means that callers
  // get an instrument in any case but can't rely on its code being normalized.
  const resolved = resolve({ ...base, market }) ?? resolve(base)
  return resolved ?? ({ code, name, market, type } as StockInfo)
}

export function watchItemToInstrument(
  item: Pick<WatchItem, 'symbol' | 'name' | 'market' | 'type'> & InstrumentIdentity,
): StockInfo {
  const { symbol, name, market, type } = item
  // The whole item is passed as the identity, of which only the IDENTITY_FIELDS are read. An item
  // without a type falls to the default, 'stock'.
  return toReviewInstrument(symbol, name || symbol, market, type, item)
}

/** Funds and indices of the mainland are none. */
export function isAShareStock(
  instrument: { code: string; name?: string; type?: string; kind?: string; market?: string } | null | undefined,
): boolean {
  if (!instrument) return false
  const { code, name, type, kind } = instrument
  // The same two attempts as in toReviewInstrument, but without its last resort: what can't be
  // resolved is no A-share.
  const resolved = resolve(instrument) ?? resolve({ code, name, type, kind })
  return resolved?.type === 'stock' && isAShareMarket(resolved.market)
}

/** The exchange under which a symbol is reviewed. */
export function reviewMarketOfSymbol(symbol: string): string {
  const suffix = upperText(splitSuffix(symbol).suffix)
  // Both answers are worked out, and the edition picks one. 00700.HK goes to SH in the mainland
  // edition and to HK in the global one; AAPL, without a suffix, goes to SH or US.
  return byEdition({
    cn: suffix === 'SZ' || suffix === 'BJ' ? suffix : 'SH',
    global: GLOBAL_REVIEW_SUFFIXES.includes(suffix) ? suffix : 'US',
  })
}

export function emptySectorDetail(sector: { id: string } | null | undefined) {
  // The lists are new on each call, so a caller that fills one doesn't change another's.
  return { id: sector?.id ?? '', leaders: [], members: [], news: [] }
}

export function isBuiltinWorkflowPreset(id: string | null | undefined): boolean {
  return BUILTIN_PRESETS.includes(id ?? '')
}

export function newReviewRequestId(): string {
  return crypto.randomUUID()
}

/**
 * The one place where the code style is set, so that building an instrument and testing for an
 * A-share treat codes alike.
 */
function resolve(raw: object): StockInfo | null {
  return normalizeStockInfo(raw, { codeStyle: 'preserve' })
}
