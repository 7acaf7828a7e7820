// The few figures that a quote page shows of a stock abroad.
import { getLocale, type Translate } from '#app/i18n/i18n.ts'
import { LOCALE_LANGUAGE_TAGS } from '#app/i18n/locale.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatResearchNumber } from '#features/market/research/researchValues.ts'
import { useInfowayReference } from '#features/market/research/useResearchResource.ts'
import { hasInfowayBinding } from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import { marketOverviewLang } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

/**
 * A figure that the sources lack is undefined and not 0, so that the rows can leave it out.
 */
export interface KeyMetrics {
  marketCap: number | undefined
  pe: number | undefined
  pb: number | undefined
  ps: number | undefined
  /** A part of 1. */
  dividendYield: number | undefined
  lotSize: number | undefined
  currency: string | undefined
  /** The address of a picture, for `CompanyLogo`. */
  logo: string | undefined
}

const VALUED_MARKETS = ['HK', 'US']
const SHOWN_DECIMALS = 2

/** Without data for guests, and for everything but a stock that the research source covers. */
export function useInfowayKeyMetrics(stock: StockInfo | null | undefined, enabled = true) {
  const { locale } = useI18n()
  // One flag switches both reads and gates the data below, where it also assures buildKeyMetrics
  // of a stock that isn't null.
  const applies = enabled && hasInfowayBinding(stock) && stock?.type === 'stock'
  const subject = { symbol: stock ? toQualifiedCode(stock) : '', lang: marketOverviewLang(locale) }
  const info = useInfowayReference('infoway_symbol_info', subject, applies)
  // The flag asks for a valuation just in HK and US. The data doesn't wait for this read, so the
  // ratios can be undefined while the market cap is already there.
  const research = useInfowayReference(
    'infoway_security_intelligence',
    { ...subject, sections: 'valuation' },
    applies && VALUED_MARKETS.includes(upperText(stock?.market)),
  )
  // With no rows yet the metrics hold what the stock itself tells: its lot size and currency.
  return {
    data: applies && info.isLoggedIn ? buildKeyMetrics(stock, info.data?.[0], research.data?.[0]) : undefined,
    stale: info.stale || research.stale,
    error: info.error ?? research.error,
    retry() {
      info.retry()
      research.retry()
    },
  }
}

/**
 * Makes all the texts first and then drops the rows without one. A yield of 0 is a value and stays
 * as 0.00%, but a lot size of 0 or 1 gets no text and its row goes.
 */
export function buildKeyMetricRows(
  { pe, pb, ps, dividendYield, lotSize }: KeyMetrics,
  t: Translate,
): { label: string; value: string }[] {
  const textOf = (value: number | undefined) =>
    value === undefined ? undefined : formatResearchNumber(value, SHOWN_DECIMALS)
  return [
    { label: 'PE', value: textOf(pe) },
    { label: 'PB', value: textOf(pb) },
    { label: 'PS', value: textOf(ps) },
    { label: t('marketIntel.common.dividendYield'), value: formatRatioPercent(dividendYield) },
    {
      label: t('marketIntel.fundamental.profile.lotSize'),
      value: lotSize && lotSize > 1 ? textOf(lotSize) : undefined,
    },
  ].flatMap(({ label, value }) => (value === undefined ? [] : [{ label, value }]))
}

/**
 * A missing, zero or negative cap has no text. The locale is read at the call, so a text that a
 * caller keeps doesn't follow a later change of language. In English 3.4e12 gives 3.4T.
 */
export function formatCompactMarketCap({ marketCap }: KeyMetrics): string | undefined {
  if (!marketCap || marketCap <= 0) return undefined
  return marketCap.toLocaleString(LOCALE_LANGUAGE_TAGS[getLocale()], {
    notation: 'compact',
    maximumFractionDigits: SHOWN_DECIMALS,
  })
}

/**
 * Takes a part of 1, so 0.0345 gives 3.45%. Passing a figure that is already in percent would show
 * it a hundred times too large.
 */
export function formatRatioPercent(ratio: number | undefined): string | undefined {
  return ratio === undefined ? undefined : `${(100 * ratio).toFixed(SHOWN_DECIMALS)}%`
}

/**
 * The ratios come from the nested valuation of the research row, the rest from the info row. The
 * stock fills in a lot size that isn't a number and a currency that is empty.
 */
export function buildKeyMetrics(
  stock: StockInfo,
  info: ReferenceRow | undefined,
  research: ReferenceRow | undefined,
): KeyMetrics {
  const { market_cap: marketCap, lot_size: lotSize, currency, logo } = fieldsOf(info)
  const valuation = fieldsOf(research?.['valuation'])
  // What fails the check becomes undefined, which lets the lot size fall back with ?? and keeps
  // odd values out of the formatters.
  const numberOf = (value: unknown) => (isFiniteNumber(value) ? value : undefined)
  return {
    marketCap: numberOf(marketCap),
    pe: numberOf(valuation['cur_pe']),
    pb: numberOf(valuation['cur_pb']),
    ps: numberOf(valuation['cur_ps']),
    dividendYield: numberOf(valuation['cur_dvd_yld']),
    lotSize: numberOf(lotSize) ?? stock.lotSize,
    currency: trimmedText(currency) || stock.currency,
    logo: trimmedText(logo) || undefined,
  }
}
