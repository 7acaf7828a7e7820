/*
 * Stores named groups of drawings and answers each save or rename with a result value that carries
 * either the id or an error code. Names typed by the user are checked and refused if they do not
 * fit, whereas stored or imported lists pass through `normalizeDrawingCompositions`, which repairs
 * what it can and drops the rest. Changes replace the `compositions` array instead of altering it,
 * and that array is the only part handed to persistence.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { deepClone } from '#packages/core/records/deepClone.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'

export const DRAWING_TEMPLATE_NAME_MAX = 40

/** A named group of drawings that can be placed on any chart again. */
export interface DrawingComposition {
  id: string
  name: string
  drawings: DrawingRecord[]
  createdAt: number
  updatedAt: number
}

export type CompositionError = 'invalid_name' | 'duplicate_name' | 'empty_drawings' | 'not_found'
export type CompositionResult = { success: true; id: string } | { success: false; error: CompositionError }

interface StoredCompositions {
  /** The compositions, newest first. */
  compositions: DrawingComposition[]
}

interface DrawingTemplatesState extends StoredCompositions {
  saveComposition: (name: string, drawings: readonly DrawingRecord[]) => CompositionResult
  renameComposition: (id: string, name: string) => CompositionResult
  deleteComposition: (id: string) => void
  getCompositionById: (id: string) => DrawingComposition | null
  /** Takes the list only while the store is empty, and returns how many it took. */
  importLegacyCompositions: (list: unknown) => number
  resetAll: () => void
}

/** The saved compositions. They follow the account. */
export const useDrawingTemplatesStore = create<DrawingTemplatesState>()(
  persist(
    (set, get) => {
      // The comparison is exact, so names that differ only in case count as different.
      const isTaken = (name: string) => get().compositions.some((composition) => composition.name === name)
      return {
        compositions: [],
        saveComposition(typedName, drawings) {
          // Trimming comes before the checks, so a name of spaces is invalid and surrounding
          // spaces cannot hide a duplicate.
          const name = typedName.trim()
          if (!isValidName(name)) return failure('invalid_name')
          if (drawings.length === 0) return failure('empty_drawings')
          if (isTaken(name)) return failure('duplicate_name')
          const now = Date.now()
          // The random part keeps two saves within the same millisecond apart.
          const id = `composition_${now}_${Math.random().toString(36).slice(2, 8)}`
          // The drawings are cloned so that later edits on the chart do not reach the saved group.
          const saved = { id, name, drawings: deepClone([...drawings]), createdAt: now, updatedAt: now }
          // The new composition has the latest `updatedAt`, so the front is also where the sort on
          // reading would put it.
          set({ compositions: [saved, ...get().compositions] })
          return { success: true, id }
        },
        renameComposition(id, typedName) {
          const name = typedName.trim()
          const old = get().getCompositionById(id)
          if (!isValidName(name)) return failure('invalid_name')
          if (!old) return failure('not_found')
          // This must precede the check for taken names, since the composition would otherwise
          // collide with its own name. `updatedAt` stays as it was.
          if (name === old.name) return { success: true, id }
          if (isTaken(name)) return failure('duplicate_name')
          const renamed = { ...old, name, updatedAt: Date.now() }
          set({ compositions: get().compositions.map((other) => (other === old ? renamed : other)) })
          return { success: true, id }
        },
        deleteComposition(id) {
          if (get().getCompositionById(id)) set({ compositions: get().compositions.filter((other) => other.id !== id) })
        },
        getCompositionById: (id) => get().compositions.find((composition) => composition.id === id) ?? null,
        importLegacyCompositions(list) {
          // With anything already saved, the list is ignored and the count is 0.
          const compositions = get().compositions.length > 0 ? [] : normalizeDrawingCompositions(list)
          if (compositions.length > 0) set({ compositions })
          return compositions.length
        },
        resetAll: () => set({ compositions: [] }),
      }
    },
    {
      ...userStoreOptions<StoredCompositions>('drawing-templates'),
      version: 2,
      partialize: ({ compositions }) => ({ compositions }),
      // Runs when the stored version is not 2. The first of the three field names that is present
      // wins, even if its list is empty.
      migrate(stored) {
        const { compositions, drawingTemplates, templates } = fieldsOf(stored)
        return { compositions: normalizeDrawingCompositions(compositions ?? drawingTemplates ?? templates) }
      },
      merge: (stored, state) => ({
        ...state,
        compositions: normalizeDrawingCompositions(fieldsOf(stored)['compositions']),
      }),
    },
  ),
)

registerUserStore(useDrawingTemplatesStore)

/**
 * Returns undefined for an entry without an id, a name or an array of drawings. An empty array is
 * accepted here, although `saveComposition` refuses one.
 */
export function normalizeDrawingComposition(value: unknown): DrawingComposition | undefined {
  const stored = fieldsOf(value)
  const id = trimmedText(stored['id'])
  // A stored name that is too long is cut, not refused: 45 characters become 40.
  const name = trimmedText(stored['name']).slice(0, DRAWING_TEMPLATE_NAME_MAX)
  if (!id || !name || !Array.isArray(stored['drawings'])) return undefined
  const createdAt = isFiniteNumber(stored['createdAt']) ? stored['createdAt'] : Date.now()
  // Without a usable update time the creation time is used, which is itself the present moment if
  // it was unusable too.
  const updatedAt = isFiniteNumber(stored['updatedAt']) ? stored['updatedAt'] : createdAt
  return { id, name, drawings: deepClone(readDrawingRecords(stored['drawings'])), createdAt, updatedAt }
}

export function normalizeDrawingCompositions(list: unknown): DrawingComposition[] {
  const byId = new Map<string, DrawingComposition>()
  for (const composition of listOf(list).map(normalizeDrawingComposition)) {
    // When an id occurs twice, the entry that comes first in the list is kept, even if the other
    // is newer.
    if (composition && !byId.has(composition.id)) byId.set(composition.id, composition)
  }
  // Sorted by descending update time: 200 comes before 100.
  return [...byId.values()].sort((a, b) => b.updatedAt - a.updatedAt)
}

function isValidName(name: string): boolean {
  // Callers pass a trimmed name; a length of exactly 40 is still valid.
  return name !== '' && name.length <= DRAWING_TEMPLATE_NAME_MAX
}

function failure(error: CompositionError): CompositionResult {
  return { success: false, error }
}
