// What the shared events worker does: one business-events stream for each account, whose reports go to all its tabs.
// This file is also compiled for the worker, so it must not import what knows the page.
import { HttpError, parseHttpErrorBody, parseRetryAfterMsValue } from '#packages/core/http/HttpError.ts'
import { asStringList, isJsonObject } from '#packages/core/records/readFields.ts'
import {
  OperationsEventsSSE,
  type OperationsEventsDiagnostics,
} from '#packages/core/stream/events/OperationsEventsSSE.ts'
import { eventsNamespaceOf, type EventsCursor } from '#packages/core/stream/events/storedCursor.ts'
import type { ConnectionLimitInfo, StreamStatus } from '#packages/core/stream/streamClient.ts'
import type { OperationsEvent, OperationsEventsQuery } from '#packages/core/wire/events.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * What a tab may say. A port belongs to no hub before its "init", and whatever it sends earlier is
 * dropped.
 */
export type PageMessage =
  | ({ kind: 'init'; namespace?: string | undefined; token?: string | null; topics?: string[] } & EventsCursor)
  | { kind: 'start' | 'stop' | 'diagnostics' }
  | { kind: 'sub' | 'unsub' | 'topics'; topics: readonly string[] }
  | { kind: 'token'; token?: string | null }
  | ({ kind: 'since' } & EventsCursor)

/**
 * What a tab hears. "ready" and "diagnostics" answer the one port that asked, while the stream's
 * own reports go to every port of the hub.
 */
export type WorkerMessage =
  | { kind: 'ready'; topics: string[] }
  | { kind: 'status'; status: StreamStatus }
  | ({ kind: 'message' } & OperationsEvent)
  | { kind: 'forceLogout'; payload: unknown }
  | { kind: 'resync' | 'authFailure'; reason: string }
  | { kind: 'connectionLimit'; info: ConnectionLimitInfo }
  | ({ kind: 'cursor' } & EventsCursor)
  | { kind: 'diagnostics'; diagnostics: OperationsEventsDiagnostics }

/**
 * One tab's share of the demand. It is kept for each port, so that a topic dropped by one tab
 * stays open while another still wants it.
 */
interface EventsPortState {
  running: boolean
  /** From "topics". They are kept apart from the others, which that message must not replace. */
  declaredTopics: string[]
  /** The topics that "init" and "sub" messages have named. */
  topics: Set<string>
}

interface NamespaceEventsHub {
  namespace: string
  instance: OperationsEventsSSE
  ports: Map<MessagePort, EventsPortState>
  /** The latest token that any of the ports gave. */
  token: string | null
  /**
   * Remembered from the stream's last report, for the sake of tabs that join later.
   */
  status: StreamStatus
}

/** A namespace's hub exists from its first "init" until its last port leaves, and runs while any port does. */
export class NamespaceEventsHubs {
  private readonly hubs = new Map<string, NamespaceEventsHub>()
  /**
   * Must agree with the `ports` of each hub: `join` enters a port in both, and `leave` removes it
   * from both.
   */
  private readonly hubOfPort = new Map<MessagePort, NamespaceEventsHub>()

  /**
   * Gets a path without an origin, so whoever creates the hubs decides where requests go.
   */
  constructor(private readonly send: (path: string, init: RequestInit) => Promise<Response>) {}

  handleWorkerPortConnect(port: MessagePort): void {
    // The cast checks nothing beyond the data being an object, which is why topic lists are read
    // through `asStringList` later on.
    port.addEventListener('message', ({ data }) => isJsonObject(data) && this.handleMessage(port, data as PageMessage))
    port.addEventListener('close', () => this.leave(port))
    // A port that is listened to with `addEventListener` holds its messages back until it is
    // started.
    port.start()
  }

  private handleMessage(port: MessagePort, message: PageMessage): void {
    if (message.kind === 'init') return this.join(port, message)
    const hub = this.hubOfPort.get(port)
    const state = hub?.ports.get(port)
    if (!hub || !state) return
    switch (message.kind) {
      case 'token':
        // Here a missing token clears the old one, unlike in "init". The new token serves the next
        // opening of the stream, because an open request keeps the headers it was sent with.
        hub.token = message.token ?? null
        return
      case 'since':
        return seed(hub, message)
      case 'diagnostics':
        return post(port, { kind: 'diagnostics', diagnostics: hub.instance.getDiagnostics() })
      case 'start':
      case 'stop':
        state.running = message.kind === 'start'
        break
      case 'topics':
        state.declaredTopics = asStringList(message.topics)
        break
      case 'sub':
        for (const topic of asStringList(message.topics)) state.topics.add(topic)
        break
      case 'unsub':
        for (const topic of asStringList(message.topics)) state.topics.delete(topic)
    }
    // Reached by the kinds that change what the hub's tabs want. The others have returned above.
    applyNamespaceState(hub)
  }

  private join(port: MessagePort, message: Extract<PageMessage, { kind: 'init' }>): void {
    // A port may send "init" again, perhaps for another namespace. If it was alone in its hub,
    // that hub is destroyed first, so even the same namespace then starts with a new stream, token
    // and status. The port also counts as stopped until its next "start".
    this.leave(port)
    const namespace = eventsNamespaceOf(message.namespace)
    const hub = this.hubs.get(namespace) ?? this.createNamespaceEventsHub(namespace)
    this.hubOfPort.set(port, hub)
    hub.ports.set(port, { running: false, declaredTopics: [], topics: new Set(asStringList(message.topics)) })
    // Undefined keeps the token that another tab gave, while null clears it.
    if (message.token !== undefined) hub.token = message.token
    seed(hub, message)
    // These are the topics of all the hub's tabs, not just those of the new one.
    post(port, { kind: 'ready', topics: namespaceTopics(hub) })
    // Otherwise the page would take the next reconnection for its first connection, and read nothing again.
    if (hub.status === 'connected') post(port, { kind: 'status', status: hub.status })
    // The new port is not running yet, but its topics may widen a stream that other tabs keep
    // open.
    applyNamespaceState(hub)
  }

  private leave(port: MessagePort): void {
    const hub = this.hubOfPort.get(port)
    if (!hub) return
    this.hubOfPort.delete(port)
    hub.ports.delete(port)
    // If the port that left was the last running one, the stream stops, but the hub stays for the
    // idle ports and keeps its token.
    if (hub.ports.size > 0) applyNamespaceState(hub)
    else this.destroyNamespaceHub(hub)
  }

  private createNamespaceEventsHub(namespace: string): NamespaceEventsHub {
    // `hub` is declared further down, which works as long as the stream reports nothing from
    // within its constructor. A report that early would throw a ReferenceError.
    const broadcast = (message: WorkerMessage) => broadcastToNamespace(hub, message)
    const instance = new OperationsEventsSSE({
      namespace,
      openStream: (query, signal) => this.openWorkerEventsStream(hub, query, signal),
      onMessage: (event) => broadcast({ kind: 'message', ...event }),
      onStatus: (status) => {
        // Stored as well as sent on, because `join` reads it to tell a new tab that the stream is
        // already connected.
        hub.status = status
        broadcast({ kind: 'status', status })
      },
      onAuthFailure: (reason) => broadcast({ kind: 'authFailure', reason }),
      onConnectionLimit: (info) => broadcast({ kind: 'connectionLimit', info }),
      onResyncRequired: (reason) => broadcast({ kind: 'resync', reason }),
      onForceLogout: (payload) => broadcast({ kind: 'forceLogout', payload }),
      onCursorAdvanced: (since, epoch) => broadcast({ kind: 'cursor', since, epoch }),
    })
    const hub: NamespaceEventsHub = { namespace, instance, ports: new Map(), token: null, status: 'disconnected' }
    this.hubs.set(namespace, hub)
    return hub
  }

  private destroyNamespaceHub(hub: NamespaceEventsHub): void {
    hub.instance.destroy()
    this.hubs.delete(hub.namespace)
  }

  private async openWorkerEventsStream(hub: NamespaceEventsHub, query: OperationsEventsQuery, signal: AbortSignal) {
    // The token is read at each opening, so a reconnection uses the latest one. Without a token no
    // Authorization header is sent, and the request relies on cookies.
    const headers = { Accept: 'text/event-stream', ...(hub.token && { Authorization: `Bearer ${hub.token}` }) }
    return demandEventsStream(await this.send(eventsStreamPath(query), { headers, credentials: 'include', signal }))
  }
}

export function eventsStreamPath({ after, limit, topics }: OperationsEventsQuery): string {
  // Topics are left out when there are none. After 5, with limit 100 and topics "news,sim", the
  // query is `after=5&limit=100&topics=news%2Csim`.
  const query = new URLSearchParams({ after: String(after), limit: String(limit), ...(topics && { topics }) })
  return `${OPERATIONS_ROUTES.events}?${query.toString()}`
}

/** Returns the response if it is a stream, and otherwise throws the `HttpError` that it stands for. */
export async function demandEventsStream(response: Response): Promise<Response> {
  // A successful answer without a body, such as a 204, has nothing to stream and counts as a
  // failure too.
  if (response.ok && response.body) return response
  const { status, headers } = response
  // A body that cannot be read is taken as empty, so the error still carries the status.
  const { message, body } = parseHttpErrorBody(await response.text().catch(() => ''))
  // Status 429 gets a code of its own and the wait that the service asks for. Any other status
  // gives a wait of 0.
  throw new HttpError(message || `operations events sse ${status}`, {
    status,
    body,
    code: status === 429 ? 'sse_connection_limit' : 'SSE_OPEN_FAILED',
    retryAfterMs: status === 429 ? parseRetryAfterMsValue(headers.get('Retry-After')) : 0,
  })
}

/**
 * Brings the stream in line with what the tabs want now. Topics are set before the start, so that
 * a stream opens with the right ones. It runs after each change, even one that alters nothing, so
 * `setTopics`, `start` and `stop` must bear being repeated.
 */
function applyNamespaceState(hub: NamespaceEventsHub): void {
  hub.instance.setTopics(namespaceTopics(hub))
  if ([...hub.ports.values()].some(({ running }) => running)) hub.instance.start()
  else hub.instance.stop()
}

/**
 * Without duplicates and in sorted order, so that the same demand gives the same list whichever
 * tab came first. One tab with "sim" and another with "sim" and "news" give "news", "sim".
 */
function namespaceTopics({ ports }: NamespaceEventsHub): string[] {
  const all = [...ports.values()].flatMap(({ declaredTopics, topics }) => [...declaredTopics, ...topics])
  return [...new Set(all)].sort()
}

function seed({ instance }: NamespaceEventsHub, { since, epoch }: EventsCursor): void {
  // A tab that has no position yet sends 0, which leaves the shared cursor as it is.
  if (since > 0) instance.seedCursor(since, epoch)
}

function broadcastToNamespace({ ports }: NamespaceEventsHub, message: WorkerMessage): void {
  for (const port of ports.keys()) post(port, message)
}

function post(port: MessagePort, message: WorkerMessage): void {
  port.postMessage(message)
}
