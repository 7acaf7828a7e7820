import { BoundedCache } from '#packages/core/records/BoundedCache.ts'
import type { Surface } from './Surface.ts'

const TEXTS_PER_FONT = 400

/** There is one cache for each font, because a legend switches fonts for every label and value. */
const widthsByFont = new Map<string, BoundedCache<number>>()

/** Returns the width in CSS px, in the surface's current font. */
export function measureTextCached(surface: Surface, text: string): number {
  return measureTextInFont(surface, surface.font, text)
}

/**
 * Returns the width in a given font. The font is set on the surface only for a text that is not cached, because
 * setting it is slow.
 */
export function measureTextInFont(surface: Surface, font: string, text: string): number {
  let widths = widthsByFont.get(font)
  if (!widths) widthsByFont.set(font, (widths = new BoundedCache(TEXTS_PER_FONT)))
  const known = widths.get(text)
  if (known !== undefined) return known
  surface.font = font
  return widths.set(text, surface.measureText(text).width)
}

/**
 * Replaces every digit by 0. A box measured with that text keeps its width while the number changes, and the cached
 * width is reused.
 */
export function asZeros(text: string): string {
  return text.replace(/[1-9]/g, '0')
}

/** Call this when a font has finished loading: it keeps its name, but its widths change. */
export function forgetTextWidths(): void {
  widthsByFont.clear()
}
