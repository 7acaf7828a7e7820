import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'

/**
 * The distance in CSS px from the middle of a row down to the baseline of 12 px text. Latin and CJK text line up only
 * on a baseline.
 */
const BASELINE_DROP = 4

export interface TextPiece {
  text: string
  font: string
  color: string
  /** The gap before this piece, in CSS px. */
  gap?: number
  /** True for a number that changes. It is measured with every digit as 0, so that the text after it does not shift. */
  ticks?: boolean
}

/** The width in CSS px of a full-width character in the legend's 12 px font. */
const WIDEST_CHARACTER = 12

/**
 * One row of texts. They are laid out from left to right before any is drawn, so that a background can be drawn first.
 */
export class TextLine {
  /** The texts are grouped and drawn by font, because changing the font costs as much as drawing a text. */
  private readonly placedByFont = new Map<string, { piece: TextPiece; x: number }[]>()

  /** `x` is where the row starts. It advances as texts are added. */
  constructor(
    private readonly ctx: Surface,
    public x: number,
    private readonly maxX: number,
  ) {}

  widthOf(...pieces: TextPiece[]): number {
    return pieces.reduce((width, piece) => width + (piece.gap ?? 0) + this.measure(piece), 0)
  }

  /** Adds all of the pieces, or none if they would cross the limit. Returns whether they were added. */
  add(...pieces: TextPiece[]): boolean {
    let end = this.x
    const placed = pieces.map((piece) => {
      const x = end + (piece.gap ?? 0)
      end = x + this.measure(piece)
      return { piece, x }
    })
    if (end > this.maxX) return false
    for (const entry of placed) {
      const { text, font } = entry.piece
      if (text) this.placedByFont.set(font, [...(this.placedByFont.get(font) ?? []), entry])
    }
    this.x = end
    return true
  }

  draw(centerY: number): void {
    const { ctx } = this
    ctx.textAlign = 'left'
    ctx.textBaseline = 'alphabetic'
    for (const [font, placed] of this.placedByFont) {
      ctx.font = font
      for (const { piece, x } of placed) {
        ctx.fillStyle = piece.color
        ctx.fillText(piece.text, x, centerY + BASELINE_DROP)
      }
    }
  }

  private measure({ text, font, ticks }: TextPiece): number {
    if (!text) return 0
    return measureTextInFont(this.ctx, font, ticks ? asZeros(text) : text)
  }
}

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
