export interface Target {
  x: number
  y: number
  name: string
  takesText: boolean
  /** Where it lies: in a menu, a dialog, the studio, the right panel, or none of these. */
  place: 'menus' | 'dialogs' | 'the studio' | 'the panel' | 'the frame'
}

declare global {
  /** In the page: how often each control has been chosen, by its name. */
  var timesChosen: Map<string, number> | undefined
}

/**
 * Runs in the page. Chooses a control that the pointer can reach, with `roll` in [0, 1). An even choice would rarely
 * get past the first level of anything, so it prefers the top layer, the studio and the right panel, and controls not yet
 * chosen.
 */
export function findTarget({ roll, layers }: { roll: number; layers: string }): Target | undefined {
  const fields = 'textarea, input:not([type="checkbox"], [type="radio"], [type="range"]), .view-lines'
  const roles = '[role^="menuitem"], [role="tab"], [role="option"], [role="row"], [role="switch"], [role="separator"]'
  const controls = `button, input, label, summary, a[href], [tabindex="0"], ${roles}, ${fields}`
  const chosen = (globalThis.timesChosen ??= new Map())
  const topLayer = [...document.querySelectorAll(layers)].at(-1)

  const candidates = [...document.querySelectorAll<HTMLElement>(controls)].flatMap((element) => {
    const isForeign = element instanceof HTMLAnchorElement && element.origin !== location.origin
    if (isForeign || element.matches(':disabled') || !element.checkVisibility()) return []
    const label = element.ariaLabel ?? element.textContent.slice(0, 30)
    const name = `${element.classList[0] ?? element.localName} "${label.replaceAll(/[\d.,]+/g, '#')}"`
    const closeness = topLayer?.contains(element) ? 30 : element.closest('.script-studio, .right-panel') ? 4 : 1
    return { element, name, weight: closeness / (1 + (chosen.get(name) ?? 0)) ** 2 }
  })

  while (candidates.length > 0) {
    let rest = roll * candidates.reduce((sum, { weight }) => sum + weight, 0)
    const index = candidates.findIndex(({ weight }) => (rest -= weight) <= 0)
    const { element, name } = candidates.splice(index, 1)[0]!
    if (topLayer?.contains(element)) element.scrollIntoView({ block: 'nearest', behavior: 'instant' })
    const box = element.getBoundingClientRect()
    const [x, y] = [Math.round(box.x + Math.min(box.width / 2, 200)), Math.round(box.y + Math.min(box.height / 2, 40))]
    if (!element.contains(document.elementFromPoint(x, y))) continue
    chosen.set(name, (chosen.get(name) ?? 0) + 1)
    return { x, y, name, takesText: element.matches(fields), place: placeOf(element) }
  }
  return undefined

  function placeOf(element: Element): Target['place'] {
    if (element.closest('[role="menu"]')) return 'menus'
    if (element.closest('.script-studio, .se-code-modal')) return 'the studio'
    if (element.closest(layers)) return 'dialogs'
    return element.closest('.right-panel') ? 'the panel' : 'the frame'
  }
}
