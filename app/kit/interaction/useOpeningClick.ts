import { useCallback, useMemo, type MouseEvent } from 'react'

/**
 * Returns whether a click on the backdrop still belongs to the gesture that opened the dialog or sheet, and must not
 * close it. It does as the second half of a double click, and also when it was made before there was anything to see:
 * people press again when a busy page does not answer. `graceMs` is for a click that comes soon after the opening.
 */
export function useOpeningClick(open: boolean, graceMs = 0): (click: MouseEvent) => boolean {
  const openedAtMs = useMemo(() => openingTime(open), [open])
  return useCallback(
    // A busy page handles a click long after it was made, so the click's own time counts.
    ({ detail, timeStamp }) => detail > 1 || timeStamp - openedAtMs < graceMs,
    [openedAtMs, graceMs],
  )
}

function openingTime(open: boolean): number {
  return open ? performance.now() : 0
}
