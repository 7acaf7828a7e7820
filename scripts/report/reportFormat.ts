// How a report writes its figures. Statistics may be infinite or absurdly large, as the yearly rate of a doubling
// within one minute is, so nothing here ever writes "Infinity", "NaN" or an exponent.
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { currencyOfInstrument } from '#packages/core/instruments/currencyOfInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { dailyBarTimeZone, marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'

export type DisplayMode = 'percent' | 'absolute'

/** What depends on the instrument and the timeframe of a run. */
export interface ReportFormat {
  /** Such as "USD". Empty when it is not known. */
  currency: string
  /** Stands before an amount, such as "$". */
  moneyPrefix: string
  /** Rounded to whole units. */
  money: (amount: number) => string
  signedMoney: (amount: number) => string
  price: (price: number) => string
  /** The zone in which the run's bars are dated. */
  timeZone: string
  /** Names a bar as the chart does: by its date, or by month, day and time where it is shorter than a day. */
  time: (timeMs: number) => string
  /** The same, always with the year. */
  fullTime: (timeMs: number) => string
}

const LARGEST_PERCENT = 999_999
const LARGEST_FIGURE = 999_999_999_999_999

const MONEY_PREFIXES: Record<string, string> = {
  CNY: '¥',
  USD: '$',
  HKD: 'HK$',
  TWD: 'NT$',
  JPY: 'JP¥',
  KRW: '₩',
  INR: '₹',
  EUR: '€',
  GBP: '£',
}

export function reportFormatFor(symbol: StockInfo | null | undefined, timeframe: string): ReportFormat {
  const currency = symbol ? currencyOfInstrument(symbol) : ''
  const moneyPrefix = MONEY_PREFIXES[currency] ?? (currency && `${currency} `)
  const isIntraday = timeframe === '1s' || intradayTimeframeMinutes(timeframe) !== null
  const timeZone = isIntraday ? marketTimeZone(symbol) : dailyBarTimeZone(marketTimeZone(symbol))
  const money = (amount: number) => formatFigure(amount, 0).replace(/^−?/, (minus) => minus + moneyPrefix)
  const fullTime = (timeMs: number) =>
    formatDateTimeInZone(resolveBarDisplayTime(timeMs, symbol, timeframe), timeZone).slice(
      0,
      isIntraday ? undefined : 'YYYY-MM-DD'.length,
    )
  return {
    currency,
    moneyPrefix,
    money,
    signedMoney: (amount) => plusSign(amount) + money(amount),
    price: (price) => formatInstrumentPrice(price, symbol?.market, symbol?.code),
    timeZone,
    time: (timeMs) => fullTime(timeMs).slice(isIntraday ? 'YYYY-'.length : 0),
    fullTime,
  }
}

/** Grouped by thousands, with a real minus. */
export function formatFigure(value: number, decimals: number, largest = LARGEST_FIGURE): string {
  if (Number.isNaN(value)) return MISSING_NUMBER
  if (!Number.isFinite(value)) return value > 0 ? '∞' : '−∞'
  if (value > largest) return `>${formatFigure(largest, 0)}`
  if (value < -largest) return `<${formatFigure(-largest, 0)}`
  return withRealMinus(formatFixed(value, decimals).replace(/\d+/, (whole) => whole.replace(/\B(?=(\d{3})+$)/g, ',')))
}

export function formatPercent(percent: number, decimals = 2): string {
  if (Number.isNaN(percent)) return MISSING_NUMBER
  return `${formatFigure(Math.min(percent, Number.MAX_VALUE), decimals, LARGEST_PERCENT)}%`
}

export function formatSignedPercent(percent: number, decimals = 2): string {
  return (percent > LARGEST_PERCENT ? '' : plusSign(percent)) + formatPercent(percent, decimals)
}

/** A tenth of a coin stays a tenth; only floating-point noise goes. */
export function formatQuantity(qty: number): string {
  return qty.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 10, maximumSignificantDigits: 12 })
}

function plusSign(value: number): string {
  return value >= 0 ? '+' : ''
}
