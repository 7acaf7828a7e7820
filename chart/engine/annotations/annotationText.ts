import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { formatRgba, parseRgba } from '#packages/core/theme/colorText.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

/** Colours that suit a line are too weak for small type, so white or black is mixed in. */
const INK = { dark: { level: 255, share: 0.25 }, light: { level: 0, share: 0.35 } }

export interface WrappedText {
  lines: string[]
  /** The width of the widest line, in CSS px. */
  width: number
}

/** Returns an annotation's colour, adjusted so that text in it is readable on the theme's background. */
export function accentText(theme: ThemeConfig, color: string): string {
  const rgba = parseRgba(color)
  if (!rgba) return color
  const ink = isLightTheme(theme) ? INK.light : INK.dark
  const mix = (channel: number) => Math.round(channel + (ink.level - channel) * ink.share)
  return formatRgba({ r: mix(rgba.r), g: mix(rgba.g), b: mix(rgba.b) }, 1)
}

/**
 * Breaks a text where a line is full: before the last word if there is a space, and otherwise between any two
 * characters, as Chinese is. A text with too many lines ends in "…".
 */
export function wrapText(ctx: Surface, font: string, text: string, maxWidth: number, maxLines = Infinity): WrappedText {
  const widthOf = (line: string) => measureTextInFont(ctx, font, line)
  if (widthOf(text) <= maxWidth) return { lines: [text], width: widthOf(text) }

  // The partial lines are measured without the cache, which they would flood.
  ctx.font = font
  const fits = (line: string) => ctx.measureText(line).width <= maxWidth
  const lines: string[] = []
  let line = ''
  for (const character of text) {
    if (line === '' || fits(line + character)) line += character
    else if (lines.length + 1 === maxLines) {
      const kept = Array.from(line)
      while (kept.length > 1 && !fits(`${kept.join('')}…`)) kept.pop()
      line = `${kept.join('').trimEnd()}…`
      break
    } else {
      const wordStart = /[!-~]/.test(character) ? / [!-~]*$/.exec(line)?.index : undefined
      lines.push(line.slice(0, wordStart))
      line = ((wordStart === undefined ? '' : line.slice(wordStart)) + character).trimStart()
    }
  }
  if (line) lines.push(line)
  return { lines, width: Math.max(0, ...lines.map(widthOf)) }
}
