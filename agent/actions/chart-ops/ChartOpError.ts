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
