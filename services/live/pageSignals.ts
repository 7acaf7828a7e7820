// What the stream clients need of the page. Where there is none, as in Node, nothing is stored and nothing happens.
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import type { PageVisibility } from '#packages/core/stream/market/SubscribeRequests.ts'
import type { KeyValueStore } from '#packages/core/stream/streamClient.ts'

/** Even naming `localStorage` throws where a browser forbids it, so that happens inside the calls, which are guarded. */
export const pageStore: KeyValueStore = {
  getItem: (key) => window.localStorage.getItem(key),
  setItem: (key, value) => window.localStorage.setItem(key, value),
  removeItem: (key) => window.localStorage.removeItem(key),
}

export const pageVisibility: PageVisibility = {
  isPageHidden: () => globalThis.document?.visibilityState === 'hidden',
  onChange: (listener) => listenIfPresent(globalThis.document, 'visibilitychange', listener),
}

export function onNetworkBack(listener: () => void): Release {
  return listenIfPresent(globalThis.window, 'online', listener)
}

function listenIfPresent(target: EventTarget | undefined, type: string, listener: () => void): Release {
  return target ? listen(target, type, listener) : () => {}
}
