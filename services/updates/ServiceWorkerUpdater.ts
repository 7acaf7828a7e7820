import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { ServiceWorkerMessage } from '#packages/core/wire/serviceWorker.ts'
import { env } from '#services/config/env.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { PENDING_VERSION } from './upgradeEvents.ts'

const WORKER_PATH = '/sw.js'
const UPDATE_SW_TIMEOUT_MS = 5000

const log = createLogger('ServiceWorkerUpdater')

/**
 * Registers the service worker, whose text changes with each build, and announces an upgrade when the newest worker
 * belongs to another build than this page. It never reloads the page: whoever hears the announcement decides on that.
 */
export class ServiceWorkerUpdater extends Owner {
  private readonly registration: Promise<ServiceWorkerRegistration | undefined>
  /** The paths of the files that have come. The browser's own list ends at 250 requests, and a page also polls. */
  private readonly loadedFiles = new Set<string>()
  private takenOverMs = 0

  /** `entry` is the path of this page's first script. */
  constructor(
    private readonly container: ServiceWorkerContainer,
    private readonly entry: string,
  ) {
    super()
    this.registration = container.register(WORKER_PATH).catch((failure) => {
      log.warn('SW 注册失败', messageOf(failure))
      return undefined
    })
    const files = new PerformanceObserver((list) => this.noteFiles(list.getEntries()))
    files.observe({ type: 'resource', buffered: true })
    this.own(() => files.disconnect())
    this.own(
      listen(container, 'controllerchange', () => {
        this.takenOverMs = performance.now()
        this.keep([...this.loadedFiles])
        void this.check()
      }),
    )
    void this.check()
  }

  /**
   * A first visit asks for most of its files before the worker takes over, and the next start may be without a network.
   * Some of them are still on their way at that moment, and are kept once they have come.
   */
  private noteFiles(requests: PerformanceEntryList): void {
    const late: string[] = []
    for (const { name, startTime } of requests) {
      const { origin, pathname } = new URL(name, location.href)
      if (origin !== location.origin || pathname.startsWith('/api/')) continue
      this.loadedFiles.add(pathname)
      if (startTime < this.takenOverMs) late.push(pathname)
    }
    this.keep(late)
  }

  private keep(paths: string[]): void {
    if (paths.length > 0 && this.container.controller) send(this.container.controller, { keep: paths })
  }

  /** Has the browser look for a new worker. An upgrade is announced again at every check until it is applied. */
  async check(): Promise<void> {
    try {
      const registration = await this.registration
      await registration?.update()
      if (registration?.installing) await nextEvent(registration.installing, 'statechange')
      const newest = registration?.waiting ?? registration?.active
      if (!newest) return
      // The page itself comes from the network, so after a plain reload it is ahead of its worker.
      if ((await askEntry(newest)) === this.entry) return send(newest, 'take-over')
      const detail = { newVersion: PENDING_VERSION, currentVersion: env.APP_VERSION, isHotfix: false, releaseAt: '' }
      eventBus.emit('app:upgrade-available', { ...detail, source: 'sw' })
    } catch (failure) {
      log.debug('No new worker could be looked for.', messageOf(failure))
    }
  }

  /** Lets a waiting worker take over, so that the reload which follows fills the new build's cache. */
  async applyUpdate(): Promise<void> {
    const waiting = (await this.registration)?.waiting
    if (!waiting) return
    send(waiting, 'take-over')
    await raceWithTimeout(nextEvent(this.container, 'controllerchange'), UPDATE_SW_TIMEOUT_MS)
  }
}

function send(worker: ServiceWorker, message: ServiceWorkerMessage, ports: MessagePort[] = []): void {
  worker.postMessage(message, ports)
}

async function askEntry(worker: ServiceWorker): Promise<unknown> {
  const { port1, port2 } = new MessageChannel()
  send(worker, 'tell-entry', [port2])
  port1.start()
  const { data } = (await nextEvent(port1, 'message')) as MessageEvent
  port1.close()
  return data
}

function nextEvent(target: EventTarget, type: string): Promise<Event> {
  return new Promise((resolve) => target.addEventListener(type, resolve, { once: true }))
}
