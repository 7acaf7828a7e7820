import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'

/** CSS px from the middle of a row down to the baseline of 12 px text. Mixed scripts line up only on a baseline. */
const BASELINE_DROP = 4

export interface TextPiece {
  text: string
  font: string
  color: string
  /** CSS px left free before it. */
  gap?: number
  /** A number that changes: measured with every digit as 0, so that what follows stands still. */
  ticks?: boolean
}

/** CSS px: a full-width character of the legend's 12 px type. */
const WIDEST_CHARACTER = 12

/** One row of texts, laid out from left to right before any is drawn, so that a ground can go beneath them. */
export class TextLine {
  /** A change of font costs as much as a text, so they are drawn font by font. */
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

  /** Takes all of the pieces or, when they would cross the limit, none. */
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
