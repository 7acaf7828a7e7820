import { BoundedCache } from '#packages/core/records/BoundedCache.ts'
import type { Surface } from './Surface.ts'

const TEXTS_PER_FONT = 400

/** By font, since a legend alternates between two of them with every pair it writes. */
const widthsByFont = new Map<string, BoundedCache<number>>()

/** The width in CSS px, in the surface's current font. */
export function measureTextCached(surface: Surface, text: string): number {
  return measureTextInFont(surface, surface.font, text)
}

/** The same in a given font. Only a text that is new sets it on the surface, which costs more than the look-up. */
export function measureTextInFont(surface: Surface, font: string, text: string): number {
  let widths = widthsByFont.get(font)
  if (!widths) widthsByFont.set(font, (widths = new BoundedCache(TEXTS_PER_FONT)))
  const known = widths.get(text)
  if (known !== undefined) return known
  surface.font = font
  return widths.set(text, surface.measureText(text).width)
}

/** Measured so, a box keeps its width while its digits change, and the cache knows the next number too. */
export function asZeros(text: string): string {
  return text.replace(/[1-9]/g, '0')
}

/** A font that finishes loading keeps its name and changes its widths. */
export function forgetTextWidths(): void {
  widthsByFont.clear()
}
