import { localeStore } from '#app/i18n/i18n.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { provideUiFontFamily, resetUiFontFamilyCache } from '#packages/core/theme/canvasFont.ts'

const WEIGHTS = [400, 500, 600]

const log = createLogger('theme')

/**
 * Once per page: tells `canvasFont` the interface font and fetches its weights, which a canvas does not wait for.
 * Never fails; without the files, text stays in the system's font.
 */
export async function loadUiFont(): Promise<void> {
  provideUiFontFamily(() => getComputedStyle(document.documentElement).getPropertyValue('--ks-ds-p-font-family-sans'))
  // The fallback fonts differ by language, so the cached family is reset when the language changes.
  localeStore.subscribe(resetUiFontFamilyCache)
  try {
    await Promise.all(WEIGHTS.map((weight) => document.fonts.load(`${weight} 13px "IBM Plex Sans"`)))
  } catch (error) {
    log.warn('The interface font did not load.', error)
  }
}
