import { useI18n } from '#app/i18n/useI18n.ts'
import { useMarketInstrument } from '#features/market/MarketInstrument.ts'
import { hasInfowayBinding } from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import { marketOverviewLang } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

/** The instrument of the market tab, as the research source is asked about it. */
export function useResearchSubject() {
  const { locale } = useI18n()
  const stock = useMarketInstrument()
  const market = upperText(stock.market)
  return {
    stock,
    enabled: hasInfowayBinding(stock),
    market,
    symbol: toQualifiedCode(stock),
    lang: marketOverviewLang(locale),
    /** Only these markets have analysts and an overview. */
    isCovered: ['HK', 'US'].includes(market),
  }
}
