import { createContext } from 'react'

/** The evidence that the answer cites, in the order of its numbers. Each card shows its own number. */
export const CitedEvidence = createContext<readonly string[]>([])
