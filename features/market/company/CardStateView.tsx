/*
 * Decides what a dataset card shows in place of, or around, its rows. Signing in comes first, then
 * the state is reduced to one of four views, and the caller's render function runs only for the
 * view with rows.
 */
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { FundamentalEmpty, FundamentalLoading } from '#features/market/panelParts.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { CardState } from './useCnDatasetRows.ts'

interface CardStateViewProps<Row> {
  state: CardState<readonly Row[]>
  emptyText: string
  children: (rows: readonly Row[]) => ReactNode
}

export function datasetViewState({
  loading,
  data,
  error,
}: Pick<CardState<readonly unknown[]>, 'loading' | 'data' | 'error'>) {
  if (loading) return 'loading'
  // An error outranks rows that are still in the state, so those are hidden until a retry
  // succeeds.
  if (error !== null) return 'error'
  // Null and an empty list both count as empty, which is why the view below may assert that data
  // is there.
  return data?.length ? 'ready' : 'empty'
}

/** Shows a card's rows, or says why there are none. */
export function CardStateView<Row>({ state, emptyText, children }: CardStateViewProps<Row>) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  if (!isSignedIn) return <LoginToViewState />
  const view = datasetViewState(state)
  if (view === 'loading') return <FundamentalLoading label={t('common.loading')} />
  if (view === 'error') return <ErrorState message={t('marketIntel.common.loadFailed')} onRetry={state.retry} />
  return view === 'empty' ? <FundamentalEmpty title={emptyText} /> : children(state.data!)
}
