import type { ReviewRichText, ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'
import type { Asking } from './Asking.ts'

/** What a prompt is answered with, before the run gives it its title and its place. */
export interface Section extends Pick<ReviewRunAnswer, 'paragraphs' | 'table' | 'notes'> {
  /** What matters, in one line. */
  headline: ReviewRichText | null
}

/** Answers one official text. It is only asked when there are stocks. */
export type Answer = (asking: Asking) => Promise<Section>
