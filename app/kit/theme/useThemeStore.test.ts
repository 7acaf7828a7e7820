/*
 * Runs the theme store against in-memory storages that stand for different users. The store is one
 * object for the whole module, so each test first provides a storage, which also loads its record,
 * and then looks at the state.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { provideThemeStorage, useThemeStore } from './useThemeStore.ts'

/**
 * Wraps the state in the envelope with a version that `persist` reads. Without a state the storage
 * is empty and `getItem` gives null, as for a new user.
 */
function storageWith(state?: unknown) {
  const items = new Map(state ? [['theme-store', JSON.stringify({ state, version: 0 })]] : [])
  return {
    getItem: (name: string) => Promise.resolve(items.get(name) ?? null),
    setItem: (name: string, value: string) => void items.set(name, value),
    removeItem: (name: string) => void items.delete(name),
  }
}

afterEach(async () => {
  vi.restoreAllMocks()
  // Loading an empty storage resets the shared store to its defaults, so no choice leaks into the
  // next test.
  await provideThemeStorage(storageWith())
})

test('each user keeps a theme, and toggling stays within its pair', async () => {
  const first = storageWith({ currentTheme: 'eye-dark', customColors: { highlight: '#ff6d00' } })
  await provideThemeStorage(first)
  // The write goes to `first` before the next line swaps the storage, which is why `eye-light` is
  // found there later.
  useThemeStore.getState().toggleTheme()
  await provideThemeStorage(storageWith())
  expect({
    currentTheme: useThemeStore.getState().currentTheme,
    customColors: useThemeStore.getState().customColors,
  }).toEqual({ currentTheme: 'classic-dark', customColors: {} })
  await provideThemeStorage(first)
  expect(useThemeStore.getState()).toMatchObject({ currentTheme: 'eye-light', customColors: { highlight: '#ff6d00' } })
})

test('a damaged record gives the default and cannot replace the commands', async () => {
  // `constructor` exists on every plain object, so a bare property lookup would accept it as an
  // id.
  await provideThemeStorage(storageWith({ currentTheme: 'constructor', customColors: 7, setTheme: 1 }))
  expect(useThemeStore.getState()).toMatchObject({ currentTheme: 'classic-dark', setTheme: expect.any(Function) })
})

test('a full storage is reported and the theme still changes', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await provideThemeStorage({ ...storageWith(), setItem: () => Promise.reject(new Error('full')) })
  useThemeStore.getState().setTheme('eye-light')
  expect(useThemeStore.getState().currentTheme).toBe('eye-light')
  // `setTheme` does not wait for the write, so the warning arrives after it has returned.
  await expect.poll(() => warn.mock.calls.length).toBeGreaterThan(0)
})
