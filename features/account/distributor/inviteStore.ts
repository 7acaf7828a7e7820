/*
 * Holds one shared open flag, which starts as false and is reset through onStartFresh.
 */
import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export const useIsInviteOpen = create(() => false)

export function closeInvite(): void {
  useIsInviteOpen.setState(false)
}

onStartFresh(closeInvite)
