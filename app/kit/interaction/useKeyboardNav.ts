/*
 * Keeps one active index for a list and turns key presses into moves of it, selections or an
 * escape. A key that reaches the container is filtered by `handleKeyDown`, given a meaning by
 * `actionOfKey`, and a move ends in `focusItem`, which focuses the element that the item's ref has
 * registered. Hover, focus and clicks set the same index. The caller has to spread the item props
 * on each row and the container props around them.
 */
import { useState, type AriaRole, type KeyboardEvent } from 'react'
import { clamp } from '#packages/core/math/clamp.ts'
import { hasCommandModifier, isComposingKeyEvent, takesTypedText } from './keyEvents.ts'
import { nextNavIndex, type NavOptions } from './nextNavIndex.ts'

const DEFAULT_PREFIX = 'nav-item'

export interface KeyboardNavOptions<ItemRole> extends NavOptions {
  itemCount: number
  onSelect?: (index: number) => void
  onEscape?: () => void
  initialIndex?: number
  itemRole?: ItemRole
  containerRole?: AriaRole
  followMouse?: boolean
}

/** Arrow keys, Enter and one tab stop for a list whose items the caller renders. */
export function useKeyboardNav<ItemRole extends AriaRole = 'option'>({
  itemCount,
  loop = true,
  orientation = 'vertical',
  onSelect,
  onEscape,
  initialIndex = -1,
  itemRole = 'option' as ItemRole,
  containerRole = 'listbox',
  followMouse = true,
}: KeyboardNavOptions<ItemRole>) {
  const [activeIndex, setActiveIndex] = useState(initialIndex)
  // A map that lives as long as the component and is changed in place, since registering an
  // element needs no render.
  const [elements] = useState(() => new Map<number, HTMLElement>())
  const [countSeen, setCountSeen] = useState(itemCount)
  // Adjusted during the render, so that no row is drawn with an index from the former count. With
  // 5 items shrinking to 2, index 4 becomes 1; an empty list gives -1. A growing list keeps its
  // index.
  if (countSeen !== itemCount) {
    setCountSeen(itemCount)
    setActiveIndex((index) => Math.min(index, itemCount - 1))
  }
  // Also guards against an index out of range from `initialIndex` or `setActiveIndex`.
  const hasActiveItem = activeIndex >= 0 && activeIndex < itemCount

  function registerItem(index: number, element: HTMLElement | null): void {
    if (element) elements.set(index, element)
    else elements.delete(index)
  }

  function focusItem(index: number): void {
    if (itemCount <= 0) return
    const target = clamp(index, 0, itemCount - 1)
    setActiveIndex(target)
    elements.get(target)?.focus()
  }

  // Escape is looked up before the check for an empty list, so it works there too. A key without
  // an action returns undefined and keeps its browser behaviour.
  function actionOfKey(event: KeyboardEvent): (() => void) | undefined {
    if (event.key === 'Escape') return onEscape
    if (itemCount <= 0) return undefined
    const next = nextNavIndex(activeIndex, itemCount, event.key, { orientation, loop })
    if (next !== undefined) return () => focusItem(next)
    return isSelectKey(event) ? () => hasActiveItem && onSelect?.(activeIndex) : undefined
  }

  function handleKeyDown(event: KeyboardEvent): void {
    // A press that something inside has already handled must not act a second time here.
    if (hasCommandModifier(event) || event.defaultPrevented || isComposingKeyEvent(event)) return
    const act = actionOfKey(event)
    if (!act) return
    event.preventDefault()
    act()
  }

  const getItemProps = (index: number, prefix?: string) => ({
    id: getItemId(index, prefix),
    role: itemRole,
    'aria-selected': index === activeIndex,
    tabIndex: index === (hasActiveItem ? activeIndex : 0) ? 0 : -1,
    ref: (element: HTMLElement | null) => registerItem(index, element),
    onMouseEnter: followMouse ? () => setActiveIndex(index) : undefined,
    // Keeps the index right when the focus arrives by other means, such as the Tab key.
    onFocus: () => setActiveIndex(index),
    onClick() {
      setActiveIndex(index)
      onSelect?.(index)
    },
  })

  const getContainerProps = (prefix?: string) => ({
    role: containerRole,
    tabIndex: -1,
    'aria-orientation': orientation,
    'aria-activedescendant': hasActiveItem ? getItemId(activeIndex, prefix) : undefined,
    onKeyDown: handleKeyDown,
  })

  return {
    activeIndex,
    setActiveIndex,
    handleKeyDown,
    registerItem,
    getItemId,
    focusItem,
    getItemProps,
    getContainerProps,
  }
}

function getItemId(index: number, prefix = DEFAULT_PREFIX): string {
  return `${prefix}-${index}`
}

/**
 * Space selects from a row but is typed in a text field, while Enter selects from both. `Spacebar`
 * is the older name of the key.
 */
function isSelectKey({ key, target }: KeyboardEvent): boolean {
  return key === 'Enter' || ((key === ' ' || key === 'Spacebar') && !takesTypedText(target))
}
