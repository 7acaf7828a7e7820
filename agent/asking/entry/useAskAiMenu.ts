/*
 * Subscribes a component to the menu state that askAi.ts keeps outside React.
 */
import { useSyncExternalStore } from 'react'
import { getAskAiMenuState, subscribeAskAiMenu, type AskAiMenuState } from './askAi.ts'

/** The open menu of questions. */
export function useAskAiMenu(): AskAiMenuState | null {
  return useSyncExternalStore(subscribeAskAiMenu, getAskAiMenuState)
}
