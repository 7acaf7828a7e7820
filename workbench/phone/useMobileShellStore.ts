import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

interface MobileShellState {
  /** The sheet that lies over the chart. */
  openSheet: 'market' | null
  /** The market's sheet shows all that is known about the instrument. */
  isMarketFull: boolean
  /** A sheet opens folded. */
  setOpenSheet: (sheet: MobileShellState['openSheet']) => void
  /** The user has turned the page while the phone is held upright. */
  forcedLandscape: boolean
}

export const useMobileShellStore = create<MobileShellState>()((set) => ({
  openSheet: null,
  isMarketFull: false,
  setOpenSheet: (openSheet) => set({ openSheet, isMarketFull: false }),
  forcedLandscape: false,
}))

storeStartsFresh(useMobileShellStore)
