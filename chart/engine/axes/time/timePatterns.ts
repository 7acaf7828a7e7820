import type { TimeParts } from '#chart/engine/time/TimeParts.ts'

export type TimePattern = (parts: TimeParts) => string

/** The ways in which the time axis and the crosshair's bubble write a time. */
export const TIME_PATTERNS = {
  year: ({ yyyy }) => String(yyyy),
  month: ({ yyyy, mm }) => `${yyyy}/${mm}`,
  date: ({ yyyy, mm, dd }) => `${yyyy}/${mm}/${dd}`,
  monthDay: ({ mm, dd }) => `${mm}/${dd}`,
  day: ({ dd }) => String(Number(dd)),
  clock: ({ hh, mi }) => `${hh}:${mi}`,
} satisfies Record<string, TimePattern>
