import { createContext } from 'react'

/** The element of the phone's dock into which a screen may portal its own controls. */
export const MobileDockSlotContext = createContext<HTMLElement | null>(null)
