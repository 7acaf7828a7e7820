import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'

/** CSS px: a full-width character of the legend's 12 px type. */
const WIDEST_CHARACTER = 12

/** Cuts a text with an ellipsis. The first character always stays. */
export function fitTextToWidth(surface: Surface, text: string, maxWidth: number, font: string): string {
  if (text.length * WIDEST_CHARACTER <= maxWidth || measureTextInFont(surface, font, text) <= maxWidth) return text
  const characters = Array.from(text)
  for (let length = characters.length - 1; length > 1; length--) {
    const cut = `${characters.slice(0, length).join('').trimEnd()}…`
    if (measureTextInFont(surface, font, cut) <= maxWidth) return cut
  }
  return `${characters[0] ?? ''}…`
}
