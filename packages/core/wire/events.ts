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

/** Only the types of these families can be chosen by topic. Every other type always goes out. */
const OPTIONAL_FAMILY = /^(sim|news|history):/

/** A topic is a type, the bare name of a family, or the start of a type followed by "*". */
export function wantsEventType(topics: readonly string[], type: string): boolean {
  const family = OPTIONAL_FAMILY.exec(type)?.[1]
  if (!family || topics.length === 0) return true
  return topics.some(
    (topic) => topic === type || topic === family || (topic.endsWith('*') && type.startsWith(topic.slice(0, -1))),
  )
}
