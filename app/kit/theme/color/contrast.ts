import type { ThemeMode } from '#app/kit/theme/themeIds.ts'
import { BoundedCache } from '#packages/core/records/BoundedCache.ts'
import { parseColorRgb, toHex, type Rgb } from '#packages/core/theme/colorText.ts'
import { relativeLuminance } from '#packages/core/theme/relativeLuminance.ts'

export const WHITE: Rgb = [255, 255, 255]
export const BLACK: Rgb = [0, 0, 0]
/** The least contrast of small text with its ground. */
export const TEXT_CONTRAST = 4.5

const MIX_STEPS = 50

/** `share` is that of `toward`. Channels are rounded, so a contrast measured here is that of the written colour. */
export function mix(color: Rgb, toward: Rgb, share: number): Rgb {
  const channel = (i: 0 | 1 | 2) => Math.round(color[i] + (toward[i] - color[i]) * share)
  return [channel(0), channel(1), channel(2)]
}

/** Mixes in as little of `toward` as satisfies `isEnough`. Returns `toward` itself if no mix does. */
export function mixUntil(color: Rgb, toward: Rgb, isEnough: (mixed: Rgb) => boolean): Rgb {
  for (let step = 0; step < MIX_STEPS; step++) {
    const mixed = mix(color, toward, step / MIX_STEPS)
    if (isEnough(mixed)) return mixed
  }
  return toward
}

export function contrastRatio(first: Rgb, second: Rgb): number {
  const ratio = (relativeLuminance(...first) + 0.05) / (relativeLuminance(...second) + 0.05)
  return Math.max(ratio, 1 / ratio)
}

interface Tint {
  color: Rgb
  alpha: number
  surfaces: readonly string[]
}

/** By colour and ground. A legend asks for the same few at every move of the pointer. */
const legibleColors = new BoundedCache<string>(256)

/** Lightens or darkens a colour until text in it reads on the ground. A colour that can't be parsed stays as it is. */
export function legibleOn(color: string, ground: string): string {
  const key = `${color} ${ground}`
  const [text, surface] = [parseColorRgb(color), parseColorRgb(ground)]
  if (!text || !surface) return color
  const toward = contrastRatio(WHITE, surface) > contrastRatio(BLACK, surface) ? WHITE : BLACK
  return (
    legibleColors.get(key) ??
    legibleColors.set(key, toHex(mixUntil(text, toward, (mixed) => contrastRatio(mixed, surface) >= TEXT_CONTRAST)))
  )
}

/** Lightens (dark mode) or darkens a text colour until it reads on every surface, bare and under the tint. */
export function legibleOnTint(text: Rgb, mode: ThemeMode, { color, alpha, surfaces }: Tint): Rgb {
  const bare = surfaces.map(parseColorRgb).filter((surface) => surface !== null)
  const grounds = [...bare, ...bare.map((surface) => mix(surface, color, alpha))]
  return mixUntil(text, mode === 'dark' ? WHITE : BLACK, (mixed) =>
    grounds.every((ground) => contrastRatio(mixed, ground) >= TEXT_CONTRAST),
  )
}
