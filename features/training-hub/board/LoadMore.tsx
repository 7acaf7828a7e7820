/*
 * Loads the next page of a list when its button comes into view, and offers the same button for a
 * press.
 */
import { useEffect, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import type { PagedList } from '#features/training-hub/hub/useHubRead.ts'

type LoadMoreProps = Pick<PagedList<unknown>, 'hasMore' | 'loadingMore' | 'moreFailed' | 'loadMore'>

/** Reads on as soon as it is scrolled into view. After a failure it waits for a press. */
export function LoadMore({ hasMore, loadingMore, moreFailed, loadMore }: LoadMoreProps) {
  const { t } = useI18n()
  const ref = useRef<HTMLButtonElement>(null)
  // Turns false during a load, which disconnects the observer. Afterwards a new one is made, and
  // since an observer reports the present state on start, a button still in view loads the
  // following page as well.
  const isWatching = hasMore && !loadingMore && !moreFailed
  useEffect(() => {
    if (!isWatching || !ref.current) return undefined
    const observer = new IntersectionObserver((entries) => entries.some((entry) => entry.isIntersecting) && loadMore())
    observer.observe(ref.current)
    return () => observer.disconnect()
  }, [isWatching, loadMore])
  if (!hasMore) return null
  return (
    <Button ref={ref} size="sm" variant="ghost" fullWidth loading={loadingMore} onClick={loadMore}>
      {t(moreFailed ? 'drillUi.board.moreRetry' : 'drillUi.board.more')}
    </Button>
  )
}
