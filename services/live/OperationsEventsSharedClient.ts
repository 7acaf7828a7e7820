import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isJsonObject } from '#packages/core/records/readFields.ts'
import {
  OperationsEventsSSE,
  type OperationsEventsDiagnostics,
  type OperationsEventsOptions,
} from '#packages/core/stream/events/OperationsEventsSSE.ts'
import { loadCursor, storeCursor } from '#packages/core/stream/events/storedCursor.ts'
import { WantedTopics } from '#packages/core/stream/events/WantedTopics.ts'
import { currentAccessToken, currentUserId } from '#services/auth/credentials.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { PageMessage, WorkerMessage } from './NamespaceEventsHubs.ts'

const NO_DIAGNOSTICS: OperationsEventsDiagnostics = {
  since: 0,
  nextDelayMs: 0,
  consecutiveRateLimited: 0,
  consecutiveErrors: 0,
  requestCount: 0,
  topics: [],
  dormant: false,
}

const log = createLogger('OperationsEventsSharedClient')

/** Returns nothing where the runtime has no shared workers. */
type ConnectEventsWorker = () => (EventTarget & { port: MessagePort }) | undefined

/**
 * A page's business events. All tabs of an account share one stream in a worker, and this class is the page's end of
 * it, with the operations of `OperationsEventsSSE`. Where the worker is missing or fails, the page runs that client
 * itself from then on. Either way, a stream that ended on an expired token starts again with the next token.
 */
export class OperationsEventsSharedClient {
  private readonly topics: WantedTopics
  private readonly stopFollowingTokens: Release
  private stopListening: Release | undefined
  private port: MessagePort | undefined
  private fallback: OperationsEventsSSE | undefined
  private lastDiagnostics = NO_DIAGNOSTICS
  private started = false
  private destroyed = false

  constructor(
    private readonly options: OperationsEventsOptions,
    connect: ConnectEventsWorker = connectEventsWorker,
  ) {
    this.topics = new WantedTopics(options.topics)
    this.stopFollowingTokens = eventBus.on('auth:ws-auth-invalidated', () => {
      this.send({ kind: 'token', token: this.ownToken() })
      if (this.started) this.start()
    })
    try {
      this.join(connect())
    } catch (error) {
      log.warn('shared events worker unavailable, falling back to in-tab stream', messageOf(error))
    }
  }

  get isPolling(): boolean {
    return this.fallback?.isPolling ?? this.started
  }

  get usingShared(): boolean {
    return this.port !== undefined
  }

  start(): void {
    if (this.destroyed) return
    this.started = true
    if (this.port) this.send({ kind: 'start' })
    else (this.fallback ??= this.createFallback()).start()
  }

  stop(): void {
    this.started = false
    this.fallback?.stop()
    this.send({ kind: 'stop' })
  }

  destroy(): void {
    this.destroyed = true
    this.started = false
    this.stopFollowingTokens()
    this.stopListening?.()
    this.fallback?.destroy()
    // Not every browser tells the worker of a closed port, so the page first withdraws all that it asked for.
    this.send({ kind: 'stop' })
    this.send({ kind: 'topics', topics: [] })
    this.send({ kind: 'unsub', topics: this.topics.all })
    this.port?.close()
    this.port = undefined
  }

  setTopics(topics: readonly string[]): void {
    this.topics.declare(topics)
    this.fallback?.setTopics(topics)
    this.send({ kind: 'topics', topics: this.topics.declaredTopics })
  }

  subscribeTopics(topics: readonly string[]): void {
    const added = this.topics.add(topics)
    this.fallback?.subscribeTopics(topics)
    if (added.length > 0) this.send({ kind: 'sub', topics: added })
  }

  unsubscribeTopics(topics: readonly string[]): void {
    const released = this.topics.remove(topics).filter((topic) => !this.options.topics?.includes(topic))
    this.fallback?.unsubscribeTopics(topics)
    if (released.length > 0) this.send({ kind: 'unsub', topics: released })
  }

  getTopics(): string[] {
    return this.fallback?.getTopics() ?? this.topics.all
  }

  /** On the worker's path it returns the answer to the previous call, and asks anew. */
  getDiagnostics(): OperationsEventsDiagnostics {
    this.send({ kind: 'diagnostics' })
    return this.fallback?.getDiagnostics() ?? this.lastDiagnostics
  }

  private join(worker: ReturnType<ConnectEventsWorker>): void {
    if (!worker) return
    const { port } = worker
    const { namespace, store, topics = [] } = this.options
    this.stopListening = releaseAll(
      listen(worker, 'error', () => this.handleWorkerError()),
      listen(port, 'message', ({ data }: MessageEvent<unknown>) => {
        // A message that was under way when the page left the worker belongs to an account that may be gone.
        if (this.port && isJsonObject(data)) this.handleMessage(data as WorkerMessage)
      }),
    )
    port.start()
    this.port = port
    this.send({ kind: 'init', namespace, token: this.ownToken(), topics, ...loadCursor(store, namespace) })
  }

  /** During a change of account the page holds the new user's token, which must not open the old user's stream. */
  private ownToken(): string | null {
    return currentUserId() === this.options.namespace ? currentAccessToken() : null
  }

  private handleMessage(message: WorkerMessage): void {
    const { options } = this
    switch (message.kind) {
      case 'ready':
        if (this.started) this.send({ kind: 'start' })
        return
      case 'status':
        return options.onStatus?.(message.status)
      case 'message':
        return options.onMessage({ type: message.type, payload: message.payload })
      case 'forceLogout':
        return options.onForceLogout?.(message.payload)
      case 'resync':
        return options.onResyncRequired?.(message.reason)
      case 'authFailure':
        return options.onAuthFailure?.(message.reason)
      case 'connectionLimit':
        return options.onConnectionLimit?.(message.info)
      case 'cursor':
        return storeCursor(options.store, options.namespace, message)
      case 'diagnostics':
        this.lastDiagnostics = message.diagnostics
    }
  }

  private handleWorkerError(): void {
    if (!this.port) return
    this.send({ kind: 'stop' })
    this.port.close()
    this.port = undefined
    log.warn('shared events worker errored, falling back to in-tab stream')
    if (this.started) this.start()
  }

  private createFallback(): OperationsEventsSSE {
    const fallback = new OperationsEventsSSE(this.options)
    fallback.setTopics(this.topics.declaredTopics)
    fallback.subscribeTopics(this.topics.references)
    return fallback
  }

  private send(message: PageMessage): void {
    try {
      this.port?.postMessage(message)
    } catch (error) {
      log.warn('shared events worker post failed', messageOf(error))
    }
  }
}

function connectEventsWorker(): SharedWorker | undefined {
  // The worker calls the origin that it was loaded from, and the desktop's services have another one.
  if (typeof SharedWorker === 'undefined' || isDesktopHost()) return undefined
  return new SharedWorker(new URL('./OperationsEventsSharedWorker.worker.ts', import.meta.url), {
    type: 'module',
    name: 'OperationsEventsSharedWorker',
  })
}
