const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable]'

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

/** Whether Tab would leave the container from this element, which need not be a stop itself. */
export function isAtEdge(container: Element, element: Element, direction: TabDirection): boolean {
  const ahead = direction === 'forward' ? Node.DOCUMENT_POSITION_FOLLOWING : Node.DOCUMENT_POSITION_PRECEDING
  return !findTabStops(container).some((stop) => element.compareDocumentPosition(stop) & ahead)
}

function takesTab(element: HTMLElement): boolean {
  const isInOrder = element.tabIndex >= 0 || (element.isContentEditable && !element.hasAttribute('tabindex'))
  if (!isInOrder || element.matches(':disabled') || element.closest('[inert]')) return false
  return hasLayoutBox(element) && getComputedStyle(element).visibility === 'visible'
}

function isUnchosenRadio(element: HTMLElement, others: HTMLElement[]): boolean {
  const group = element.matches('[type="radio"]:not(:checked)') && element.getAttribute('name')
  return Boolean(group) && others.some((other) => other.matches(':checked') && other.getAttribute('name') === group)
}
