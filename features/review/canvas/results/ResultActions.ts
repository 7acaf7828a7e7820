import { createContext, use } from 'react'

export interface ResultActions {
  /** Opens the holdings, to record them. */
  onHoldings?: () => void
}

/** What the parts of a result can ask of the screen around them. */
export const ResultActionsContext = createContext<ResultActions>({})

export function useResultActions(): ResultActions {
  return use(ResultActionsContext)
}
