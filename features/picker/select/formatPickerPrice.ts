/*
 * Writes a price with the decimals its instrument trades in. A positive tick size decides first,
 * then the type of instrument. Where that yields just the usual two, mainland stocks keep them and
 * other instruments get decimals by the size of the price.
 */
import { MISSING_NUMBER, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { classifyAssetFamily } from '#market-data/facade/classifyAssetFamily.ts'
import { isCnEtfInstrument } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { isCnMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'

const USUAL_DECIMALS = 2
const MOST_DECIMALS = 12
const YEN_PAIR = /JPY(\b|_)/i
const BOND_TYPES = ['bond', 'debt', 'cbond']
/** Convertible bonds and B-shares trade in finer steps than A-shares. */
const FINER_CODES = /^(11|12|200|900)/

/** For an instrument whose step is unknown. Trailing zeros go until `fewest` decimals remain. */
const DECIMALS_BY_PRICE = [
  { from: 1, most: 3, fewest: 2 },
  { from: 0.01, most: 4, fewest: 3 },
  { from: 0.0001, most: 6, fewest: 3 },
  { from: 0, most: 8, fewest: 3 },
]

interface PricedInstrument {
  code: string
  market?: string
  type?: string
  kind?: string
  tickSize?: number
}

export function pricePrecisionFor(instrument: PricedInstrument | null | undefined): number {
  if (!instrument) return USUAL_DECIMALS
  const { code, market, type, kind, tickSize } = instrument
  if (isPositive(tickSize)) {
    // Small steps print in exponent form: 1e-8 has no decimals in its mantissa and an exponent of
    // -8, which gives 8. A step of 0.05 gives 2.
    const [mantissa = '', exponent = 0] = String(tickSize).split('e')
    return Math.min(MOST_DECIMALS, Math.max(0, (mantissa.split('.')[1]?.length ?? 0) - Number(exponent)))
  }
  if (classifyAssetFamily({ market, symbol: code, assetType: type, kind }) === 'forex')
    return YEN_PAIR.test(code) ? 3 : 5
  return isCnEtfInstrument(market, code, type) ? 3 : USUAL_DECIMALS
}

export function formatPickerPrice(price: MaybeNumber, instrument: PricedInstrument): string {
  if (!isPositive(price)) return MISSING_NUMBER
  const decimals = pricePrecisionFor(instrument)
  if (isPositive(instrument.tickSize) || decimals !== USUAL_DECIMALS || isMainlandStock(instrument)) {
    return price.toFixed(decimals)
  }
  // The bands run from high to low and the last starts at 0, so a positive price always finds one.
  const { most, fewest } = DECIMALS_BY_PRICE.find(({ from }) => price >= from)!
  // At most the surplus zeros go: 187.5 becomes 187.500, then 187.50.
  return price.toFixed(most).replace(new RegExp(`0{1,${most - fewest}}$`), '')
}

/**
 * A code without six digits matches no finer prefix, so it passes that test.
 */
function isMainlandStock({ code, market, type }: PricedInstrument): boolean {
  return (
    isCnMarketCode(market) && !BOND_TYPES.includes(lowerText(type)) && !FINER_CODES.test(/\d{6}/.exec(code)?.[0] ?? '')
  )
}

function isPositive(value: MaybeNumber): value is number {
  return isFiniteNumber(value) && value > 0
}
