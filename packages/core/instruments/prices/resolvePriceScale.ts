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

const DECIMALS_BY_COIN = new Map(
  OTHER_COINS.flatMap(([decimals, coins]) => coins.split(/\s+/).map((coin) => [coin, decimals])),
)

/** The smallest price step is `minmov / pricescale`. */
interface PriceScale {
  minmov: number
  pricescale: number
}

const USUAL_DECIMALS = 2
const HK_DECIMALS = 3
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
  const tick = productByCode.get(resolveFuturesProductCode(code) ?? '')?.priceTick ?? 1 / 10 ** USUAL_DECIMALS
  const pricescale = 10 ** (String(tick).split('.')[1]?.length ?? 0)
  return { minmov: Math.round(tick * pricescale), pricescale }
}

function decimalsOf(market: string, code: string, type: string): number {
  if (market === 'HK') return HK_DECIMALS
  const [base = '', quote] = code.split('/')
  if (type === 'forex') return quote === 'JPY' ? YEN_DECIMALS : FOREX_DECIMALS
  if (type === 'crypto') return coinDecimals(base)
  const isMetal = type === 'futures' && (market === 'FX' || market === 'US')
  return (isMetal ? METAL_DECIMALS.get(base) : undefined) ?? USUAL_DECIMALS
}

function coinDecimals(coin: string): number {
  return DECIMALS_BY_COIN.get(coin) ?? USUAL_COIN_DECIMALS
}
