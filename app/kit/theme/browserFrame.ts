import type { Release } from '#packages/core/lifetime/Owner.ts'
import { parseColorRgb, toHex } from '#packages/core/theme/colorText.ts'

let ground = ''
const shades = new Set<{ alpha: number }>()

/**
 * Tells the browser which colour its own part of the title bar has: the strip above the page, or the buttons of a desktop
 * window. It is the colour of the page's title bar.
 */
export function paintBrowserFrame(color = ground): void {
  ground = color
  const rgb = parseColorRgb(color)
  // A dialog may open before the first theme is applied.
  if (!rgb) return
  const left = [...shades].reduce((share, { alpha }) => share * (1 - alpha), 1)
  const [red, green, blue] = rgb
  const shown = toHex([red * left, green * left, blue * left])
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', shown)
}

/** Darkens it with the page, which a layer of black covers in part. */
export function shadeBrowserFrame(alpha: number): Release {
  const shade = { alpha }
  shades.add(shade)
  paintBrowserFrame()
  return () => {
    shades.delete(shade)
    paintBrowserFrame()
  }
}
