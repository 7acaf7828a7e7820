interface BreadthTrackProps {
  /** From 0 to 1, like the other. */
  upRatio: number
  downRatio: number
  label: string
}

export function BreadthTrack({ upRatio, downRatio, label }: BreadthTrackProps) {
  return (
    <div role="img" aria-label={label} className="breadth-track">
      <span data-tone="up" style={{ width: `${upRatio * 100}%` }} />
      <span data-tone="down" style={{ width: `${downRatio * 100}%` }} />
    </div>
  )
}
