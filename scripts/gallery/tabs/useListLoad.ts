import { useCallback, useState } from 'react'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { useReturnRetry } from '#app/kit/loading/useReturnRetry.ts'
import type { LoadOutcome } from '#scripts/community/CommunityStore.ts'

/**
 * Loads a page of a list when the page or `load` changes, and again when the tab comes back into view, since the page
 * that covered it may have changed a row. Another `load` starts on page 1. `answered` is what the rows belong to.
 */
export function useListLoad(load: (page: number) => Promise<LoadOutcome>, isShown = true) {
  const [asked, setAsked] = useState({ load, page: 1 })
  const page = asked.load === load ? asked.page : 1
  const { value, isLoading, reload } = useAnswer(
    useCallback(async () => isShown && { load, page, outcome: await load(page) }, [load, page, isShown]),
  )
  const outcome = value && value.outcome
  const hasFailed = !isLoading && (outcome === 'failed' || outcome === 'not-found')
  const [answered, setAnswered] = useState<typeof asked>()
  const isAnswered = answered?.load === load && answered.page === page
  const [hasMissed, setMissed] = useState(false)
  // A row can be opened as soon as it shows, so the tab may be covered again before it is rendered with this answer.
  if (value && outcome === 'loaded' && (answered?.load !== value.load || answered.page !== value.page || hasMissed)) {
    setAnswered({ load: value.load, page: value.page })
    setMissed(false)
  } else if (hasFailed && !isAnswered && !hasMissed) {
    setMissed(true)
  }
  useReturnRetry(isLoading ? undefined : hasFailed, reload)
  return {
    reload,
    list: {
      loading: isLoading,
      askedPage: page,
      answered,
      isMissing: hasMissed && !isAnswered,
      onRetry: hasFailed ? reload : undefined,
      onPageChange: (next: number) => setAsked({ load, page: next }),
    },
  }
}
