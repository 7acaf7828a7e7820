/*
 * Turns key levels into dashed horizontal lines with cut labels. Levels past `MAX_SHAPES` are
 * dropped from the end, and the kind `other` becomes the tone `neutral` while the remaining kinds
 * serve as tones unchanged.
 */
import type { ShapeArguments } from '#local-services/operations/agent/tools/actions/chartTools.ts'
import { MAX_SHAPE_TEXT_LENGTH, MAX_SHAPES } from '#packages/core/agent/actions/ChartOp.ts'
import type { KeyLevel } from '#packages/core/agent/Turn.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'

/** A labelled line for each level. */
export function shapesOfLevels(levels: readonly KeyLevel[]): ShapeArguments[] {
  return levels.slice(0, MAX_SHAPES).map(({ price, label, kind }) => ({
    type: 'horizontalLine',
    points: [{ price }],
    tone: kind === 'other' ? 'neutral' : kind,
    text: cutText(label, MAX_SHAPE_TEXT_LENGTH),
    dashed: true,
  }))
}
