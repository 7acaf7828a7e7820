import { formatTrainingPercent, returnTone } from '#features/training/archive/trainingFormat.ts'

/** A return in the colour of its direction. */
export function Rate({ rate, decimals }: { rate: number | null; decimals?: number }) {
  return <span data-tone={returnTone(rate, decimals)}>{formatTrainingPercent(rate, decimals)}</span>
}
