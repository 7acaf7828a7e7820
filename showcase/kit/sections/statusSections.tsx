/*
 * Shows what the kit displays when there is no content: a failure line, an empty state and an
 * error state in one section, loading placeholders in the other. The texts of the first section
 * come from the words of the current locale. Neither section keeps state, and the buttons lead
 * nowhere.
 */
import { emptyStateIcons } from '#app/kit/button/emptyStateIcons.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { Skeleton, SkeletonCards, SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { StatusLine } from '#app/kit/status/StatusLine.tsx'
import { Pair, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

/**
 * Stands in for the reset, add and retry handlers, so that the components get a callback and a
 * click changes nothing.
 */
const doNothing = () => {}

export function States() {
  const words = useWords()
  return (
    <Section title="Empty and failed">
      <StatusLine isFailure action={{ label: words.reset, onClick: doNothing }}>
        {words.offline}
      </StatusLine>
      <Pair>
        <EmptyState
          className="empty-state--compact"
          icon={emptyStateIcons.list}
          title={words.empty}
          description={words.emptyHint}
          action={{ label: words.add, onClick: doNothing }}
          hints={['Ctrl+K', '/']}
        />
        <ErrorState className="error-state--compact" errorType="network" detail={words.offline} onRetry={doNothing} />
      </Pair>
    </Section>
  )
}

/**
 * Uses no words and no handlers, so nothing in this section itself depends on the locale.
 */
export function Waiting() {
  return (
    <Section title="Waiting">
      <SkeletonRows count={3} />
      <SkeletonCards count={1} />
      <Pair>
        <Skeleton lines={3} />
        <Skeleton variant="circular" />
      </Pair>
      <Pair>
        <LoadingState />
        <LoadingFallback />
      </Pair>
    </Section>
  )
}
