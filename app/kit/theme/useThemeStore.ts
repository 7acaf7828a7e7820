import { create } from 'zustand'
import { createJSONStorage, persist, type StateStorage } from 'zustand/middleware'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { OTHER_BRIGHTNESS, resolveThemeId } from './themeIds.ts'
import type { CustomColors } from './themeVariables.ts'

interface ThemeChoice {
  currentTheme: ThemeId
  customColors: CustomColors
}

export interface ThemeState extends ThemeChoice {
  setTheme: (id: ThemeId) => void
  /** Changes the brightness and stays within the pair, classic or warm. */
  toggleTheme: () => void
}

const log = createLogger('theme')

let userStorage: StateStorage | undefined

const storage: StateStorage = {
  getItem: (name) => userStorage?.getItem(name) ?? null,
  removeItem: (name) => userStorage?.removeItem(name),
  async setItem(name, value) {
    try {
      await userStorage?.setItem(name, value)
    } catch (error) {
      log.warn('The theme could not be stored.', error)
    }
  },
}

export const useThemeStore = create<ThemeState>()(
  persist(
    (set, get) => ({
      // The theme of the first frame is kept until the user's storage has loaded, so that no other theme flashes in
      // between.
      currentTheme: resolveThemeId(globalThis.document?.documentElement.getAttribute('data-theme-id')),
      customColors: {},
      setTheme(id) {
        const currentTheme = resolveThemeId(id)
        if (currentTheme !== get().currentTheme) set({ currentTheme })
      },
      toggleTheme: () => get().setTheme(OTHER_BRIGHTNESS[get().currentTheme]),
    }),
    {
      name: 'theme-store',
      storage: createJSONStorage(() => storage),
      skipHydration: true,
      partialize: ({ currentTheme, customColors }) => ({ currentTheme, customColors }),
      merge: (stored, state) => ({ ...state, ...readChoice(stored) }),
      onRehydrateStorage: () => (_, error) => error && log.warn('The stored theme could not be read.', error),
    },
  ),
)

/** Keeps the choice in a user's storage from now on, and loads what is there. Call it again when the user changes. */
export async function provideThemeStorage(provided: StateStorage): Promise<void> {
  userStorage = provided
  await useThemeStore.persist.rehydrate()
}

function readChoice(stored: unknown): ThemeChoice {
  const { currentTheme, customColors } = isRecord(stored) ? stored : {}
  const texts = Object.entries(isRecord(customColors) ? customColors : {}).filter(
    ([, color]) => typeof color === 'string',
  )
  return { currentTheme: resolveThemeId(currentTheme), customColors: Object.fromEntries(texts) }
}
