import { createContext } from 'react'

/** Whether the surrounding page of the phone's shell is on the screen. Some pages live on while another one shows. */
export const PageShownContext = createContext(true)

/** Leaves the surrounding page. Null on a page that is a tab, and outside the phone's shell. */
export const PageBackContext = createContext<(() => void) | null>(null)
