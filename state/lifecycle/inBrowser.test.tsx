/*
 * Runs the workspace against the browser's own stores instead of a test device. `reload` imitates
 * a new page: it releases the running workspace, drops the state in memory and loads again from
 * what the browser kept. Between reloads, `becomeUser` changes the user, `arrange` makes changes
 * and `look` reads them back for comparison. `closePage` holds the release of the workspace that
 * runs now, so a test calls `reload` before it uses the workspace. The last test needs no
 * workspace and drives the database adapter by itself.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { DB_NAME, IndexedDatabaseStorage } from '#state/persistence/adapters/IndexedDatabaseStorage.ts'
import { openPageStorage } from '#state/persistence/adapters/pageStorage.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { fakeClock, LARGE_TEXT, muteLog } from '#state/persistence/storage.testing.ts'
import { loadAppStoreFromPersistence } from '#state/workspace/load/loadAppStore.ts'
import { usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { sessionWorkspace } from './sessionWorkspace.ts'
import { startWorkspace } from './startWorkspace.ts'

/**
 * The looks differ in all three fields, so one value left over from another user is enough to fail
 * a comparison. The themes start at index 1 because index 0 is what a visitor sees after a
 * sign-out.
 */
const LOOKS = {
  anonymous: { code: 'AAPL', uiZoom: 110, theme: THEME_IDS[1]! },
  ann: { code: 'MSFT', uiZoom: 125, theme: THEME_IDS[2]! },
  bob: { code: 'NVDA', uiZoom: 90, theme: THEME_IDS[3]! },
}

let closePage = () => {}

beforeEach(async () => {
  muteLog()
  await speak('en')
  localStorage.clear()
  // The arrow function reads `closePage` after the test, so it releases the workspace of the last
  // `reload` and not the empty function from the start.
  return () => closePage()
})

/** Drops everything that the page holds in memory, and starts again on the browser's own storage. */
async function reload(onNothingKept = () => {}): Promise<void> {
  closePage()
  startFresh()
  // The storage has to be open before `startWorkspace`, which begins to load at once. That first
  // load hands out no promise, hence the second call, which can be awaited.
  persistenceManager.open(openPageStorage(onNothingKept))
  closePage = startWorkspace()
  await loadAppStoreFromPersistence()
}

async function becomeUser(id: string | null): Promise<void> {
  // `reload` is given no user, so the one who is signed in has to be found in what the browser
  // stores.
  localStorage.setItem('auth-storage', JSON.stringify({ state: { user: id && { id, username: id } } }))
  await (id ? sessionWorkspace.enterUserNamespace(id) : sessionWorkspace.leaveUserNamespace())
  await loadAppStoreFromPersistence()
}

function arrange({ code, uiZoom, theme }: (typeof LOOKS)[keyof typeof LOOKS]): Promise<unknown> {
  workspace().setCurrentSymbol(usStock(code))
  workspace().setUiZoom(uiZoom)
  workspace().setTheme(theme)
  // A tab cannot be closed before the task that made the change has ended.
  return new Promise((resolve) => setTimeout(resolve))
}

function look() {
  const { currentSymbol, uiZoom } = workspace()
  return { code: currentSymbol?.code, uiZoom, theme: useThemeStore.getState().currentTheme }
}

function forbid(store: 'localStorage' | 'sessionStorage' | 'indexedDB'): void {
  // The getter itself throws, so even reading `window.localStorage` fails, before any method of it
  // can be called.
  const spy = vi.spyOn(window, store, 'get').mockImplementation(() => {
    throw new DOMException('Access is denied.', 'SecurityError')
  })
  onTestFinished(() => spy.mockRestore())
}

test('two people take turns at one browser, and each finds their own workspace again', async () => {
  await reload()
  await arrange(LOOKS.anonymous)
  await becomeUser('ann')
  expect(look()).toEqual(LOOKS.anonymous)
  await arrange(LOOKS.ann)
  await reload()
  expect(look()).toEqual(LOOKS.ann)

  await becomeUser(null)
  expect(look()).toEqual({ code: undefined, uiZoom: LOOKS.anonymous.uiZoom, theme: THEME_IDS[0] })
  await becomeUser('bob')
  await arrange(LOOKS.bob)
  await becomeUser('ann')
  expect(look()).toEqual(LOOKS.ann)
  await becomeUser('bob')
  await reload()
  expect(look()).toEqual(LOOKS.bob)
})

test('a debounced change is stored when the page goes', async () => {
  await reload()
  // The delay of a minute cannot run out during the test, so it is not the timer that stores the
  // 130.
  persistenceManager.persistDebounced('uiZoom', 130, 60_000)
  window.dispatchEvent(new Event('pagehide'))
  await reload()
  expect(workspace().uiZoom).toBe(130)
})

test('large values go through the database, which is opened again after it was taken away', async () => {
  await reload()
  await persistenceManager.persist('scripts', [LARGE_TEXT])
  // A deletion succeeds only when no connection to the database is open any more, so this wait
  // also needs the page to let go of its own.
  await new Promise((resolve) => (indexedDB.deleteDatabase(DB_NAME).onsuccess = resolve))
  await persistenceManager.persist('scripts', [LARGE_TEXT, 'again'], { throwOnError: true })
  await reload()
  expect(await persistenceManager.load('scripts')).toEqual([LARGE_TEXT, 'again'])
})

test('without the key-value store, the database keeps the workspace', async () => {
  forbid('localStorage')
  await reload()
  await arrange(LOOKS.ann)
  await persistenceManager.flushPendingWrites()
  await reload()
  // `startWorkspace` does not wait for the theme's storage, so the theme may arrive after the load
  // has ended.
  await expect.poll(look).toEqual(LOOKS.ann)
})

test('without any storage, the workspace lasts for the visit and the user is told', async () => {
  for (const store of ['localStorage', 'sessionStorage', 'indexedDB'] as const) forbid(store)
  const onNothingKept = vi.fn()
  await reload(onNothingKept)
  await arrange(LOOKS.ann)
  // `becomeUser` cannot be used here, since it writes to `localStorage`, which throws.
  await sessionWorkspace.enterUserNamespace('ann')
  await loadAppStoreFromPersistence()
  expect(look()).toEqual(LOOKS.ann)
  expect(onNothingKept).toHaveBeenCalledOnce()
})

test('a database that answers after the time-out is closed, and the next operation opens it again', async () => {
  fakeClock()
  const late = { result: { close: vi.fn() }, onsuccess() {} }
  // The first call gets a request that answers only when the test calls `onsuccess`; later calls
  // reach the real database.
  const open = vi.fn((name: string) => indexedDB.open(name)).mockReturnValueOnce(late as never)
  const database = new IndexedDatabaseStorage(() => ({ open }))
  // The rejection is caught before the clock moves, so it is never unhandled and can be compared
  // as text.
  const outcome = database.get('key').catch(String)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await outcome).toContain('timed out after 10000ms')
  late.onsuccess()
  expect(late.result.close).toHaveBeenCalled()
  expect(await database.get('key')).toBeUndefined()
})
