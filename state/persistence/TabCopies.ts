import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { ownerOf } from '#packages/core/storage/storeKeys.ts'
import { KEY_PREFIX } from './adapters/PageEntries.ts'
import type { PageStorage } from './adapters/pageStorage.ts'
import { nameOf, type Address } from './SyncCopies.ts'

const COPY_PREFIX = `${KEY_PREFIX}tab_`
const NEWS_KEY = '_news/'

const log = createLogger('PersistenceManager')

/**
 * Keeps a tab from taking over what another one shows. Both store the keys that are a tab's own under the same names, so
 * that a new tab begins with what was shown last. Each also has its own values in its session store, which outlasts a
 * reload, and reads those. Only what another device has stored since replaces them: the tab that hears of it leaves a
 * note for the others.
 *
 * A copy names the note that its tab has seen. Without a `value` it says that the tab shows the default.
 */
export class TabCopies {
  /** The copies that `carryOver` has made, until `endCarryOver`. */
  private readonly carried = new Map<string, Address>()

  constructor(private readonly storage: PageStorage) {}

  /** Keeps what this tab has chosen. Keys that aren't a tab's own are ignored, here and below. */
  keep(address: Address, stored: unknown): void {
    if (ownerOf(address.key) !== 'tab') return
    const name = nameOf(COPY_PREFIX, address)
    try {
      this.storage.sessionStore.setItem(name, JSON.stringify({ value: stored, seen: this.newsOf(address).id }))
    } catch (error) {
      log.warn(`This tab has no room for its own "${address.key}".`, error)
      this.storage.sessionStore.removeItem(name)
    }
  }

  /**
   * Keeps what a guest's tab shows while it follows the sign-in of another one. The first pull after that also brings what
   * the account had before, which is no news to this tab.
   */
  carryOver(address: Address, stored: unknown): void {
    this.keep(address, stored)
    this.carried.set(nameOf(COPY_PREFIX, address), address)
  }

  /** That pull has ended, or the user has left before. */
  endCarryOver(): void {
    const addresses = [...this.carried.values()]
    this.carried.clear()
    for (const address of addresses) {
      const own = this.shown(address)
      if (own !== undefined) this.keep(address, own)
    }
  }

  /** Returns what this tab shows. A new tab takes over what was stored last. */
  choose(address: Address, stored: unknown): unknown {
    if (ownerOf(address.key) !== 'tab') return stored
    const copy = this.read(address)
    const news = this.newsOf(address)
    const isSeen = copy?.['seen'] === news.id || this.carried.has(nameOf(COPY_PREFIX, address))
    if (copy && isSeen) return copy['value']
    const value = copy ? news.value : stored
    this.keep(address, value)
    return value
  }

  /** Returns the value that this tab has chosen, or undefined. */
  shown(address: Address): unknown {
    return ownerOf(address.key) === 'tab' ? this.read(address)?.['value'] : undefined
  }

  /** Notes what another device shows, which this tab and the others take over when their user comes back to them. */
  noteNews(address: Address, stored: unknown): void {
    if (ownerOf(address.key) !== 'tab') return
    const name = nameOf(KEY_PREFIX, { ...address, key: NEWS_KEY + address.key })
    try {
      this.storage.entries.set(name, JSON.stringify({ value: stored, id: crypto.randomUUID() }))
    } catch (error) {
      // The value itself can still be stored, since it has room elsewhere.
      log.warn(`This browser's tabs don't hear of the new "${address.key}".`, error)
    }
  }

  forget(address: Address): void {
    this.storage.sessionStore.removeItem(nameOf(COPY_PREFIX, address))
  }

  private read(address: Address): Record<string, unknown> | undefined {
    const text = this.storage.sessionStore.getItem(nameOf(COPY_PREFIX, address))
    return text === null ? undefined : fieldsOf(parseJson(text))
  }

  private newsOf({ namespace, key }: Address): { id?: unknown; value?: unknown } {
    return fieldsOf(parseJson(this.storage.entries.get(nameOf(KEY_PREFIX, { namespace, key: NEWS_KEY + key })) ?? ''))
  }
}
