import '@fontsource/ibm-plex-sans/latin-400.css'
import '@fontsource/ibm-plex-sans/latin-500.css'
import '@fontsource/ibm-plex-sans/latin-600.css'
import { canvasFont, provideUiFontFamily } from '#packages/core/theme/canvasFont.ts'

/** A canvas does not wait for its font: it would draw the first frame in a fallback. */
export async function loadChartFont(): Promise<void> {
  provideUiFontFamily(() => getComputedStyle(document.body).fontFamily)
  await Promise.all([400, 500, 600].map((weight) => document.fonts.load(canvasFont(12, weight))))
}
