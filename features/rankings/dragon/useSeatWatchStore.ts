/*
 * Keeps the names of the seats that a user watches in a persisted store, where toggling a name
 * adds it at the end or takes it out.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'

interface SeatWatch {
  /** The names of the seats that the user watches. */
  seats: readonly string[]
  toggleSeat: (name: string) => void
}

export const useSeatWatchStore = create<SeatWatch>()(
  persist(
    (set, get) => ({
      seats: [],
      toggleSeat(name) {
        const { seats } = get()
        set({ seats: seats.includes(name) ? seats.filter((seat) => seat !== name) : [...seats, name] })
      },
    }),
    {
      ...userStoreOptions<{ seats: readonly string[] }>('dragon-watch-store'),
      partialize: ({ seats }) => ({ seats }),
      version: 1,
      // Only the seats are taken from storage, and they pass through asStringList first. The rest,
      // such as toggleSeat, comes from the fresh state.
      merge: (stored, state) => ({ ...state, seats: asStringList(fieldsOf(stored)['seats']) }),
    },
  ),
)

registerUserStore(useSeatWatchStore)
