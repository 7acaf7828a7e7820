import { useLayoutEffect, useRef, type KeyboardEvent, type ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { hasCommandModifier } from '#app/kit/interaction/keyEvents.ts'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { tabKey, useTabs, type TabsOrientation } from './TabsContext.ts'

const THICKNESS = '2px'

/** Kept in view beside the chosen tab, for its focus ring. */
const REVEAL_MARGIN_PX = 16

interface TabListProps {
  'aria-label': string
  className?: string
  children: ReactNode
}

export function TabList({ className, children, ...naming }: TabListProps) {
  const { value, orientation } = useTabs()
  const listRef = useRef<HTMLDivElement>(null)
  const indicatorRef = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => {
    const [list, indicator] = [listRef.current!, indicatorRef.current!]
    let isRevealed = false
    // The observer calls once by itself, after the frame's own layout. Measuring at once would force another one, which
    // holds up a screen that opens with these tabs.
    const sizes = new ResizeObserver(() => {
      placeIndicator(indicator, list, value, orientation)
      if (!isRevealed) revealChosenTab(list)
      isRevealed = true
    })
    const observeTabs = () => {
      sizes.disconnect()
      for (const element of [list, ...list.querySelectorAll('[role="tab"]')]) sizes.observe(element)
    }
    // Tabs that come, go or change places move the chosen one without resizing anything.
    const members = new MutationObserver(observeTabs)
    members.observe(list, { childList: true })
    observeTabs()
    return () => {
      sizes.disconnect()
      members.disconnect()
    }
  }, [value, orientation])

  return (
    <div
      ref={listRef}
      role="tablist"
      aria-orientation={orientation}
      className={classNames('ks-tab-list', className)}
      onKeyDown={(event) => moveByKey(event, orientation)}
      {...naming}
    >
      {children}
      <span ref={indicatorRef} className="ks-tab-list__indicator" aria-hidden />
    </div>
  )
}

function moveByKey(event: KeyboardEvent<HTMLElement>, orientation: TabsOrientation): void {
  if (hasCommandModifier(event) || event.defaultPrevented) return
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]:not(:disabled)')]
  const at = tabs.findIndex((tab) => tab === document.activeElement)
  const next = nextNavIndex(at, tabs.length, event.key, { orientation })
  if (at < 0 || next === undefined) return
  event.preventDefault()
  tabs[next]!.focus()
  tabs[next]!.click()
}

/** Scrolls the list alone: `scrollIntoView` would move the page around it too. */
function revealChosenTab(list: HTMLElement): void {
  const tab = list.querySelector<HTMLElement>('[aria-selected="true"]')
  if (!tab) return
  list.scrollTo(
    scrollToShow(list.scrollLeft, list.clientWidth, tab.offsetLeft, tab.offsetWidth),
    scrollToShow(list.scrollTop, list.clientHeight, tab.offsetTop, tab.offsetHeight),
  )
}

function scrollToShow(scrollPx: number, roomPx: number, startPx: number, lengthPx: number): number {
  return clamp(scrollPx, startPx + lengthPx + REVEAL_MARGIN_PX - roomPx, startPx - REVEAL_MARGIN_PX)
}

/** Puts the mark under (or beside) the chosen tab, or hides it when there is none. */
function placeIndicator(indicator: HTMLElement, list: HTMLElement, value: string, orientation: TabsOrientation): void {
  const tab = list.querySelector(`[data-tab-key="${tabKey(value)}"]`)
  if (!tab) {
    indicator.style.opacity = '0'
    return
  }
  const zoom = readZoomFactor()
  const [listBox, tabBox] = [list.getBoundingClientRect(), tab.getBoundingClientRect()]
  // The mark scrolls with the tabs, so it is placed in the list's content, not in its visible part.
  const left = `${(tabBox.left - listBox.left) / zoom + list.scrollLeft}px`
  const top = `${(tabBox.top - listBox.top) / zoom + list.scrollTop}px`
  const place =
    orientation === 'horizontal'
      ? { width: `${tabBox.width / zoom}px`, height: THICKNESS, left, right: 'auto', top: 'auto', bottom: '0' }
      : { width: THICKNESS, height: `${tabBox.height / zoom}px`, left: 'auto', right: '0', top, bottom: 'auto' }
  Object.assign(indicator.style, place, { opacity: '1' })
}
