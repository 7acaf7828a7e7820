/*
 * Turns the page event about refused connections into a stored notice and halts the realtime
 * streams. The watcher has to be running before the event is emitted. Whoever reads the store then
 * sees the newest notice.
 */
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { haltRealtimeForConnectionLimit } from '#market-data/live/liveStatus.ts'
import { parseConnectionLimitInfo, type ConnectionLimitDetail } from '#market-data/live/parseConnectionLimitInfo.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { eventBus } from '#services/events/pageEvents.ts'

export interface ConnectionLimitNotice {
  detail: string
  payload: ConnectionLimitDetail | null
}

/** Holds the newest refusal. It is never cleared, because the streams stay halted until the page reloads. */
export const useConnectionLimit = create<{ notice: ConnectionLimitNotice | null }>(() => ({ notice: null }))
storeStartsFresh(useConnectionLimit)

export function watchConnectionLimit(): Release {
  return eventBus.on('market:connection-limit', ({ detail = '', payload }) => {
    // The notice is replaced whole, so details of an earlier refusal never stay beside a newer
    // text. A payload that yields nothing is stored as null.
    useConnectionLimit.setState({ notice: { detail, payload: parseConnectionLimitInfo(payload) ?? null } })
    haltRealtimeForConnectionLimit()
  })
}
