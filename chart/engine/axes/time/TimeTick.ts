import type { TimeParts } from '#chart/engine/time/TimeParts.ts'

/** A bar, or an element of a derived chart type, at its place on the time axis. */
export interface TimeAxisMark {
  readonly x: number
  readonly time: number
}

/**
 * The places that could carry a label, from left to right. They are read by index on demand, because most are never
 * needed.
 */
export interface TickCandidates {
  /** The range of indices includes both ends. It is empty when `last < first`. */
  first: number
  last: number
  /** Whether `first - 1` can be read as well. */
  hasPrevious: boolean
  xAt(position: number): number
  timeAt(position: number): number
}

export interface TimeTick {
  /** The x of the label's centre. */
  x: number
  width: number
  text: string
  strong: boolean
}

/** The span in which labels may stand, and a way to measure their width. */
export interface LabelRoom {
  left: number
  right: number
  measure(text: string, strong: boolean): number
}

export type TimePattern = (parts: TimeParts) => string

export function fitsRoom({ x, width }: TimeTick, { left, right }: LabelRoom): boolean {
  return x - width / 2 >= left && x + width / 2 <= right
}

/** Returns the free px between two labels. */
export function gapBetween(left: TimeTick, right: TimeTick): number {
  return right.x - right.width / 2 - (left.x + left.width / 2)
}

/** The ways in which the time axis and the crosshair's bubble write a time. */
export const TIME_PATTERNS = {
  year: ({ yyyy }) => String(yyyy),
  month: ({ yyyy, mm }) => `${yyyy}/${mm}`,
  date: ({ yyyy, mm, dd }) => `${yyyy}/${mm}/${dd}`,
  monthDay: ({ mm, dd }) => `${mm}/${dd}`,
  day: ({ dd }) => String(Number(dd)),
  clock: ({ hh, mi }) => `${hh}:${mi}`,
} satisfies Record<string, TimePattern>
