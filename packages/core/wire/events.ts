// The operations service's stream of business events.

export const MAX_EVENTS_PER_FRAME = 200

export interface OperationsEvent {
  type: string
  payload: unknown
}

export interface OperationsEventsQuery {
  /** The number of the last event received. 0 means "from now". */
  after: number
  limit: number
  /** Joined by commas. Without it, events of every type are sent. */
  topics?: string
}

export interface OperationsEventsBatch {
  epoch: string
  events: OperationsEvent[]
  /** The `after` of the next stream. It also moves past events that the topics left out. */
  nextSince: number
  /** Events that the client never got have been deleted. */
  resyncRequired?: true
}

/** Each frame's event name, and its data. */
export interface OperationsEventsFrames {
  /** The epoch names the event log. Numbers of different epochs say nothing about each other. */
  hello: { epoch: string }
  events: OperationsEventsBatch
  error: { code: string; message: string }
}
