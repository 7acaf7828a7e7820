import { measureTextCached } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'

/** No chart shows more, and a stored text of any length must not stall a frame. */
const MAX_PAINTED_CHARACTERS = 2000

const NO_LINE_START = new Set('，。、；：？！）》」』】〉”’…％,.;:?!)]}%')
/** A blank; one character of a script without blanks, or its punctuation; or a run of anything else. */
const TOKEN = /\s|[\u2e80-\u9fff\uff00-\uffef”’…]|[^\s\u2e80-\u9fff\uff00-\uffef”’…]+/gu

/** Wraps in the surface's current font. There is always at least one line. */
export function wrapTextLines(ctx: Surface, text: string, maxWidth: number): string[] {
  const fits = (line: string) => measureTextCached(ctx, line) <= maxWidth
  const paragraphs = text.slice(0, MAX_PAINTED_CHARACTERS).split(/\r\n?|\n/)
  return paragraphs.flatMap((paragraph) => wrapParagraph(paragraph, fits).map((line) => line.trimEnd()))
}

function wrapParagraph(paragraph: string, fits: (line: string) => boolean): string[] {
  const lines: string[] = []
  let line = ''
  for (const token of paragraph.match(TOKEN) ?? []) {
    if (token.trim() === '') {
      if (line) line += token
    } else if (fits(line + token) || (line && NO_LINE_START.has(token))) {
      line += token
    } else {
      if (line) lines.push(line)
      const pieces = fits(token) ? [token] : breakWord(token, fits)
      line = pieces.pop()!
      lines.push(...pieces)
    }
  }
  return [...lines, line]
}

function breakWord(word: string, fits: (line: string) => boolean): string[] {
  const pieces = ['']
  for (const character of word) {
    const piece = pieces.at(-1)!
    if (piece && !fits(piece + character)) pieces.push(character)
    else pieces[pieces.length - 1] = piece + character
  }
  return pieces
}
