import { clamp } from '#packages/core/math/clamp.ts'
import type { Bitmap, Icon } from './shell/Shell.ts'

type Rgb = readonly [red: number, green: number, blue: number]

const FALLBACK_BACKGROUND_START: Rgb = [9, 6, 34]
const FALLBACK_BACKGROUND_END: Rgb = [69, 70, 220]
const FALLBACK_WAVE: Rgb = [255, 255, 255]
const MIN_SIZE = 16

/** All lengths are shares of the icon's size. */
const CORNER = 0.225
const CREST = 0.055
/** The wave from the left edge to the right one. Each part ends at `until` and has four control heights. */
const WAVE = [
  { from: 0, until: 0.375, heights: [0.675, 0.475, 0.325, 0.5] },
  { from: 0.375, until: 0.65, heights: [0.5, 0.675, 0.6, 0.425] },
  { from: 0.65, until: 1, heights: [0.425, 0.25, 0.275, 0.35] },
] as const

/** The program's icon for windows and the tray, also for screens with twice the pixels. */
export function createAppDisplayIcon(size: number): Icon {
  return [createFallbackIconBitmap(size), createFallbackIconBitmap(2 * size)]
}

/** Draws the icon: a rounded square that runs from navy to indigo, with a white wave. */
export function createFallbackIconBitmap(edge: number): Bitmap {
  const size = Math.max(MIN_SIZE, Math.round(edge))
  const pixels = new Uint8Array(size * size * 4)
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      if (!isInside(x + 0.5, y + 0.5, size)) continue
      const [red, green, blue] = colorAt(x + 0.5, y + 0.5, size)
      pixels.set([blue, green, red, 255], (y * size + x) * 4)
    }
  }
  return { width: size, height: size, pixels }
}

function isInside(x: number, y: number, size: number): boolean {
  const radius = Math.max(2, Math.round(CORNER * size))
  const toCorner = Math.hypot(x - clamp(x, radius, size - radius), y - clamp(y, radius, size - radius))
  return toCorner <= radius
}

function colorAt(x: number, y: number, size: number): Rgb {
  const across = x / (size - 1)
  const background = mixRgb(
    FALLBACK_BACKGROUND_START,
    FALLBACK_BACKGROUND_END,
    clamp((across + y / (size - 1)) / 2, 0, 1),
  )
  const crestY = waveY(across) * size
  const depth = Math.min(1, (y - crestY) / Math.max(1, size - crestY))
  const filled = y >= crestY ? mixRgb(background, FALLBACK_WAVE, 0.2 - 0.16 * depth) : background
  const stroke = Math.max(1.1, CREST * size)
  const distance = Math.abs(y - crestY)
  return distance <= stroke ? mixRgb(filled, FALLBACK_WAVE, 0.92 * (1 - distance / stroke)) : filled
}

function waveY(across: number): number {
  const part = WAVE.find(({ until }) => across <= until) ?? WAVE[2]
  const t = (across - part.from) / (part.until - part.from)
  const [a, b, c, d] = part.heights
  return (1 - t) ** 3 * a + 3 * (1 - t) ** 2 * t * b + 3 * (1 - t) * t ** 2 * c + t ** 3 * d
}

function mixRgb(base: Rgb, other: Rgb, amount: number): Rgb {
  const mix = (index: 0 | 1 | 2) => Math.round(base[index] + (other[index] - base[index]) * amount)
  return [mix(0), mix(1), mix(2)]
}
