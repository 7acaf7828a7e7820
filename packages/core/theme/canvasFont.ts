import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export const UI_FONT_FALLBACK =
  'system-ui, -apple-system, "PingFang SC", "Microsoft YaHei UI", "Microsoft YaHei", sans-serif'

type FontWeight = number | 'bold' | 'normal'

let readFamily = () => ''
let cachedFamily = ''
/**
 * Caches the font strings by weight and size. A newly built string would be hashed and copied again by each cache and
 * canvas that gets it.
 */
let fonts = { family: '', texts: new Map<number, string>() }
onStartFresh(() => provideUiFontFamily(() => ''))

/**
 * Tells this thread where the interface font comes from: the page reads its style variable, and a worker returns what
 * its page has sent. If `read` returns the empty text, the font is not known yet and it is called again later.
 */
export function provideUiFontFamily(read: () => string): void {
  readFamily = read
  resetUiFontFamilyCache()
}

export function resetUiFontFamilyCache(): void {
  cachedFamily = ''
}

export function getUiFontFamily(): string {
  cachedFamily ||= readFamily().replace(/\s+/g, ' ').trim()
  return cachedFamily || UI_FONT_FALLBACK
}

/** The `font` of a canvas, in one of the three weights that the interface font has. */
export function canvasFont(sizePx: number, weight: FontWeight = 400): string {
  const asked = weight === 'bold' ? 600 : weight === 'normal' ? 400 : weight
  const available = asked >= 600 ? 600 : asked >= 500 ? 500 : 400
  const family = getUiFontFamily()
  if (fonts.family !== family) fonts = { family, texts: new Map() }
  const key = available * 1000 + sizePx
  let font = fonts.texts.get(key)
  if (!font) fonts.texts.set(key, (font = `${available} ${sizePx}px ${family}`))
  return font
}
