import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { tabKey, type TabsOrientation } from './TabsContext.ts'

const THICKNESS = '2px'

/** Puts the mark under (or beside) the chosen tab, or hides it when there is none. */
export function placeIndicator(
  indicator: HTMLElement,
  list: HTMLElement,
  value: string,
  orientation: TabsOrientation,
): void {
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
