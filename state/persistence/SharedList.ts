import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { lockAcrossTabs } from './lockAcrossTabs.ts'
import { NamespaceChangedError, type NamespaceContext } from './namespaces.ts'
import { persistenceManager } from './PersistenceManager.ts'

const log = createLogger('SharedList')

/**
 * A list of records that any tab of the user may change, under one key of the user's storage. A change is made to the
 * list that is stored at that moment, under a lock, so that no tab erases what another has added.
 *
 * `items` is what this tab knows of the list. It is empty until `refresh` or the first change, and follows other tabs
 * while somebody subscribes, if the key is one of the `FOLLOWED_KEYS` in `state/lifecycle/followPage.ts`.
 */
export class SharedList<Item> {
  private readonly queue = new SerialQueue()
  private readonly changed = new Listeners<[]>('shared list', log)
  private known: { context: NamespaceContext; items: readonly Item[] } | undefined
  private readonly none: readonly Item[] = []

  /** `read` checks what is stored, which another version of the page may have written. */
  constructor(
    private readonly key: string,
    private readonly read: (stored: unknown) => Item[],
  ) {}

  get items(): readonly Item[] {
    return this.known && persistenceManager.isCurrent(this.known.context) ? this.known.items : this.none
  }

  /** Rejects when the list can't be read, or the user changes meanwhile. */
  refresh(): Promise<readonly Item[]> {
    const context = persistenceManager.captureNamespaceContext()
    return this.queue.run(async () => this.learn(await this.load(context), context))
  }

  /**
   * `edit` returns the new list, or the given one to leave it as it is. The result is the list as stored. It rejects
   * when the change could not be stored, and when the user is no longer that of `context`.
   */
  change(
    edit: (items: readonly Item[]) => readonly Item[],
    context = persistenceManager.captureNamespaceContext(),
  ): Promise<readonly Item[]> {
    return this.queue.run(() =>
      lockAcrossTabs(this.key, async () => {
        const before = await this.load(context)
        const after = edit(before)
        if (after !== before) await persistenceManager.persist(this.key, after, { context, throwOnError: true })
        return this.learn(after, context)
      }),
    )
  }

  /** Reads the list, and again whenever another tab has changed it or the user is another one. */
  readonly subscribe = (listener: () => void): Release => {
    const follow = () => {
      this.refresh().catch((error) => {
        if (!(error instanceof NamespaceChangedError)) log.warn(`"${this.key}" could not be read.`, error)
      })
    }
    follow()
    return releaseAll(
      this.changed.add(listener),
      eventBus.on('persistence:cloud-written', ({ key }) => key === this.key && follow()),
      persistenceManager.onNamespaceChange(() => {
        listener()
        follow()
      }),
    )
  }

  private async load(context: NamespaceContext): Promise<readonly Item[]> {
    return this.read(await persistenceManager.load(this.key, { context, throwOnError: true }))
  }

  private learn(items: readonly Item[], context: NamespaceContext): readonly Item[] {
    persistenceManager.assertNamespaceContext(context)
    this.known = { context, items }
    this.changed.emit()
    return items
  }
}
