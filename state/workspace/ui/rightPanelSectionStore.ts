/*
 * Remembers for each pane the section it was left on, and keeps that map in the user's storage.
 * `setSection` replaces one entry, and `merge` filters the map when it is read back.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'

interface RightPanelSections {
  /** The section that each pane was left on. */
  sections: Record<string, string>
  setSection: (host: string, section: string) => void
}

/** Shared with whoever leads the user to a section. */
export const rightPanelSectionStore = create<RightPanelSections>()(
  persist(
    (set, get) => ({
      sections: {},
      setSection: (host, section) => set({ sections: { ...get().sections, [host]: section } }),
    }),
    {
      ...userStoreOptions<{ sections: Record<string, string> }>('right-panel-section-storage'),
      partialize: ({ sections }) => ({ sections }),
      version: 1,
      // Stored data can have any shape, so only entries with a text value get in: `{ market:
      // 'orderflow', news: 3 }` becomes `{ market: 'orderflow' }`. The stored map replaces the one
      // in memory as a whole.
      merge: (stored, state) => ({ ...state, sections: textsOf(fieldsOf(stored)['sections']) }),
    },
  ),
)

registerUserStore(rightPanelSectionStore)

function textsOf(value: unknown): Record<string, string> {
  return Object.fromEntries(
    Object.entries(fieldsOf(value)).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  )
}
