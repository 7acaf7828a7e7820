import { clamp } from '#packages/core/math/clamp.ts'
import { BoundedCache } from '#packages/core/records/BoundedCache.ts'

/** Channels from 0 to 255, alpha from 0 to 1. */
interface Rgba {
  readonly r: number
  readonly g: number
  readonly b: number
  readonly a: number
}

interface Reading {
  rgba: Rgba | null
  canvasText: string
}

const HEX = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i
const HEX_WITH_ALPHA = /^#(?:[\da-f]{4}|[\da-f]{8})$/i
const FUNCTIONAL = /^rgba?\(([^)]*)\)/i

/** One for the whole thread; scripts that colour each bar bring hundreds of texts. */
const readings = new BoundedCache<Reading>(1024)

export type Rgb = readonly [red: number, green: number, blue: number]

/** Reads hex and comma-separated rgb() texts. Anything else, such as a colour's name, gives null. */
export function parseRgba(color: string): Rgba | null {
  return read(color).rgba
}

/** Spells hex colours that have an alpha as rgba(); other texts are only trimmed. */
export function normalizeCanvasColor(color: string): string {
  return read(color).canvasText
}

/** Replaces the colour's alpha. A text that cannot be read stays as it is. */
export function withAlpha(color: string, alpha: number): string {
  const { rgba, canvasText } = read(color)
  return rgba ? formatRgba(rgba, usableAlpha(alpha)) : canvasText
}

/** Multiplies the colour's alpha. A text that cannot be read stays as it is. */
export function colorWithAlpha(color: string, alpha: number): string {
  const { rgba, canvasText } = read(color)
  return rgba ? formatRgba(rgba, rgba.a * usableAlpha(alpha)) : canvasText
}

export function formatRgba({ r, g, b }: Omit<Rgba, 'a'>, alpha: number): string {
  return `rgba(${r},${g},${b},${alpha})`
}

/** The channels of a "#" or rgb() text; its alpha is dropped. */
export function parseColorRgb(color: string): Rgb | null {
  const rgba = parseRgba(color)
  return rgba && [rgba.r, rgba.g, rgba.b]
}

/** Like `withAlpha`, but spelled with blanks, as browsers report the value of a style. */
export function hexToRgba(color: string, alpha: number): string {
  const rgb = parseColorRgb(color)
  return rgb ? `rgba(${rgb.join(', ')}, ${clamp(alpha, 0, 1)})` : color
}

export function toHex(rgb: Rgb): string {
  return `#${rgb
    .map((channel) =>
      Math.round(clamp(channel, 0, 255))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
}

function usableAlpha(alpha: number): number {
  return Number.isFinite(alpha) ? clamp(alpha, 0, 1) : 1
}

function read(color: string): Reading {
  const known = readings.get(color)
  if (known) return known
  const text = color.trim()
  const rgba = HEX.test(text) ? parseHex(text.slice(1)) : parseFunctional(text)
  const canvasText = rgba && HEX_WITH_ALPHA.test(text) ? formatRgba(rgba, rgba.a) : text || color
  return readings.set(color, { rgba, canvasText })
}

function parseHex(digits: string): Rgba {
  const pairs = digits.length <= 4 ? digits.replace(/./g, '$&$&') : digits
  const byte = (position: number) => parseInt(pairs.slice(position * 2, position * 2 + 2), 16)
  return { r: byte(0), g: byte(1), b: byte(2), a: pairs.length === 8 ? byte(3) / 255 : 1 }
}

function parseFunctional(text: string): Rgba | null {
  const parts = FUNCTIONAL.exec(text)?.[1]?.split(',') ?? []
  const [r = NaN, g = NaN, b = NaN, a = 1] = parts.map((part) => (part.trim() ? Number(part) : NaN))
  if (![r, g, b].every(Number.isFinite)) return null
  return { r: clamp(r, 0, 255), g: clamp(g, 0, 255), b: clamp(b, 0, 255), a: usableAlpha(a) }
}
