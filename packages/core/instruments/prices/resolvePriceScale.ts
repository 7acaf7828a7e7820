/*
 * Works out the smallest price step of an instrument as a fraction of two whole numbers. Futures
 * go by the tick of their product, which may be several units of the last decimal. Everything else
 * moves by one unit, and `decimalsOf` picks the number of decimals from market, type and the two
 * sides of the pair.
 */
import { resolveFuturesProductCode } from '#packages/core/markets/codes/futuresSymbols.ts'
import { productByCode } from '#packages/core/markets/futures/futuresProducts.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'

const USUAL_COIN_DECIMALS = 6

const OTHER_COINS: [decimals: number, coins: string][] = [
  [8, `SHIB PEPE BONK FLOKI XEC LUNC USTC`],
  [
    4,
    `SOL AVAX DOT LINK ATOM UNI NEAR APT ICP CRO ETC FIL ARB OP IMX STX INJ AAVE TIA EGLD SUI SEI GRT KSM SNX CRV
    YFI COMP SUSHI BAL CFX BLUR ENS WOO SXP RUNE FET AR GAS NEO QTUM XTZ WAVES DASH ZEC XMR BCH LTC DCR LSK
    BNT NMR PYTH PAXG JOE ORDI APE FLOW KAVA ZEN ONT XCN CELO MASK DYDX GMX KNC LRC LDO RPL CVX AXS ELF
    1INCH LPT MTL NEXO PIVX QKC QNT RAD RLC YGG EURC FIRO FOR LAZIO GNT POLY ROSE THETA SKL ZRX`,
  ],
  [2, `BTC ETH BNB TON`],
]

/**
 * Splitting on runs of blanks lets a list wrap over several lines. A coin listed twice would take
 * the decimals of its later entry.
 */
const DECIMALS_BY_COIN = new Map(
  OTHER_COINS.flatMap(([decimals, coins]) => coins.split(/\s+/).map((coin) => [coin, decimals])),
)

/** The smallest price step is `minmov / pricescale`. */
export interface PriceScale {
  minmov: number
  pricescale: number
}

const USUAL_DECIMALS = 2
const MAX_DECIMALS = 12
const HK_DECIMALS = 3
/** A coin's price in another coin is a small fraction, however dear the coin is in dollars. */
const COIN_QUOTED_DECIMALS = 8
const QUOTE_COINS = ['BTC', 'ETH', 'BNB']
const FOREX_DECIMALS = 5
const YEN_DECIMALS = 3
const METAL_DECIMALS = new Map([
  ['HG', 4],
  ['HG1', 4],
  ['XAG', 3],
])

export function resolvePriceScale(market: unknown, code: unknown, type: unknown): PriceScale {
  const marketText = upperText(market)
  const isFutures = marketText === 'FUTURES' || marketText === 'FUT'
  if (!isFutures) return { minmov: 1, pricescale: 10 ** decimalsOf(marketText, upperText(code), lowerText(type)) }
  // An unknown product, or one without a tick, gets 0.01, which gives 1/100.
  const tick = productByCode.get(resolveFuturesProductCode(code) ?? '')?.priceTick ?? 1 / 10 ** USUAL_DECIMALS
  return priceScaleOfTick(tick)
}

/** A tick of 0.2 gives 2/10, and one of 5 gives 5/1. */
export function priceScaleOfTick(tick: number): PriceScale {
  // `String` would write a small tick as "1e-8".
  const decimals = tick.toFixed(MAX_DECIMALS).replace(/0+$/, '').split('.')[1]?.length ?? 0
  // Rounding removes the floating-point error: 0.29 * 100 is 28.999999999999996, but `minmov` must
  // be 29.
  const minmov = Math.round(tick * 10 ** decimals)
  // A tick of 0, or one too small for `MAX_DECIMALS`, rounds to a `minmov` of 0 and gets 1/100
  // instead.
  return minmov >= 1 ? { minmov, pricescale: 10 ** decimals } : { minmov: 1, pricescale: 10 ** USUAL_DECIMALS }
}

/**
 * Expects market and code in upper case and type in lower case. The quote is known only where the
 * code has a slash.
 */
function decimalsOf(market: string, code: string, type: string): number {
  if (market === 'HK') return HK_DECIMALS
  const [base = '', quote = ''] = code.split('/')
  if (type === 'forex') return quote === 'JPY' ? YEN_DECIMALS : FOREX_DECIMALS
  // The quote decides first: ETH/BTC gets 8 decimals, while ETH/USDT gets the 2 of ETH.
  if (type === 'crypto') return QUOTE_COINS.includes(quote) ? COIN_QUOTED_DECIMALS : coinDecimals(base)
  const isMetal = type === 'futures' && (market === 'FX' || market === 'US')
  return (isMetal ? METAL_DECIMALS.get(base) : undefined) ?? USUAL_DECIMALS
}

function coinDecimals(coin: string): number {
  return DECIMALS_BY_COIN.get(coin) ?? USUAL_COIN_DECIMALS
}
