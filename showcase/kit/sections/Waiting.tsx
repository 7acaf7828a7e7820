/*
 * Lays out the loading placeholders: skeleton rows and cards first, then a pair of single
 * skeletons and a pair of loading components. It takes no props and holds no state of its own.
 */
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { Skeleton, SkeletonCards, SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { Pair, Section } from '#showcase/kit/layout.tsx'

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
