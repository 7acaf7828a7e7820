import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { FUTURES_PRODUCTS } from '#packages/core/markets/futures/futuresProducts.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

/** The gold exchange's products also go by their names and product codes: Au99.99, AU_TD. */
const FIXED_CODES = new Map(
  FUTURES_PRODUCTS.filter((product) => product.exchange === 'SGE').flatMap(({ name, productCode, mainSymbol }) =>
    [upperText(name), `${upperText(name)}.SGE`, `${productCode}.SGE`].map((spelling) => [spelling, mainSymbol]),
  ),
)

const HK_INDEX = /^(HSI|HSCEI|HSTECH|HSCCI)(?:\.(HK|HKEX|HKG|HI))?$/

/** Published by both Shanghai and the index company; the Shanghai code is the one with minute bars. */
export const BROAD_INDEX_CODES: readonly string[] = ['000001', '000016', '000300', '000852', '000905', '000688']

const CSI_INDEX_ALIASES = new Map([
  ...BROAD_INDEX_CODES.map((code) => [`${code}.CSI`, `${code}.SH`] as const),
  ['399300.SZ', '000300.SH'],
  ['399852.SZ', '000852.SH'],
  ['399905.SZ', '000905.SH'],
])

export function fixedQualifiedCode(code: unknown): string | undefined {
  return FIXED_CODES.get(upperText(code))
}

/** A bare "HSI" counts unless the record names another market, where it may be a ticker. */
export function hkIndexCode(code: unknown, market: unknown): string | undefined {
  const match = HK_INDEX.exec(upperText(code))
  return match && (match[2] || (normalizeMarketCode(market) ?? 'HK') === 'HK') ? `${match[1]}.HK` : undefined
}

/** Takes an upper-case code with its suffix. */
export function csiIndexAlias(code: string): string | undefined {
  return CSI_INDEX_ALIASES.get(code)
}
