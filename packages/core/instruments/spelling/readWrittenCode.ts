// How people write a code: as brokers, data services and other charting programs do, with or without the name beside it.
import type { AssetType } from '#packages/core/markets/assetType.ts'
import { MARKET_BY_NAME } from '#packages/core/markets/codes/marketSpellings.ts'
import { productByCode } from '#packages/core/markets/futures/futuresProducts.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'

export interface WrittenCode {
  /** In capitals, and without the market. */
  code: string
  /** Only when the text names it, or an exchange of it. */
  market?: MarketCode
  type?: AssetType
}

interface ReadingOptions {
  /**
   * For whoever looks the code up and so notices when there is none: also reads "NASDAQ AAPL", which could be a name like
   * "SSE Composite", and takes SH6005 for the beginning of a code of Shanghai.
   */
  isLookedUp?: boolean
}

const MARKET_NAMES: ReadonlyMap<string, MarketCode> = new Map([
  ...MARKET_BY_NAME,
  ...invertGroups<MarketCode>({
    SH: ['SS', 'SHSE'],
    HK: ['XHKG'],
    KR: ['KS'],
    IN: ['NS'],
    US: ['NASDAQ', 'NYSE', 'AMEX', 'ARCA', 'NYSEARCA', 'BATS', 'CBOE'],
    FX: ['CME', 'CBOT', 'COMEX', 'NYMEX', 'OANDA'],
  }),
])
const COIN_EXCHANGES = new Set(
  'BINANCE BITFINEX BITGET BITSTAMP BYBIT COINBASE GATEIO GEMINI HYPERLIQUID KRAKEN KUCOIN OKX'.split(' '),
)
/**
 * The length of a market's codes. Beside a number as long as that, its letters need no sign: SH600519, but SH2703 is a
 * futures contract. Hong Kong's codes may lack their leading zeros. A market with 0 needs a sign: its codes have letters.
 */
const CODE_DIGITS: Record<MarketCode, number> = {
  SH: 6,
  SZ: 6,
  BJ: 6,
  CSI: 6,
  HK: 5,
  US: 0,
  JP: 4,
  KR: 6,
  IN: 0,
  TW: 4,
  FUTURES: 0,
  FX: 0,
}

/** CME_MINI:ES1 is listed with the exchange's other contracts. */
const MARKET_FIRST = /^([A-Z]+)(?:_MINI)?([^\p{L}\d]+)([\p{L}\d].*)$/u
const MARKET_LAST = /^(.*[\p{L}\d]\)?)([^\p{L}\d]+)([A-Z]+)$/u

/** What some write around a code: $AAPL, $岚川酒业(SH600519)$, and ES1! for a continuous contract. */
const EDGES = /^[$#]|[$#]$|(?<=\d)!$/g

const LISTED_CODE = String.raw`[\w.:]*(?<!\d)\d{5,6}(?!\d)[\w.:]*`
/** 岚川酒业(600519) and 600519 岚川酒业. */
const CODE_BESIDE_NAME = [
  new RegExp(String.raw`^[^()]*\((${LISTED_CODE})\)$`),
  new RegExp(String.raw`^(${LISTED_CODE})\s`),
]

/** "RB 2703" and "btc usdt", where blanks also divide codes. The month keeps a holding's quantity apart: "C 1200". */
const GAP = /(?<![^\s,;，；、])([a-z]{1,10}) ([23]\d(?:0[1-9]|1[0-2])|usdt)(?![^\s,;，；、])/gi

/** Brings each code of a list into one piece, before the list is split at its blanks. */
export function withoutGaps(text: string): string {
  return text.replaceAll(GAP, (written, first: string, second: string) =>
    /\D/.test(second) || productByCode.has(first.toUpperCase()) ? first + second : written,
  )
}

/**
 * Returns the code of a text that also has the name, or else the text. Full-width characters become usual ones, and signs
 * around it are left out.
 */
export function codeBesideName(text: string): string {
  const usual = text.normalize('NFKC').trim().replaceAll(EDGES, '')
  return CODE_BESIDE_NAME.map((pattern) => pattern.exec(usual)?.[1]).find(Boolean) ?? usual
}

/** Reads SH600519, HK:700, SZ.000001, 600519.SH, NYSE:BRK.B, BINANCE:BTCUSDT, BTC/USDT · OKX and 岚川酒业(600519). */
export function readWrittenCode(text: string, { isLookedUp = false }: ReadingOptions = {}): WrittenCode {
  const written = codeBesideName(text).toUpperCase()
  const [, front = '', signAfter = '', last = ''] = MARKET_LAST.exec(written) ?? []
  const [, first = '', signBefore = '', rest = ''] = MARKET_FIRST.exec(written) ?? []
  const isSign = (sign: string) => isLookedUp || sign.trim() !== ''
  return (
    (isSign(signAfter) && inMarket(front, last)) ||
    (isSign(signBefore) && inMarket(rest, first)) ||
    readWithoutSign(written.replaceAll(/\s/g, ''), isLookedUp) || { code: written }
  )
}

/** A coin may be listed elsewhere than on the exchange that the text names. */
function inMarket(code: string, name: string): WrittenCode | undefined {
  if (COIN_EXCHANGES.has(name)) return { code, market: 'FX', type: 'crypto' }
  const market = MARKET_NAMES.get(name)
  return market && { code, market }
}

function readWithoutSign(written: string, canBeBeginning: boolean): WrittenCode | undefined {
  const [code, name] = [written.replaceAll(/\D/g, ''), written.replaceAll(/\d/g, '')]
  const market = [name + code, code + name].includes(written) ? MARKET_NAMES.get(name) : undefined
  const length = market ? CODE_DIGITS[market] : 0
  const isLongEnough = code.length === length || market === 'HK' || canBeBeginning
  return market && code && code.length <= length && isLongEnough ? { code, market } : undefined
}
