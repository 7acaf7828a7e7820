// The one failure of candle and quote reads. Its message is in the user's language and can be shown as it is.
import { t } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'

/** The message of each code. Null stands for the reason why the instrument has no data. */
const MESSAGE_KEYS = {
  SOURCE_RESTRICTED: 'dataUi.errors.sourceRestricted',
  SOURCE_DEGRADED: 'dataUi.errors.sourceDegraded',
  KLINE_WARMING: 'dataUi.errors.klineWarming',
  KLINE_REPAIR_EXHAUSTED: 'dataUi.errors.klineRepairExhausted',
  HK_MINUTE_DATA_UNAVAILABLE: 'dataUi.errors.hkMinuteUnavailable',
  RATE_LIMITED: 'dataUi.errors.rateLimited',
  SERVER_ERROR: 'dataUi.errors.serverError',
  UNSUPPORTED_SYMBOL: null,
  UNSUPPORTED_TIMEFRAME: null,
  UNSUPPORTED_DATA: 'dataUi.errors.unsupportedData',
  NETWORK_ERROR: 'dataUi.errors.networkError',
  OFFLINE: 'dataUi.errors.offline',
  AUTH_REQUIRED: 'dataUi.errors.authRequired',
  PERMISSION_DENIED: 'dataUi.errors.permissionRequired',
  SYMBOL_NOT_FOUND: null,
  NO_DATA: null,
}

const DATA_ACCESS_KEYS = {
  'no-timeframe-data': 'residualUi.dataAccess.noTimeframeData',
  'primary-covered': 'residualUi.dataAccess.primaryCovered',
  'timeframe-unsupported': 'residualUi.dataAccess.timeframeUnsupported',
  'no-data': 'residualUi.dataAccess.noData',
  'primary-opened': 'residualUi.dataAccess.primaryOpened',
  'unsupported-link': 'residualUi.dataAccess.unsupportedLink',
}

export type MarketDataErrorCode = keyof typeof MESSAGE_KEYS
type DataAccessReason = keyof typeof DATA_ACCESS_KEYS

interface Failure {
  message: string
  /** 0 for a failure that has none. */
  status: number
  /** The code is in lower case, and empty unless the failure has a status. */
  code: string
}

/** With `keepsMessage`, the service's own message is shown when it sent one. */
type MappingRule = [matches: (failure: Failure) => boolean, code: MarketDataErrorCode, key: string, keepsMessage?: true]

const NOT_IN_CATALOG = /^market instrument (?:not found:|alias is ambiguous:|identity is required$)/
const UNSUPPORTED_INSTRUMENT = /^market instrument unsupported:/
const CONTINUOUS_MAPPING = /continuous|roll map|mapping/i

/** The first rule that matches decides. */
const MAPPING_RULES: MappingRule[] = [
  [({ message }) => NOT_IN_CATALOG.test(message), 'SYMBOL_NOT_FOUND', 'dataUi.market.notInCatalog'],
  [({ message }) => UNSUPPORTED_INSTRUMENT.test(message), 'UNSUPPORTED_SYMBOL', 'dataUi.market.delistedOrUnsupported'],
  [({ code }) => code === 'unsupported_symbol', 'UNSUPPORTED_SYMBOL', 'dataUi.market.symbolUnsupported', true],
  [({ code }) => code === 'unsupported_timeframe', 'UNSUPPORTED_TIMEFRAME', 'dataUi.market.timeframeUnsupported', true],
  [isUnsupportedData, 'UNSUPPORTED_DATA', 'dataUi.market.dataUnsupported', true],
  [({ status, code }) => status === 429 || code === 'rate_limited', 'RATE_LIMITED', 'dataUi.market.rateLimited'],
  [lacksContinuousMapping, 'KLINE_WARMING', 'dataUi.market.continuousMappingWarming'],
  [({ status }) => status >= 500, 'SERVER_ERROR', 'dataUi.market.serverUnavailable'],
  [refusesAnonymousRead, 'AUTH_REQUIRED', 'dataUi.errors.authRequired'],
  [({ status }) => status === 401, 'AUTH_REQUIRED', 'dataUi.market.sessionExpired'],
  [({ status }) => status === 403, 'PERMISSION_DENIED', 'dataUi.errors.permissionRequired'],
  [({ status }) => status === 404, 'SYMBOL_NOT_FOUND', 'dataUi.market.symbolUnavailable'],
]

const OUT_OF_REACH_CODES: MarketDataErrorCode[] = ['NETWORK_ERROR', 'SERVER_ERROR', 'RATE_LIMITED', 'OFFLINE']

export class MarketDataError extends Error {
  override readonly name = 'MarketDataError'

  constructor(
    readonly code: MarketDataErrorCode,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

export function createMarketDataError(code: MarketDataErrorCode, message: string): MarketDataError {
  return new MarketDataError(code, message)
}

/** Returns the `MarketDataError` that the failure is, or that it names as its cause. */
export function asKnownMarketDataError(failure: unknown): MarketDataError | null {
  const candidates = [failure, failure instanceof Error && failure.cause]
  return candidates.find((candidate) => candidate instanceof MarketDataError) ?? null
}

/** A failure that no rule knows becomes a network error with `fallbackMessage`. */
export function toMarketDataError(failure: unknown, fallbackMessage: string): MarketDataError {
  const known = asKnownMarketDataError(failure)
  if (known) return known
  const fields = readFailure(failure)
  const [, code = 'NETWORK_ERROR', key, keepsMessage] = MAPPING_RULES.find(([matches]) => matches(fields)) ?? []
  const message = key ? (keepsMessage && fields.message) || translate(key) : fallbackMessage
  return new MarketDataError(code, message, { cause: failure })
}

/** Such a failure says nothing about the instrument, and may be gone a moment later. */
export function isServiceOutOfReach({ code }: MarketDataError): boolean {
  return OUT_OF_REACH_CODES.includes(code)
}

export function marketDataErrorMessage(code: string, timeframe?: string, symbol?: StockInfo | null): string {
  const key = Object.hasOwn(MESSAGE_KEYS, code) && MESSAGE_KEYS[code as MarketDataErrorCode]
  if (key) return translate(key, symbol ? instrumentDisplayName(symbol) : undefined)
  return describeUnsupportedData(symbol, code === 'UNSUPPORTED_SYMBOL' ? undefined : timeframe)
}

/** Says why an instrument has no data. */
export function describeUnsupportedData(symbol: StockInfo | null | undefined, timeframe?: string): string {
  const label = timeframe ? translateTimeframeLabel(timeframe, t) : ''
  return t(DATA_ACCESS_KEYS[dataAccessReasonOf(symbol, timeframe)], { timeframe: label })
}

/** One line for a log. */
export function describeMarketDataError(code: string, message: string): string {
  return `${code}: ${message}`
}

/** What a screen shows of a failure, and whether it should offer to try again. */
export function getErrorDetail(failure: unknown): { code: MarketDataErrorCode; message: string; isRetryable: boolean } {
  const error = toMarketDataError(failure, t('dataUi.errors.networkError'))
  const isRetryable = isServiceOutOfReach(error) || error.code === 'KLINE_WARMING' || error.code === 'SOURCE_DEGRADED'
  return { code: error.code, message: error.message, isRetryable }
}

function dataAccessReasonOf(symbol: StockInfo | null | undefined, timeframe: string | undefined): DataAccessReason {
  if (!symbol) return timeframe ? 'no-timeframe-data' : 'no-data'
  if (symbol.availabilityStatus === 'unsupported' || !isTimeframeSupported(symbol, '1d')) return 'unsupported-link'
  if (timeframe && !isTimeframeSupported(symbol, timeframe)) return 'timeframe-unsupported'
  if (!symbol.instrumentId) return 'primary-opened'
  return timeframe ? 'no-timeframe-data' : 'primary-covered'
}

/** Where the instrument is not known, the sentence speaks of "this instrument". */
function translate(key: string, name?: string): string {
  return t(key, { name: name || t('dataUi.errors.thisInstrument') })
}

function readFailure(failure: unknown): Failure {
  const { message, status, code } = isRecord(failure) ? failure : ({} as Record<string, unknown>)
  const hasStatus = typeof status === 'number'
  return {
    message: typeof message === 'string' ? message : '',
    status: hasStatus ? status : 0,
    code: hasStatus ? lowerText(code) : '',
  }
}

function isUnsupportedData({ status, code }: Failure): boolean {
  return status === 422 || code === 'unsupported' || code === 'unsupported_data'
}

function lacksContinuousMapping({ status, code, message }: Failure): boolean {
  if (code === 'continuous_mapping_unavailable') return true
  return status === 503 && (code === 'core_unavailable' || code === 'http_error') && CONTINUOUS_MAPPING.test(message)
}

function refusesAnonymousRead({ status, code }: Failure): boolean {
  return status === 401 && code === 'data_kline_login_required'
}
