/*
 * Shows a signed-in user where the money of one stock went, and asks others to log in. The rows of
 * useMoneyFlowSeries feed each section: dailyFlowsOf turns them into the values behind the bars
 * and the total, moneyFlowBuckets splits the latest row by order size, and the table works out its
 * own figures from the raw rows. A skeleton or an error takes the whole panel only while there are
 * no rows; once rows exist, they stay on screen through later loads and failures.
 */
import { ChartColumn } from 'lucide-react'
import { useMemo } from 'react'
import { withLabel } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { formatCompactDate } from '#features/market/panelParts.tsx'
import { FlowSection } from '#features/order-flow/FlowSection.tsx'
import { describeReferenceError } from '#market-data/reference/describeReferenceError.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { MoneyFlowBucketBars, MoneyFlowDailyBars } from './moneyFlowCharts.tsx'
import { dailyFlowsOf, moneyFlowBuckets } from './moneyFlowFigures.ts'
import { MoneyFlowTable, signedAmount } from './MoneyFlowTable.tsx'
import { OfficialMoneyFlowUpdateHint } from './OfficialMoneyFlowUpdateHint.tsx'
import { useMoneyFlowSeries } from './useMoneyFlowSeries.ts'

const TABLE_DAYS = 6

/** Where the money of an A-share came from, over the last weeks. */
export function MoneyFlowSurface({ symbol }: { symbol: StockInfo }) {
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  // Hooks can't be called behind a condition, so the series hook sits in a component of its own,
  // which mounts only after sign-in.
  return isSignedIn ? <MoneyFlow symbol={symbol} /> : <LoginToViewState />
}

function MoneyFlow({ symbol }: { symbol: StockInfo }) {
  const { t, locale } = useI18n()
  const { data, latest, loading, error, retry } = useMoneyFlowSeries(symbol)
  // The memo keeps the same array between renders. MoneyFlowDailyBars rebuilds its chart option
  // whenever that identity changes.
  const days = useMemo(() => dailyFlowsOf(data), [data])
  // oxlint-disable-next-line react-hooks/exhaustive-deps -- the labels change with the language
  const buckets = useMemo(() => (latest ? moneyFlowBuckets(latest, t) : []), [latest, locale])
  if (loading && data.length === 0) return <Skeleton lines={5} gap={8} label={t('marketIntel.common.loading')} />
  if (error !== undefined && data.length === 0) {
    // An error without a message shows its title alone.
    const { type, title, message } = describeReferenceError(error)
    return <ErrorState errorType={type} message={message ? withLabel(title, message) : title} onRetry={retry} />
  }
  // Runs over all days of the chart, while the table below sums at most TABLE_DAYS rows, so the
  // two totals can differ. A total of exactly zero is marked as positive.
  const total = days.reduce((sum, { value }) => sum + value, 0)
  return (
    <>
      <FlowSection
        title={t('marketIntel.surface.mainTrendByDay', { count: days.length })}
        note={
          days.length > 0 && (
            <span data-sign={total < 0 ? -1 : 1}>
              {t('marketIntel.surface.totalDaysAmount', { days: days.length, amount: signedAmount(total) })}
            </span>
          )
        }
      >
        {days.length > 0 ? (
          <MoneyFlowDailyBars data={days} height={140} />
        ) : (
          <EmptyState icon={<Icon icon={ChartColumn} size="lg" />} title={t('marketIntel.surface.noMoneyFlow')} />
        )}
      </FlowSection>
      {latest && buckets.length > 0 && (
        <FlowSection title={t('marketIntel.surface.latestOrderStructure')} note={formatCompactDate(latest.tradeDate)}>
          <MoneyFlowBucketBars items={buckets} />
        </FlowSection>
      )}
      <FlowSection title={t('marketIntel.surface.recentFlowDays', { days: TABLE_DAYS })}>
        <MoneyFlowTable data={data} maxRows={TABLE_DAYS} />
      </FlowSection>
      <OfficialMoneyFlowUpdateHint className="order-flow__note" tradeDate={latest?.tradeDate} />
    </>
  )
}
