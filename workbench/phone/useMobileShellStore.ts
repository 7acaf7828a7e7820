import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

interface MobileShellState {
  /** The sheet that lies over the chart. */
  openSheet: 'market' | null
  setOpenSheet: (sheet: MobileShellState['openSheet']) => void
  /** The user has turned the page while the phone is held upright. */
  forcedLandscape: boolean
}

export const useMobileShellStore = create<MobileShellState>()((set) => ({
  openSheet: null,
  setOpenSheet: (openSheet) => set({ openSheet }),
  forcedLandscape: false,
}))

onStartFresh(() => useMobileShellStore.setState({ openSheet: null, forcedLandscape: false }))
