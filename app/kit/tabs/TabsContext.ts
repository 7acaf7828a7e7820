import { createContext, use } from 'react'

export type TabsOrientation = 'horizontal' | 'vertical'

interface TabsContextValue {
  value: string
  onValueChange: (value: string) => void
  tabsId: string
  orientation: TabsOrientation
  register: (value: string, disabled: boolean) => void
  unregister: (value: string) => void
  /**
   * This tab gets the tab stop while the chosen value is no enabled tab, so that the keyboard still reaches the list.
   */
  fallbackValue: string | undefined
}

export const TabsContext = createContext<TabsContextValue | null>(null)

export function useTabs(): TabsContextValue {
  const tabs = use(TabsContext)
  if (!tabs) throw new Error('Tab, TabList and TabPanel must stand inside Tabs.')
  return tabs
}

/** A value in a form that is safe in ids and selectors. No two values share one. */
export function tabKey(value: string): string {
  return value.replace(/[^a-z\d]/gi, (character) => `_${character.charCodeAt(0).toString(36)}_`)
}
