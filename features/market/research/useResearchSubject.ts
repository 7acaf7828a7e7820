import { useI18n } from '#app/i18n/useI18n.ts'
import { useCurrentInfowayInstrument } from '#market-data/instruments/sources/useInfowayCapability.ts'
import { marketOverviewLang } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'

/** The instrument on the chart, as the research source is asked about it. */
export function useResearchSubject() {
  const { locale } = useI18n()
  const stock = useAppStore(selectCurrentStock)
  const enabled = useCurrentInfowayInstrument() && stock !== null
  const market = upperText(stock?.market)
  return {
    stock,
    enabled,
    market,
    symbol: stock ? toQualifiedCode(stock) : '',
    lang: marketOverviewLang(locale),
    /** Only these markets have analysts and an overview. */
    isCovered: ['HK', 'US'].includes(market),
  }
}
