import { clamp } from '#packages/core/math/clamp.ts'

export type Rgb = readonly [red: number, green: number, blue: number]

const RGB_FUNCTION = /rgba?\(\s*([\d.]+)\s*,\s*([\d.]+)\s*,\s*([\d.]+)/i
/** `CSS.supports` passes any text that holds a `var()`, so nested functions are refused beforehand. */
const ONE_PLAIN_COLOR = /^(#\w+|rgba?\([^()]*\))$/i

/** The channels of a "#" or rgb() text; its alpha is dropped. */
export function parseColorRgb(color: string): Rgb | null {
  const text = color.trim()
  if (text.startsWith('#')) return parseHexDigits(text.slice(1))
  const match = RGB_FUNCTION.exec(text)
  if (match?.index !== 0) return null
  const rgb = [Number(match[1]), Number(match[2]), Number(match[3])] as const
  return rgb.some(Number.isNaN) ? null : rgb
}

/** The colour with a new alpha. A text that is neither "#" nor rgb() comes back as it is. */
export function hexToRgba(color: string, alpha: number): string {
  const text = color.trim()
  const channels = text.startsWith('#') ? parseHexDigits(text.slice(1)) : RGB_FUNCTION.exec(text)?.slice(1)
  return channels ? `rgba(${channels.join(', ')}, ${clamp(alpha, 0, 1)})` : color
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

/** Whether a stored value may reach a style: a colour that we can derive others from, and nothing besides. */
export function isValidColor(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    ONE_PLAIN_COLOR.test(value.trim()) &&
    parseColorRgb(value) !== null &&
    CSS.supports('color', value)
  )
}

function parseHexDigits(digits: string): Rgb | null {
  const isShort = digits.length === 3 || digits.length === 4
  const six = isShort ? digits.slice(0, 3).replace(/./g, '$&$&') : digits.length === 8 ? digits.slice(0, 6) : digits
  if (!/^[\da-f]{6}$/i.test(six)) return null
  const value = Number.parseInt(six, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}
