/*
 * Runs the window sync against a fake bridge that records what is sent and lets the test play the
 * other window. Three theme changes follow one another, by loading, by arrival and by the user,
 * and only the last may be sent.
 */
import { expect, onTestFinished, test } from 'vitest'
import { provideThemeStorage, useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import type { WindowThemeSync } from '#packages/core/desktop/HostBridge.ts'
import { syncThemeBetweenWindows } from './pageTheme.ts'

test('other windows are told of the user’s change, but not of a theme that arrived or was loaded', async () => {
  const sent: string[] = []
  let arrive = (_message: WindowThemeSync) => {}
  onTestFinished(
    syncThemeBetweenWindows({
      syncWindowTheme: ({ theme }) => sent.push(theme),
      onWindowSyncTheme(listener) {
        arrive = listener
        return () => {}
      },
    }),
  )
  onTestFinished(() => void useThemeStore.setState(useThemeStore.getInitialState()))
  const stored = JSON.stringify({ state: { currentTheme: 'eye-dark' }, version: 0 })
  // The stored theme differs from what is sent later, so an echo of the loading would show up in
  // the list.
  await provideThemeStorage({ getItem: () => stored, setItem() {}, removeItem() {} })
  arrive({ theme: 'eye-light' })
  expect(useThemeStore.getState().currentTheme).toBe('eye-light')
  // Called directly, as a user's choice would, and after loading has finished.
  useThemeStore.getState().setTheme('classic-light')
  expect(sent).toEqual(['classic-light'])
})
