/*
 * Checks one bar or quote and returns either the same record or null with the reasons. The checks
 * go from time to prices, envelope and volume, and the first fault ends them, so `issues`
 * describes one kind of fault. Each refusal is logged as one warning, while an accepted record is
 * not logged. No step writes to the record.
 */
import { createLogger, type Logger } from '#packages/core/logging/createLogger.ts'

const PRICE_FIELDS = ['open', 'high', 'low', 'close'] as const

interface OhlcRecord {
  time: number
  open?: number | undefined
  high?: number | undefined
  low?: number | undefined
  close: number
  volume?: number | undefined
}

interface OhlcValidationOptions {
  /** A quote may carry its last price alone; a bar needs all four. */
  kind?: 'bar' | 'history' | 'quote'
  symbol?: string | undefined
  timeframe?: string | undefined
  logger?: Pick<Logger, 'warn'>
}

interface OhlcValidation<Bar> {
  /** The very record that was given, or null when it is refused. */
  bar: Bar | null
  /**
   * The literal type keeps any result from claiming a repair.
   */
  corrected: false
  issues: string[]
}

const REFUSALS = {
  time: { code: 'invalid-time', message: 'bar.time 非法（NaN/<=0），已拒绝' },
  barPrices: { code: 'invalid', message: 'bar 含非法字段（NaN/Infinity），已拒绝（清洗只在 qualityv3）' },
  barEnvelope: { code: 'invalid-envelope', message: 'OHLC 不变量失败，已拒绝（不在客户端修复）' },
  barVolume: { code: 'invalid-volume', message: 'volume 非法，已拒绝' },
  quotePrice: { code: 'invalid-quote', message: 'quote 价格非法（NaN/Infinity），已拒绝' },
  quoteEnvelope: { code: 'invalid-envelope', message: 'quote OHLC 不变量失败，已拒绝（不在客户端修复）' },
  quoteVolume: { code: 'invalid-volume', message: 'quote volume 非法，已拒绝' },
}

/**
 * `refusal` picks the code and message for the log, and `issues` goes to both the log and the
 * caller.
 */
interface Fault {
  refusal: keyof typeof REFUSALS
  issues: string[]
}

const defaultLogger = createLogger('Bars')

/** The one gate for bars and quotes. It accepts or refuses; repairing is the data service's job. */
export function validateOhlcBar<Bar extends OhlcRecord>(
  bar: Bar,
  options: OhlcValidationOptions = {},
): OhlcValidation<Bar> {
  // `history` and a missing kind take the same path as `bar`; only `quote` has looser price rules.
  const fault = timeFault(bar) ?? (options.kind === 'quote' ? quoteFault(bar) : barFault(bar))
  if (!fault) return { bar, corrected: false, issues: [] }

  const { symbol, timeframe, logger = defaultLogger } = options
  const { code, message } = REFUSALS[fault.refusal]
  logger.warn(`[ohlcValidator] ${message}`, { code, symbol, timeframe, time: bar.time, bar, issues: fault.issues })
  return { bar: null, corrected: false, issues: fault.issues }
}

function timeFault({ time }: OhlcRecord): Fault | null {
  return Number.isFinite(time) && time > 0 ? null : { refusal: 'time', issues: [`invalid_time=${time}`] }
}

function barFault(bar: OhlcRecord): Fault | null {
  // The envelope is compared only once all four prices are finite. Their sign is not checked, so
  // negative prices can pass.
  if (hasAllPrices(bar)) return envelopeFault(bar, 'barEnvelope') ?? volumeFault(bar, 'barVolume')
  // Lists every bad price at once. A missing one reads `invalid_open=undefined`.
  const invalid = PRICE_FIELDS.filter((field) => !Number.isFinite(bar[field]))
  return { refusal: 'barPrices', issues: invalid.map((field) => `invalid_${field}=${bar[field]}`) }
}

function quoteFault(quote: OhlcRecord): Fault | null {
  if (!Number.isFinite(quote.close)) return { refusal: 'quotePrice', issues: [`invalid_close=${quote.close}`] }
  // Zero in open, high and low together means that the quote has only its last price. Checked as a
  // range, a close of 11 above a high of 0 would be refused. One value other than zero is enough
  // to bring the check back.
  const hasRange = hasAllPrices(quote) && (quote.open !== 0 || quote.high !== 0 || quote.low !== 0)
  // A quote without a full range skips the envelope but still has its volume checked.
  return (hasRange ? envelopeFault(quote, 'quoteEnvelope') : null) ?? volumeFault(quote, 'quoteVolume')
}

type Prices = Record<(typeof PRICE_FIELDS)[number], number>

/**
 * `Number.isFinite` is false for undefined as well as for NaN and Infinity, which is what lets the
 * predicate promise four numbers.
 */
function hasAllPrices(bar: OhlcRecord): bar is OhlcRecord & Prices {
  return (
    Number.isFinite(bar.open) && Number.isFinite(bar.high) && Number.isFinite(bar.low) && Number.isFinite(bar.close)
  )
}

function envelopeFault({ open, high, low, close }: Prices, refusal: Fault['refusal']): Fault | null {
  // With an open of 10 and a close of 11, the high must be at least 11 and the low at most 10.
  // Equality passes, so a bar with four equal prices is accepted.
  if (high >= Math.max(open, close) && low <= Math.min(open, close)) return null
  return { refusal, issues: [`invalid_envelope=open:${open},high:${high},low:${low},close:${close}`] }
}

function volumeFault({ volume }: OhlcRecord, refusal: Fault['refusal']): Fault | null {
  // A missing volume is accepted and so is 0. NaN has the type number, so it gets past the first
  // test and is refused by the second.
  if (typeof volume !== 'number' || (Number.isFinite(volume) && volume >= 0)) return null
  return { refusal, issues: [`invalid_volume=${volume}`] }
}
