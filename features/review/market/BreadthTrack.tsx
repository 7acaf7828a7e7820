import { useI18n } from '#app/i18n/useI18n.ts'

interface BreadthTrackProps {
  /** From 0 to 1, like the other. */
  upRatio: number
  downRatio: number
}

/** How many of the stocks that moved rose, and how many fell. */
export function BreadthTrack({ upRatio, downRatio }: BreadthTrackProps) {
  const { t } = useI18n()
  const up = Math.round(upRatio * 100)
  // Rounded by itself, 67.5 would make 101 with 32.5.
  const down = downRatio > 0 ? 100 - up : 0
  return (
    <div role="img" aria-label={t('reviewFlow.marketStep.breadthTrackAria', { up, down })} className="breadth-track">
      <span data-tone="up" style={{ width: `${upRatio * 100}%` }} />
      <span data-tone="down" style={{ width: `${downRatio * 100}%` }} />
    </div>
  )
}
