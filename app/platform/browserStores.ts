// The browser's two key-value stores, for small entries that belong to no user. Storage can be full or forbidden, and
// then even asking for it throws; these functions never do. A user's own data goes through `state/persistence/`.
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

/** Shared by all tabs, and kept between visits. */
export const deviceStore = guardStore(() => localStorage)

/** Belongs to this tab, and lasts until it closes. */
export const tabStore = guardStore(() => sessionStorage)

function guardStore(open: () => Storage) {
  const attempt = <Result>(use: (store: Storage) => Result, failed: Result): Result => {
    try {
      return use(open())
    } catch {
      return failed
    }
  }
  const get = (key: string) => attempt((store) => store.getItem(key), null)
  const change = (write: (store: Storage) => void) => attempt((store) => (write(store), true), false)
  return {
    isAvailable: () => attempt(Boolean, false),
    get,
    /** Returns nothing unless the entry holds a JSON object or list. */
    getRecord(key: string): Record<string, unknown> | undefined {
      const value = parseJson(get(key) ?? '')
      return isRecord(value) ? value : undefined
    },
    /** Returns whether the text was stored. */
    set: (key: string, text: string) => change((store) => store.setItem(key, text)),
    /** Returns whether the entry is gone. */
    remove: (key: string) => change((store) => store.removeItem(key)),
  }
}
