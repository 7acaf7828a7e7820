import type { ViewLimit } from '#chart/host/viewLimits.ts'

/** Ends an operation of the agent that can't be done. The code goes to the service. */
export class ChartOpError extends Error {
  override readonly name = 'ChartOpError'

  /**
   * `message` is for the user, and may be empty where the code says it all. `residueIds` names the drawings that the
   * operation has left on the chart.
   */
  constructor(
    readonly code: string,
    message = '',
    readonly residueIds: readonly string[] = [],
  ) {
    super(message)
  }
}

/** The codes for what the chart's view doesn't show. */
export const VIEW_LIMIT_CODES: Record<ViewLimit, string> = {
  view: 'not_in_intraday',
  chartType: 'not_on_chart_type',
}

/** Throws when the chart's view doesn't show what an operation is about to put there. */
export function assertShown(limit: ViewLimit | null): void {
  if (limit) throw new ChartOpError(VIEW_LIMIT_CODES[limit])
}
