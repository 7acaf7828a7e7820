/*
 * Keeps the shade strengths in stored JSON, with no copy of its own. Reading and updating both
 * pass through readShades, so callers get whole percentages within each shade's range, whatever
 * has been stored.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { readStoredJson, useStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

/** What lies over a question's chart, and how strongly it can be shaded, in percent. */
export const TRAINING_SHADES = {
  future: { max: 60, usual: 12 },
  zone: { max: 30, usual: 5 },
} as const

export type TrainingShade = keyof typeof TRAINING_SHADES
type Shades = Record<TrainingShade, number>

const SHADES_KEY = 'training-shades'

export function useTrainingShades(): Shades {
  return useStoredJson(SHADES_KEY, readShades)
}

export function updateTrainingShades(changes: Partial<Shades>): void {
  // Both shades are written each time, so changing one keeps the other.
  writeStoredJson(SHADES_KEY, { ...readShades(readStoredJson(SHADES_KEY)), ...changes })
}

/**
 * A stored future of 75.4 becomes 60, while a missing or non-numeric one becomes the usual 12.
 */
function readShades(stored: unknown): Shades {
  const read = (shade: TrainingShade) => {
    const { max, usual } = TRAINING_SHADES[shade]
    const value = isRecord(stored) ? stored[shade] : undefined
    return isFiniteNumber(value) ? clamp(Math.round(value), 0, max) : usual
  }
  return { future: read('future'), zone: read('zone') }
}
