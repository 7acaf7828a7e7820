/** Paths reach this share of the window past its ends, so that they also serve the next steps of a pan. */
const MARGIN_SHARE = 1 / 8
const WHOLE_TOLERANCE_PX = 1e-3

interface Window {
  start: number
  end: number
  /** The last slot that may be drawn. */
  last: number
  /** Returns the centre of a slot in device pixels. */
  readonly xOf: (slot: number) => number
}

/**
 * Keeps paths along the bars from frame to frame, since a step of a pan mostly just shifts them. Recording thousands of
 * points took a fifth of its script. A shift by a part of a pixel would change how they are snapped, so then they are
 * recorded again.
 */
export class KeptPaths<Paths> {
  private recorded: { key: string; from: number; to: number; x: number; paths: Paths } | undefined

  /**
   * Returns paths that cover the window, and the device pixels by which to shift them. `key` names everything besides
   * the window that they depend on.
   */
  get(key: string, { start, end, last, xOf }: Window, record: (from: number, to: number) => Paths) {
    const { recorded } = this
    if (recorded?.key === key && start >= recorded.from && end <= recorded.to) {
      const shiftX = xOf(recorded.from) - recorded.x
      const whole = Math.round(shiftX)
      if (Math.abs(shiftX - whole) < WHOLE_TOLERANCE_PX) return { paths: recorded.paths, shiftX: whole }
    }
    const margin = Math.ceil((end - start) * MARGIN_SHARE)
    const from = Math.max(0, start - margin)
    const to = Math.min(last, end + margin)
    const paths = record(from, to)
    this.recorded = { key, from, to, x: xOf(from), paths }
    return { paths, shiftX: 0 }
  }
}
