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
  const read = () => (choices.has(name) ? (choices.get(name) as Value) : initial)
  const [chosen, setChosen] = useState(() => ({ name, value: read() }))
  // A screen may go on to another market, which has a choice of its own.
  if (chosen.name !== name) setChosen({ name, value: read() })
  const choose = useCallback(
    (value: Value) => {
      choices.set(name, value)
      setChosen({ name, value })
    },
    [choices, name],
  )
  return [chosen.name === name ? chosen.value : read(), choose]
}
