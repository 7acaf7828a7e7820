import { useI18n } from '#app/i18n/useI18n.ts'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { needsLogin } from '#features/review/data/failures.ts'
import type { useMarketOverview } from './useMarketOverview.ts'

/** Says that the overview of another market is loading, missing or old, and nothing while it is whole. */
export function OverviewNote({ overview }: { overview: ReturnType<typeof useMarketOverview> }) {
  const { t } = useI18n()
  const { isLoading, dataState } = overview
  const note = isLoading ? 'overviewLoading' : dataState.status === 'error' ? 'overviewUnavailable' : undefined
  if (!note || needsLogin(dataState.failures)) return <DataNote dataState={dataState} />
  return (
    <p className="review-page__note" role="status">
      {t(`reviewFlow.globalMarket.${note}`)}
    </p>
  )
}
