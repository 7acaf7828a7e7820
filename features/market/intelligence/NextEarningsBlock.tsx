/*
 * Shows the latest reported period, earnings per share and revenue next to the estimates for the
 * coming period. Everything comes from the first row of one request, and the field names alone
 * decide both the label and the number format.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { FactList, FundamentalLoading } from '#features/market/panelParts.tsx'
import { ResearchLoadError } from '#features/market/research/InfowayResourceGate.tsx'
import { formatResearchValue } from '#features/market/research/researchValues.ts'
import { useInfowayReference } from '#features/market/research/useResearchResource.ts'
import { useResearchSubject } from '#features/market/research/useResearchSubject.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/**
 * Each name is at once the field in the row, the end of a translation key and the hint for its
 * format, so a new entry needs a matching text. Latest and next alternate to form pairs.
 */
const FIELDS = [
  'latestReportedPeriod',
  'nextPeriod',
  'latestEpsActual',
  'nextEpsEstimate',
  'latestRevenueActual',
  'nextRevenueEstimate',
]

/** The last results beside what is expected of the next ones. */
export function NextEarningsBlock() {
  const { t } = useI18n()
  const { enabled, symbol, lang } = useResearchSubject()
  const { data, loading, error, retry } = useInfowayReference('infoway_earning_status', { symbol, lang }, enabled)
  const row = data?.[0]
  // The assertions rely on the caller, which builds the facts only when there is a row.
  const valueOf = (field: string) => {
    if (field.includes('Period')) return trimmedText(row![field]) || MISSING_NUMBER
    // Ignoring case lets the pattern find Eps inside nextEpsEstimate, which is formatted per
    // share, while nextRevenueEstimate falls through to a plain currency amount.
    return formatResearchValue(row![field], t, row, /eps/i.test(field) ? 'currency_per_share' : 'currency')
  }
  // Loading and error show only without a row, so figures already on screen survive a failed
  // reload.
  return (
    <>
      <h5>{t('marketIntel.researchFields.nextEarnings')}</h5>
      {loading && !row && <FundamentalLoading label={t('marketIntel.common.loading')} />}
      {error !== undefined && !row && <ResearchLoadError error={error} retry={retry} />}
      {row && (
        <FactList
          isWide
          facts={FIELDS.map((field) => ({ label: t(`marketIntel.researchFields.${field}`), value: valueOf(field) }))}
        />
      )}
    </>
  )
}
