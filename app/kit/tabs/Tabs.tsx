/*
 * Ties tabs and panels together through one context, while the chosen value stays with the caller:
 * a click only calls onValueChange, and the new value comes back as a prop. A Tab registers its
 * value and disabled state with Tabs, which works out from them where the tab stop goes when the
 * chosen value is no enabled tab. Ids made from a shared prefix and tabKey link a tab to its panel
 * without either knowing the other.
 */
import { useCallback, useId, useLayoutEffect, useMemo, useState, type ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { tabKey, TabsContext, useTabs, type TabsOrientation } from './TabsContext.ts'
import './Tabs.css'

interface TabsProps<Value extends string> {
  value: Value
  onValueChange: (value: Value) => void
  orientation?: TabsOrientation
  className?: string
  children: ReactNode
}

export interface TabPanelProps {
  value: string
  /** Renders nothing until it is first chosen. */
  lazy?: boolean
  /**
   * Drops the children and with them their state, but keeps the panel's own element, so the tab's
   * aria-controls still has a target.
   */
  unmountWhenInactive?: boolean
  /** Stays laid out while inactive, for content that measures itself. */
  keepLayout?: boolean
  className?: string
  children?: ReactNode
}

export function Tabs<Value extends string>({
  value,
  onValueChange,
  orientation = 'horizontal',
  className,
  children,
}: TabsProps<Value>) {
  const tabsId = useId()
  // Maps each registered value to whether its tab is disabled, in the order of registration.
  const [disabledByValue, setDisabledByValue] = useState<ReadonlyMap<string, boolean>>(new Map())
  const register = useCallback((tab: string, disabled: boolean) => {
    // Returning the known map for an unchanged state spares a render; a change needs a new map,
    // since React compares by identity. Setting a known key keeps its place in the order.
    setDisabledByValue((known) => (known.get(tab) === disabled ? known : new Map(known).set(tab, disabled)))
  }, [])
  const unregister = useCallback((tab: string) => {
    setDisabledByValue((known) => new Map([...known].filter(([other]) => other !== tab)))
  }, [])
  // `get` gives `false` only for a registered, enabled tab. A disabled or unregistered value leads
  // to the first enabled tab instead: with `off` disabled and `first` enabled, a chosen `off`
  // gives `first`. The result is undefined when no tab is enabled.
  const fallbackValue =
    disabledByValue.get(value) === false ? undefined : [...disabledByValue].find(([, disabled]) => !disabled)?.[0]
  const context = useMemo(
    () => ({
      value,
      onValueChange: onValueChange as (value: string) => void,
      tabsId,
      orientation,
      register,
      unregister,
      fallbackValue,
    }),
    [value, onValueChange, tabsId, orientation, register, unregister, fallbackValue],
  )
  return (
    <div className={classNames('ks-tabs', `ks-tabs--${orientation}`, className)} data-orientation={orientation}>
      <TabsContext value={context}>{children}</TabsContext>
    </div>
  )
}

interface TabProps {
  value: string
  disabled?: boolean
  /** False where the tabs only filter a list that stands elsewhere, and no `TabPanel` belongs to them. */
  hasPanel?: boolean
  children: ReactNode
}

export function Tab({ value, disabled = false, hasPanel = true, children }: TabProps) {
  const { value: chosen, onValueChange, tabsId, register, unregister, fallbackValue } = useTabs()
  // Two effects, so that a tab keeps its place in the order when it is disabled or enabled.
  useLayoutEffect(() => register(value, disabled), [register, value, disabled])
  // When the value changes, React runs this cleanup with the old value before the new one
  // registers, so no stale entry stays behind.
  useLayoutEffect(() => () => unregister(value), [unregister, value])
  const key = tabKey(value)
  return (
    <button
      type="button"
      role="tab"
      className="ks-tab"
      id={`${tabsId}-tab-${key}`}
      aria-controls={hasPanel ? `${tabsId}-panel-${key}` : undefined}
      aria-selected={value === chosen}
      disabled={disabled}
      data-tab-key={key}
      tabIndex={value === chosen || value === fallbackValue ? 0 : -1}
      onClick={() => onValueChange(value)}
    >
      {children}
    </button>
  )
}

export function TabPanel({
  value,
  lazy = false,
  unmountWhenInactive = false,
  keepLayout = false,
  className,
  children,
}: TabPanelProps) {
  const { value: chosen, tabsId } = useTabs()
  const isActive = value === chosen
  const [wasActive, setWasActive] = useState(isActive)
  // Setting state during render makes React render this panel again at once, and the guard keeps
  // that from looping. From then on `lazy` no longer holds the panel back.
  if (isActive && !wasActive) setWasActive(true)
  if (lazy && !wasActive && !isActive) return null
  // A kept panel goes without the `hidden` attribute, so aria-hidden has to take it away from
  // assistive technology.
  const isKept = keepLayout && !isActive
  const key = tabKey(value)
  return (
    <div
      role="tabpanel"
      id={`${tabsId}-panel-${key}`}
      aria-labelledby={`${tabsId}-tab-${key}`}
      tabIndex={isActive ? 0 : -1}
      className={classNames(
        'ks-tab-panel',
        isActive && 'ks-tab-panel--active',
        isKept && 'ks-tab-panel--kept',
        className,
      )}
      hidden={!isActive && !keepLayout}
      aria-hidden={isKept || undefined}
    >
      {(isActive || !unmountWhenInactive) && children}
    </div>
  )
}
