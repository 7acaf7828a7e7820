import { useCallback, useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { useAlertStore } from '#features/alerts/rules/AlertStore.ts'

/**
 * A list that is read from the service, and again whenever the store's rules change, as they do with every hit and
 * every sync. Old items stay while new ones load. `read` must be stable.
 */
export function useServiceList<Item>(read: () => Promise<Item[]>) {
  const { t } = useI18n()
  const [items, setItems] = useState<Item[]>()
  const [hasFailed, setFailed] = useState(false)
  const newest = useRef(0)
  const returnRetry = useRef<ReturnRetry>(undefined)
  const reload = useCallback(() => {
    const own = ++newest.current
    const take = (answer: Item[]) => {
      if (own !== newest.current) return
      returnRetry.current?.reset()
      setFailed(false)
      setItems(answer)
    }
    const fail = (failure: unknown) => {
      if (own !== newest.current) return
      returnRetry.current?.after(failure)
      setFailed(true)
    }
    return read().then(take, fail)
  }, [read])
  useEffect(() => {
    const retry = (returnRetry.current = new ReturnRetry(() => void reload()))
    void reload()
    return releaseAll(
      retry,
      useAlertStore.subscribe(({ alerts }, before) => alerts !== before.alerts && void reload()),
    )
  }, [reload])

  const placeholder = hasFailed ? (
    <ErrorState message={t('alertsPanel.loadFailed')} onRetry={() => void reload()} />
  ) : (
    <SkeletonRows count={4} />
  )
  return { items, reload, placeholder }
}
