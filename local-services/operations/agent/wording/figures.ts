// How an answer writes names and numbers: as the chart beside it does, in the language of the answer.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { SHARES_PER_LOT, volumeUnitOf } from '#packages/core/instruments/volumeUnitOf.ts'
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import { formatFixed, formatPlainNumber, formatSigned, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude, WAN } from '#packages/core/numbers/magnitudes.ts'

const PERCENT_DECIMALS = 2
const PAYOUT_DECIMALS = 6
const ENGLISH_LIST = new Intl.ListFormat('en')
const CENTS = new Intl.NumberFormat('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

const LOTS: Texts = {
  'zh-CN': '{amount}手',
  'zh-TW': '{amount}手',
  en: '{amount} lots',
  ja: '{amount}ロット',
  ko: '{amount}랏',
}
const SHARES: Texts = {
  'zh-CN': '{amount}股',
  'zh-TW': '{amount}股',
  en: '{amount} shares',
  ja: '{amount}株',
  ko: '{amount}주',
}
const PLAIN: Texts = { 'zh-CN': '{amount}', 'zh-TW': '{amount}', en: '{amount}', ja: '{amount}', ko: '{amount}' }

const UNITS = { lots: LOTS, mainlandShares: LOTS, shares: SHARES, none: PLAIN }

/** The simulated catalogue names its instruments in Chinese and in English. */
export function nameIn({ names }: Pick<Instrument, 'names'>, language: Language): string {
  if (language === 'zh-TW') return traditionalName(names.zh)
  return language === 'zh-CN' ? names.zh : names.en
}

export function priceText({ market, displaySymbol }: Instrument, price: number): string {
  return formatFixed(price, instrumentPriceDecimals(price, market, displaySymbol))
}

/** A computed price as exact as the instrument is quoted. */
export function quotedPrice(instrument: Instrument, price: number): number {
  return Number(priceText(instrument, price))
}

const YUAN: Texts = {
  'zh-CN': '{amount}元',
  'zh-TW': '{amount}元',
  en: 'CNY {amount}',
  ja: '{amount}元',
  ko: '{amount}위안',
}

/** A large sum of money: "CNY 1.64T", "1.64万亿元", "2.08万亿 USD". */
export function moneyText(value: number, currency: string, language: Language): string {
  return withCurrency(withRealMinus(formatMagnitude(value, language)), currency, language)
}

/** With all decimals: what a share pays may be less than a cent. */
export function payoutText(value: number, currency: string, language: Language): string {
  return withCurrency(formatPlainNumber(value, PAYOUT_DECIMALS), currency, language)
}

function withCurrency(amount: string, currency: string, language: Language): string {
  if (currency === 'CNY') return fillText(YUAN[language], { amount })
  return language === 'en' ? `${currency} ${amount}` : `${amount} ${currency}`
}

/** To the cent, as the ledger writes it: "CNY 3,066.00". */
export function ledgerText(value: number, language: Language): string {
  return fillText(YUAN[language], { amount: withRealMinus(CENTS.format(value)) })
}

/** With its sign. */
export function changeText(percent: number): string {
  return `${withRealMinus(formatSigned(percent, PERCENT_DECIMALS))}%`
}

export function percentText(percent: number): string {
  return `${formatFixed(Math.abs(percent), PERCENT_DECIMALS)}%`
}

export function volumeText(instrument: Instrument, volume: number, language: Language): string {
  const { unit, amount } = countVolume(instrument, volume)
  // Lots are whole, and only an average has a fraction.
  const isWhole = unit !== 'none' && amount < WAN
  return fillText(UNITS[unit][language], { amount: formatMagnitude(isWhole ? Math.round(amount) : amount, language) })
}

/** A volume as the chart counts it: mainland shares in lots. */
export function countVolume({ market, displaySymbol }: Instrument, volume: number) {
  const unit = volumeUnitOf(market, displaySymbol)
  return { unit, amount: unit === 'mainlandShares' ? volume / SHARES_PER_LOT : volume }
}

/** "5, 10, and 20" in English, "5、10、20" in Chinese. */
export function listText(items: readonly (string | number)[], language: Language): string {
  const texts = items.map(String)
  return language === 'en' ? ENGLISH_LIST.format(texts) : joinList(texts, language)
}
