/*
 * Reads the fullscreen state straight from the document and switches it, so a change made by the
 * browser itself also reaches the components.
 */
import { useSyncExternalStore } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { listen } from '#packages/core/lifetime/listen.ts'

export function useIsFullscreen(): boolean {
  return useSyncExternalStore(watchFullscreen, () => !!document.fullscreenElement)
}

export async function toggleFullscreen(): Promise<void> {
  try {
    // Awaiting here brings a rejected request to the catch, so callers can drop the promise.
    await (document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen())
  } catch {
    notify.error(t('configUi.toolbarMore.fullscreenFailed'))
  }
}

function watchFullscreen(onChange: () => void) {
  return listen(document, 'fullscreenchange', onChange)
}
