/*
 * Keeps whether the shortcut help is showing in a store outside React, so that code without a
 * component can open or close it; a fresh start closes it.
 */
import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

const useShortcutHelpStore = create(() => ({ showShortcuts: false }))

onStartFresh(closeShortcuts)

export function useShowShortcuts(): boolean {
  return useShortcutHelpStore((state) => state.showShortcuts)
}

export function openShortcuts(): void {
  useShortcutHelpStore.setState({ showShortcuts: true })
}

export function closeShortcuts(): void {
  useShortcutHelpStore.setState({ showShortcuts: false })
}
