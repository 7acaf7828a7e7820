import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

/** The pointer over a chart, in CSS px, with the price and the bar's time under it where they are known. */
interface MousePosition {
  x: number
  y: number
  price?: number
  time?: number
  /** False over a panel or the time axis, where `price` means nothing. */
  inPricePane?: boolean
  chartIndex?: number
}

interface MousePositionState {
  mousePosition: MousePosition | null
  setMousePosition: (position: MousePosition | null) => void
}

/** This is a store of its own so that a moving pointer wakes no reader of the workspace store. */
export const useMousePositionStore = create<MousePositionState>()((set, get) => ({
  mousePosition: null,
  setMousePosition(mousePosition) {
    if (mousePosition !== get().mousePosition) set({ mousePosition })
  },
}))

storeStartsFresh(useMousePositionStore)
