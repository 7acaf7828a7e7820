// What live data hears from the page. Where there is no page, as in Node, it counts as visible and nothing is heard.
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import type { PageVisibility } from '#packages/core/stream/market/SubscribeRequests.ts'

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
