import { hasCommandModifier, takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { isPointerNewest } from '#app/kit/interaction/newestInput.ts'
import { nextNavIndex, type NavOptions } from '#app/kit/interaction/nextNavIndex.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { findControls, hasLayoutBox, PASSED_OVER } from './tabStops.ts'

/** A control inside a row may move by the arrow keys itself. */
const STEERED_BY_ARROWS =
  'select, [role="radiogroup"], [role="tablist"], [role="menu"], [role="listbox"], [role="slider"]'

interface OneStopOptions extends Pick<NavOptions, 'orientation'> {
  /** Matches the row that is the stop, where the rows have arrow keys of their own. */
  chosen?: string
}

/** For each list, what finds the rows at which Tab doesn't stop. */
const lists = new Set<() => Element[]>()
let stopListening: Release = () => {}

/**
 * Makes a ref callback for a long list whose rows are controls or hold some. Tab stops only at those of one row, so that
 * what follows the list is near. Up, down, Home and End lead to the other rows, or left and right where the orientation
 * is horizontal, once a key has brought the focus here. After a click, these keys scroll the list, or are the chart's.
 *
 * Create it outside the component, since React would attach a new function anew at each render.
 */
export function asOneStop(
  rowSelector: string,
  { chosen, orientation = 'vertical' }: OneStopOptions = {},
): (list: HTMLElement | null) => Release | undefined {
  return (list) => {
    if (!list) return undefined
    let current: Element | undefined
    let isByKey = false
    const findRows = () => [...list.querySelectorAll(rowSelector)].filter(hasLayoutBox)

    const findOtherRows = () => {
      const rows = findRows()
      if (chosen) current = rows.find((row) => row.matches(chosen))
      const stop = current && rows.includes(current) ? current : rows.find(hasControls)
      return rows.filter((row) => row !== stop)
    }
    const enter = ({ target }: FocusEvent) => {
      current = findRows().find((row) => row.contains(target as Element)) ?? current
      isByKey = !isPointerNewest()
    }
    const move = (event: KeyboardEvent) => {
      const target = event.target as HTMLElement
      if (!isByKey || event.defaultPrevented || event.shiftKey || hasCommandModifier(event)) return
      if (takesTypedText(target) || target.closest(STEERED_BY_ARROWS)) return
      const rows = findRows().filter(hasControls)
      const at = rows.findIndex((row) => row.contains(target))
      const next = nextNavIndex(at, rows.length, event.key, { orientation, loop: false })
      if (at < 0 || next === undefined) return
      event.preventDefault()
      const [from, to] = [findControls(rows[at]!), findControls(rows[next]!)]
      ;(to[from.indexOf(target)] ?? to[0])?.focus()
    }
    return releaseAll(
      enlist(findOtherRows),
      listen(list, 'focusin', enter),
      // A click where the focus already is doesn't move it.
      listen(list, 'pointerdown', () => (isByKey = false)),
      chosen ? () => {} : listen(list, 'keydown', move),
    )
  }
}

/** A row without any is a heading. */
function hasControls(row: Element): boolean {
  return findControls(row).length > 0
}

/** For the usual list, whose rows are its items. */
export const listAsOneStop = asOneStop('li')

function enlist(findOtherRows: () => Element[]): Release {
  if (lists.size === 0) stopListening = listen(document, 'keydown', settleOrder, { capture: true })
  lists.add(findOtherRows)
  return () => {
    lists.delete(findOtherRows)
    if (lists.size === 0) stopListening()
  }
}

/** Only Tab asks for the order, so nobody has to follow rows that come and go. A list may lie in a row of another. */
function settleOrder({ key }: KeyboardEvent): void {
  if (key !== 'Tab') return
  const passedOver = new Set([...lists].flatMap((findOtherRows) => findOtherRows().flatMap(findControls)))
  for (const control of document.querySelectorAll<HTMLElement>(`[${PASSED_OVER}]`)) {
    if (!passedOver.has(control)) stopAt(control)
  }
  passedOver.forEach(passOver)
}

/** The mark keeps the attribute that the control had. */
function passOver(control: HTMLElement): void {
  if (control.hasAttribute(PASSED_OVER)) return
  control.setAttribute(PASSED_OVER, control.getAttribute('tabindex') ?? '')
  control.tabIndex = -1
}

function stopAt(control: HTMLElement): void {
  const tabIndex = control.getAttribute(PASSED_OVER)
  control.removeAttribute(PASSED_OVER)
  if (tabIndex) control.setAttribute('tabindex', tabIndex)
  else control.removeAttribute('tabindex')
}
