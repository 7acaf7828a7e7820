import { createContext, use, useCallback, useState } from 'react'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** Outside the market tab, choices last as long as the page. */
const pageChoices = new Map<string, unknown>()
onStartFresh(() => pageChoices.clear())

/** What the user has chosen in the panels, by name. */
export const PanelChoicesContext = createContext(pageChoices)

/**
 * State of a panel that stays when the instrument changes. Each instrument has panels of its own, so the market tab keeps
 * these choices for the next ones.
 */
export function usePanelChoice<Value>(name: string, initial: Value): [Value, (value: Value) => void] {
  const choices = use(PanelChoicesContext)
  const [value, setValue] = useState(() => (choices.has(name) ? (choices.get(name) as Value) : initial))
  const choose = useCallback(
    (next: Value) => {
      choices.set(name, next)
      setValue(next)
    },
    [choices, name],
  )
  return [value, choose]
}
