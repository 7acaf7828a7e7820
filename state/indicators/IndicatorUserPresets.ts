/*
 * Keeps named parameter sets for each indicator type in a persisted store. Saving checks the name
 * and the room left before it appends a copy, and reports a refusal as a result value. Stored data
 * is rebuilt entry by entry when it is migrated or merged. Both ways derive the id from type and
 * name, so within a type a name stands for one preset.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { deepClone } from '#packages/core/records/deepClone.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'
import { isValidTemplateName } from './IndicatorTemplate.ts'

export const MAX_PRESETS_PER_TYPE = 12

interface IndicatorUserPreset {
  /** Made of type and name, so that two devices which save the same name end with one preset. */
  id: string
  type: string
  name: string
  params: IndicatorParams
  updatedAt: number
}

export type PresetError = 'invalid_name' | 'duplicate_name' | 'too_many'

interface StoredPresets {
  /** The presets of all indicator types, oldest first. */
  presets: IndicatorUserPreset[]
}

interface UserPresetsState extends StoredPresets {
  savePreset: (
    type: string,
    name: string,
    params: IndicatorParams,
  ) => { success: true; id: string } | { success: false; error: PresetError }
  deletePreset: (id: string) => void
}

/** The parameters that the user has saved under a name. They follow the account. */
export const IndicatorUserPresets = create<UserPresetsState>()(
  persist(
    (set, get) => ({
      presets: [],
      savePreset(type, typedName, params) {
        const name = typedName.trim()
        // Names and the limit count within one type, so two types can each have a preset of the
        // same name.
        const others = get().presets.filter((preset) => preset.type === type)
        if (!isValidTemplateName(name)) return { success: false, error: 'invalid_name' }
        if (others.some((preset) => preset.name === name)) return { success: false, error: 'duplicate_name' }
        if (others.length >= MAX_PRESETS_PER_TYPE) return { success: false, error: 'too_many' }
        const id = presetId(type, name)
        set({ presets: [...get().presets, { id, type, name, params: deepClone(params), updatedAt: Date.now() }] })
        return { success: true, id }
      },
      deletePreset(id) {
        const presets = get().presets.filter((preset) => preset.id !== id)
        // Removing nothing leaves the length as it was, and an unknown id therefore causes no
        // update.
        if (presets.length < get().presets.length) set({ presets })
      },
    }),
    {
      ...userStoreOptions<StoredPresets>('indicator-user-presets-v1'),
      version: 1,
      partialize: ({ presets }) => ({ presets }),
      migrate: readStored,
      merge: (stored, state) => ({ ...state, ...readStored(stored) }),
    },
  ),
)

registerUserStore(IndicatorUserPresets)

/**
 * The stored id is ignored and made anew from the trimmed texts. Of entries that arrive at the
 * same id, the first one wins.
 */
function readStored(stored: unknown): StoredPresets {
  const byId = new Map<string, IndicatorUserPreset>()
  for (const { params, updatedAt, ...texts } of listOf(fieldsOf(stored)['presets']).map(fieldsOf)) {
    const [type, name] = [trimmedText(texts['type']), trimmedText(texts['name'])]
    const id = presetId(type, name)
    if (!type || !name || !isPlainRecord(params) || byId.has(id)) continue
    // Keeps numbers and flat lists of numbers: 14 is tested as [14], and [5, 10] as it is. A text,
    // or a list such as [5, 'x'], drops only that parameter and not the preset. An empty list
    // passes.
    const numbers = Object.entries(params).filter(([, value]) => [value].flat().every(isFiniteNumber))
    byId.set(id, {
      id,
      type,
      name,
      params: Object.fromEntries(numbers) as IndicatorParams,
      updatedAt: isFiniteNumber(updatedAt) ? updatedAt : 0,
    })
  }
  return { presets: [...byId.values()] }
}

function presetId(type: string, name: string): string {
  return `${type}:${name}`
}
