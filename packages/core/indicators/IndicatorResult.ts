import type { Column } from '#packages/core/bars/BarColumns.ts'

/** The caches and all callers share a result, so it must never be changed. */
export interface IndicatorResult {
  type: string
  /**
   * Series by name; none holds an infinity. Their order counts, since legends and renderers pair series with line
   * names by position. So no name may look like a whole number: a record would move it to the front.
   */
  values: Record<string, Column>
}

/** The series of several indicators, by their types. */
export type IndicatorValues = Partial<Record<string, IndicatorResult['values']>>
