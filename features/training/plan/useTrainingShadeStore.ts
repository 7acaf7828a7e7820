/*
 * Holds the shade strengths in a zustand store that is filled from stored JSON when the module
 * loads. An update changes the state first and then writes it out, and a fresh start reads the
 * storage again.
 */
import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

/** What lies over a question's chart, and how strongly it can be shaded, in percent. */
export const TRAINING_SHADES = {
  future: { max: 60, usual: 12 },
  zone: { max: 30, usual: 5 },
} as const

export type TrainingShade = keyof typeof TRAINING_SHADES
type Shades = Record<TrainingShade, number>

interface TrainingShadeState extends Shades {
  update: (changes: Partial<Shades>) => void
}

const SHADES_KEY = 'training-shades'

export const useTrainingShadeStore = create<TrainingShadeState>((set, get) => ({
  ...readShades(),
  update(changes) {
    set(changes)
    // Read after set, so the shade that was not changed is written too. Picking the two numbers
    // keeps the update function out of the stored record.
    const { future, zone } = get()
    writeStoredJson(SHADES_KEY, { future, zone })
  },
}))

// setState merges, so update survives the reload.
onStartFresh(() => useTrainingShadeStore.setState(readShades()))

/**
 * A value that is no finite number gives way to the usual one; others are rounded and clamped, so
 * a zone of 45 becomes 30.
 */
function readShades(): Shades {
  const stored = readStoredJson(SHADES_KEY)
  const read = (shade: TrainingShade) => {
    const { max, usual } = TRAINING_SHADES[shade]
    const value = isRecord(stored) ? stored[shade] : undefined
    return isFiniteNumber(value) ? clamp(Math.round(value), 0, max) : usual
  }
  return { future: read('future'), zone: read('zone') }
}
