/*
 * Turns page messages into calls on the relay, keyed by the page id that the gate supplies. A new
 * demand is passed on together with the window's registered role, while a disconnect request and
 * the one-way closing message both end in the same removal.
 */
import { EXTRA_IPC_CHANNELS, IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type { MarketPollingCoordinator } from '#src/main/live/MarketPollingCoordinator.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { IpcGate } from './IpcGate.ts'

const log = createMainLogger('RealtimeIPC')

/** Lets the windows say which live data they want. A demand that is refused fails with the reason. */
export function registerRealtimeHandlers(gate: IpcGate, relay: MarketPollingCoordinator): void {
  const refuse = () => undefined
  gate.handle(IPC_CHANNELS.REALTIME_POLL_UPDATE, refuse, ({ pageId }, demand) => {
    // A page without a registered role changes nothing in the relay, and its request still ends
    // without an error.
    const role = gate.getRegisteredWindowIpcRole(pageId)
    if (role) relay.updateWindow(pageId, role, demand)
  })
  gate.handle(IPC_CHANNELS.REALTIME_DISCONNECT, refuse, ({ pageId }) => relay.removeWindow(pageId))
  gate.onMessage(EXTRA_IPC_CHANNELS.REALTIME_WINDOW_CLOSING, ({ pageId }) => relay.removeWindow(pageId))
  gate.handle(IPC_CHANNELS.REALTIME_RESET, refuse, () => relay.reset())
  log.info('Realtime IPC handlers registered')
}
