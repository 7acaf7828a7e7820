import type { Release } from '#packages/core/lifetime/Owner.ts'
import { resetUiFontFamilyCache } from '#packages/core/theme/canvasFont.ts'

const FONTS_CHANGED = 'kestrune:fonts-changed'
const DESKTOP_FONT = { family: 'HarmonyOS Sans SC', id: 'harmonyos-sans-sc', weights: [400, 500, 700] }

const listeners = new Set<() => void>()
let isWatching = false

/** For whoever draws text on a canvas: what was drawn or measured before a font arrived is out of date. */
export function onFontsChanged(listener: () => void): Release {
  if (!isWatching) {
    isWatching = true
    window.addEventListener(FONTS_CHANGED, announce)
    document.fonts?.addEventListener('loadingdone', announce)
  }
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Switches to the desktop font only when all its weights are there, so that no text mixes two fonts. */
export async function loadDesktopFont(
  root: HTMLElement = document.documentElement,
  fontSet: Pick<FontFaceSet, 'load'> | undefined = document.fonts,
  target: EventTarget = window,
): Promise<boolean> {
  if (!fontSet) return false
  const loads = await Promise.allSettled(
    DESKTOP_FONT.weights.map((weight) => fontSet.load(`${weight} 16px "${DESKTOP_FONT.family}"`)),
  )
  if (!loads.every((load) => load.status === 'fulfilled' && load.value.length > 0)) return false
  root.dataset['desktopFont'] = DESKTOP_FONT.id
  target.dispatchEvent(new Event(FONTS_CHANGED))
  return true
}

function announce(): void {
  resetUiFontFamilyCache()
  for (const listener of Array.from(listeners)) listener()
}
