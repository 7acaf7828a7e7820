const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable]'

/** Toasts come and go by themselves, so the focus of a control that has gone would soon be lost again there. */
const PASSING = '.ks-toast-container'

/** Marks a control that Tab passes over for now, because another row of its list is the list's stop. */
export const PASSED_OVER = 'data-passed-over'

export type TabDirection = 'forward' | 'backward'

export function tabDirection(event: KeyboardEvent): TabDirection {
  return event.shiftKey ? 'backward' : 'forward'
}

export function hasLayoutBox(element: Element): boolean {
  return element.getClientRects().length > 0
}

/** Returns the elements inside the container at which the Tab key stops, in order. */
export function findTabStops(container: Element): HTMLElement[] {
  const candidates = [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(takesTab)
  return candidates.filter((element) => !isUnchosenRadio(element, candidates))
}

/**
 * Returns the tab stops among the element and its contents, with those that Tab only passes over for now. Those of toasts
 * are left out, unless the element lies in one.
 */
export function findControls(element: Element): HTMLElement[] {
  const candidates = [element as HTMLElement, ...element.querySelectorAll<HTMLElement>(FOCUSABLE)]
  const lasting = element.closest(PASSING) ? candidates : candidates.filter((candidate) => !candidate.closest(PASSING))
  return lasting.filter((candidate) => (isInOrder(candidate) || isPassedOver(candidate)) && isWithinReach(candidate))
}

/** Whether Tab would leave the container from this element, which need not be a stop itself. */
export function isAtEdge(container: Element, element: Element, direction: TabDirection): boolean {
  const ahead = direction === 'forward' ? Node.DOCUMENT_POSITION_FOLLOWING : Node.DOCUMENT_POSITION_PRECEDING
  return !findTabStops(container).some((stop) => element.compareDocumentPosition(stop) & ahead)
}

function takesTab(element: HTMLElement): boolean {
  return isInOrder(element) && isWithinReach(element)
}

function isInOrder(element: HTMLElement): boolean {
  return element.tabIndex >= 0 || (element.isContentEditable && !element.hasAttribute('tabindex'))
}

function isPassedOver(element: HTMLElement): boolean {
  return element.hasAttribute(PASSED_OVER)
}

/** Whether the element is shown and takes the focus, be it from Tab or from a script. */
export function isWithinReach(element: Element): boolean {
  if (element.matches(':disabled') || element.closest('[inert]')) return false
  return hasLayoutBox(element) && getComputedStyle(element).visibility === 'visible'
}

function isUnchosenRadio(element: HTMLElement, others: HTMLElement[]): boolean {
  const group = element.matches('[type="radio"]:not(:checked)') && element.getAttribute('name')
  return Boolean(group) && others.some((other) => other.matches(':checked') && other.getAttribute('name') === group)
}
