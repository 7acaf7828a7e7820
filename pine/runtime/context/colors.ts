/*
 * Builds and takes apart the colours of a script, which travel as hex texts. Arguments are parsed
 * into four channels, the arithmetic is done on those, and `toHex` rounds and clamps the result
 * back into a text. The functions keep no state, so they are registered as `pure`.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { pure, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { pineNum } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'

/** Each from 0 to 255. */
type Channels = [red: number, green: number, blue: number, alpha: number]

const OPAQUE = 255
const HEX_COLOR = /^#(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i
const FUNCTION_COLOR = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,\s*(\d*\.?\d+)\s*)?\)$/i

export function registerColorFunctions(): PineBuiltinTable {
  const channel = (index: 0 | 1 | 2) => pure(['color'], (color) => parseColorText(color)[index])
  return {
    // Made transparent, no colour is still none. Black would paint the bars that the script leaves out.
    'color.new': pure(['color', 'transp'], (color, transp) =>
      color === null ? null : toHex([...parseColorText(color).slice(0, 3), alphaOf(transp)]),
    ),
    'color.rgb': pure(['red', 'green', 'blue', 'transp'], (red, green, blue, transp) =>
      toHex([pineNum(red), pineNum(green), pineNum(blue), alphaOf(transp)]),
    ),
    'color.r': channel(0),
    'color.g': channel(1),
    'color.b': channel(2),
    'color.t': pure(['color'], (color) => Math.round((1 - parseColorText(color)[3] / OPAQUE) * 100)),
    'color.from_gradient': pure(
      ['value', 'bottom_value', 'top_value', 'bottom_color', 'top_color'],
      (value, bottom, top, bottomColor, topColor) => {
        const span = pineNum(top ?? 100) - pineNum(bottom)
        // The share also holds for a falling range: from 100 to 0, a value of 25 gives -75 / -100
        // = 0.75. An empty range would divide by 0 and takes the bottom colour instead.
        const share = span === 0 ? 0 : clamp((pineNum(value) - pineNum(bottom)) / span, 0, 1)
        const [from, to] = [parseColorText(bottomColor ?? '#ff0000'), parseColorText(topColor ?? '#00ff00')]
        // Alpha is dropped here, so a gradient between transparent colours comes out opaque.
        return toHex(from.slice(0, 3).map((start, index) => start + (to[index]! - start) * share))
      },
    ),
  }
}

/** Whatever is no colour reads as black. */
function parseColorText(value: PineArgument): Channels {
  const text = typeof value === 'string' ? value.trim() : ''
  if (HEX_COLOR.test(text)) {
    // The short form doubles its digits: "#f80" becomes "ff8800".
    const digits = text.length === '#rgb'.length ? text.slice(1).replace(/./g, '$&$&') : text.slice(1)
    // Six digits leave nothing for the fourth byte, and "ff" then makes the colour opaque.
    const byte = (index: number) => Number.parseInt(digits.slice(2 * index, 2 * index + 2) || 'ff', 16)
    return [byte(0), byte(1), byte(2), byte(3)]
  }
  // Without a match the defaults apply, which is opaque black. Alpha is written from 0 to 1 here,
  // unlike `transp`.
  const [, red = 0, green = 0, blue = 0, alpha = 1] = FUNCTION_COLOR.exec(text) ?? []
  return [Number(red), Number(green), Number(blue), Math.round(Number(alpha) * OPAQUE)]
}

/** `transp` is a percentage. */
function alphaOf(transp: PineArgument): number {
  return (1 - clamp(pineNum(transp), 0, 100) / 100) * OPAQUE
}

/**
 * Three channels give "#rrggbb" and four "#rrggbbaa". Clamping comes before the conversion, so
 * that no channel takes more than two digits.
 */
function toHex(channels: number[]): string {
  return `#${channels.map((value) => clamp(Math.round(value), 0, 255).toString(16).padStart(2, '0')).join('')}`
}
