/*
 * Joins the transport, which makes the requests, to the coordinator, which knows the windows, and
 * returns the coordinator for the caller to drive. The token and the windows come in as functions,
 * so each is asked for when needed and a renewed token counts without a new relay. A refused token
 * is reported by the coordinator, not by the transport.
 */
import type { Shell, ShellWindow } from '#src/main/shell/Shell.ts'
import { MainMarketPollingTransport } from './MainMarketPollingTransport.ts'
import { MarketPollingCoordinator } from './MarketPollingCoordinator.ts'

const REALTIME_CONFIG_VERSION = 'unversioned'
const REALTIME_COHORT = 'electron-release'

interface Surroundings {
  shell: Pick<Shell, 'fetch' | 'version'>
  origins: { operations: string; data: string }
  getToken: () => string | null
  onTokenRefused: (reason: string) => void
  getWindows: () => readonly ShellWindow[]
}

/** It runs until the process ends: a page may refuse a quit, and its prices go on then. */
export function createLiveRelay({ shell, origins, getToken, onTokenRefused, getWindows }: Surroundings) {
  const transport = new MainMarketPollingTransport({
    resolveOperationsUrl: () => origins.operations,
    resolveDataUrl: () => origins.data,
    getAccessToken: getToken,
    clientVersion: shell.version,
    configVersion: REALTIME_CONFIG_VERSION,
    cohort: REALTIME_COHORT,
    fetch: shell.fetch,
  })
  return new MarketPollingCoordinator({
    getWindows,
    marketSseTransport: {
      // The arrow functions keep `transport` as `this`, which its methods would lose if handed
      // over bare.
      openStream: (path, signal) => transport.openMarketSse(path, signal),
      subscribe: (path, body, signal) => transport.subscribeMarketSse(path, body, signal),
    },
    eventsSseOpener: (query, signal) => transport.openEventsSse(query, signal),
    onTokenRefused,
  })
}
