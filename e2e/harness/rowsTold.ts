// Reads a screen as its user does: row by row, with colours and tooltips.
import type { Page } from 'playwright'

/** What differs from one run to the next: the user's name, times of day, and the prices of markets that never close. */
const CHANGING: readonly [RegExp, string][] = [
  [/\b\d{1,2}:\d\d(?::\d\d)?\b/g, '00:00'],
  [/\bJust now\b|\b\d+ (?:s|seconds?|min|minutes?|h|hours?) ago\b/g, 'a while ago'],
  [/\b[\d.]+ ms\b/g, '1 ms'],
  [/(?<=\b\d+m )\d\ds\b/g, '00s'],
  [/(?<=\bResend in )\d+ s\b/g, '60 s'],
  [/(?<=\bOpen for )\d+ h \d+ min\b|\b\d+ min(?= left\b)/g, 'a while'],
]
const NEVER_CLOSED = /Bitcoin|Ethereum|BTC|ETH|Crypto/
/** With the ground that flashes behind a new price. */
const FIGURE = /(?:on (?:red|green) )?[−+]?\d[\d.,]*%?( (?:red|green))?/g

/**
 * The rows of the page, and those of each layer over it. Which of two layers came first is left to chance.
 *
 * The letters of a code editor are left out, and so is the tooltip that happens to stand under the pointer.
 * `isThorough` also tells icons and the names of controls that have no text, the chosen option of a list, and what an
 * empty field asks for. What matches `hovered` is read as if the pointer stood everywhere in it. With `tellsLists` a list
 * tells all its options.
 */
export async function rowsToldBy(
  page: Page,
  userName = '',
  { isThorough = false, hovered = '', tellsLists = false } = {},
): Promise<string[][]> {
  if (hovered) await page.evaluate(hoverAll, hovered)
  const layers = await page.evaluate(readRows, { isThorough, hovered, tellsLists })
  const steady = (row: string) => {
    const timeless = CHANGING.reduce((text, [words, same]) => text.replaceAll(words, same), row)
    const told = userName === '' ? timeless : timeless.replaceAll(userName, 'user')
    return NEVER_CLOSED.test(told) ? told.replaceAll(FIGURE, '#') : told
  }
  return layers.map((rows) => [...new Set(rows.map(steady))])
}

/** Runs in the page. Its tooltips open soon after, and stay. */
function hoverAll(hovered: string): void {
  for (const element of document.querySelectorAll(`:is(${hovered}) :not(:has(*))`)) {
    element.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }))
  }
}

/**
 * Runs in the page. A row is the largest box around a text that is no higher than two lines. Besides its texts it tells
 * what a field holds, what is chosen or can't be used, tooltips, and the colours of texts, areas and drawings. What only
 * shows under the pointer is told always.
 */
function readRows({
  isThorough,
  hovered,
  tellsLists,
}: Record<'isThorough' | 'tellsLists', boolean> & { hovered: string }): string[][] {
  const ROW_HEIGHT = 48
  const UNREAD = '.monaco-editor, script, style, [role="tooltip"], .chart-container svg, body > .sr-only[aria-live]'
  const CHOSEN = ':checked:not(option), [aria-checked="true"], [aria-pressed="true"], [aria-selected="true"]'
  const colorNames = new Map<string, string>()
  const pen = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
  function nameOf(color: string): string {
    let name = colorNames.get(color)
    if (name === undefined) {
      pen.clearRect(0, 0, 1, 1)
      // It keeps its colour when it is given a gradient, which has no name.
      pen.fillStyle = 'transparent'
      pen.fillStyle = color
      pen.fillRect(0, 0, 1, 1)
      const [red = 0, green = 0, blue = 0, alpha = 0] = pen.getImageData(0, 0, 1, 1).data
      const isPlain =
        alpha === 0 || Math.max(red, green, blue) - Math.min(red, green, blue) < 60 || blue > Math.max(red, green)
      name = isPlain ? '' : red > green * 1.6 ? ' red' : green > red ? ' green' : ' amber'
      colorNames.set(color, name)
    }
    return name
  }
  function rowAround(element: Element): Element {
    let row = element
    for (
      let box = element.parentElement;
      box && box.getBoundingClientRect().height <= ROW_HEIGHT;
      box = box.parentElement
    )
      row = box
    return row
  }
  function readOwnTexts(element: Element): string[] {
    const { color } = getComputedStyle(element)
    return [...element.childNodes]
      .flatMap((node) => (node instanceof Text ? node.data.trim() || [] : []))
      .map((text) => text.replaceAll(/\s+/g, ' ') + nameOf(color))
  }
  /** The texts of a drawing, and how many of its shapes have each colour. */
  function readDrawing(drawing: SVGElement): string[] {
    const icon = isThorough && /\blucide-([\w-]+)/.exec(drawing.getAttribute('class') ?? '')?.[1]
    if (icon) {
      const { fill, stroke } = getComputedStyle(drawing)
      return [`<${icon}${nameOf(fill === 'none' ? stroke : fill)}>`]
    }
    const counts = new Map<string, number>()
    const texts = [...drawing.querySelectorAll('*')].flatMap((shape) => {
      if (shape.matches('text, tspan')) return readOwnTexts(shape)
      const { fill, stroke } = getComputedStyle(shape)
      const color = shape.matches('g, defs, defs *, title') ? '' : nameOf(fill) || nameOf(stroke)
      if (color) counts.set(color, (counts.get(color) ?? 0) + 1)
      return []
    })
    return [...texts, ...[...counts].map(([color, count]) => `${count}${color}`)]
  }
  function readOption({ selected, disabled, text }: HTMLOptionElement): string {
    return `${selected ? '✓ ' : ''}${text}${disabled ? ' (off)' : ''}`
  }
  /** What a field holds, or what stands there while it is empty. */
  function readField(element: Element): string[] {
    if (element instanceof HTMLSelectElement && tellsLists)
      return [`[${[...element.options].map(readOption).join(' | ')}]`]
    if (element instanceof HTMLSelectElement) return isThorough ? [`[${element.selectedOptions[0]?.text ?? ''}]`] : []
    if (!element.matches('input:not([type="checkbox"], [type="radio"], [type="range"]), textarea')) return []
    const { value, placeholder } = element as HTMLInputElement
    return value ? [`[${value}]`] : placeholder && isThorough ? [`[] ${placeholder}`] : []
  }
  /** What the tooltip says that stands by an element. */
  function readTip(element: Element): string {
    const ids = hovered && element.closest(hovered) ? (element.getAttribute('aria-describedby') ?? '').split(' ') : []
    const tip = ids.map((id) => document.getElementById(id)).find((described) => described?.role === 'tooltip')
    return tip?.textContent.trim() ?? ''
  }
  function readControl(element: Element): string[] {
    return [
      ...readField(element),
      ...(element.matches(CHOSEN) ? ['✓'] : []),
      ...(element.matches(':disabled, [aria-disabled="true"]') ? ['(off)'] : []),
    ]
  }
  const rows = new Map<Element, string[]>()
  const elements = document.createTreeWalker(document.body, NodeFilter.SHOW_ELEMENT)
  for (let element = elements.nextNode() as Element | null; element; element = elements.nextNode() as Element | null) {
    if (element instanceof SVGElement && !element.matches('svg')) continue
    if (!element.checkVisibility({ visibilityProperty: true }) || element.closest(UNREAD)) continue
    const name = isThorough && element.ariaLabel && !element.textContent.trim() ? element.ariaLabel : null
    const title = element.getAttribute('title') ?? (readTip(element) || name)
    const area = nameOf(getComputedStyle(element).backgroundColor)
    const parts = [
      ...(element instanceof SVGElement ? readDrawing(element) : readOwnTexts(element)),
      ...readControl(element),
      ...(area ? [`on${area}`] : []),
      ...(title && title !== element.textContent.trim() ? [`(${title})`] : []),
    ]
    if (parts.length === 0) continue
    const row = rowAround(element)
    rows.set(row, [...(rows.get(row) ?? []), ...parts])
  }
  return [...document.body.children].flatMap((layer) => {
    const ofLayer = [...rows].filter(([row]) => layer.contains(row))
    return ofLayer.length === 0 ? [] : [ofLayer.map(([, parts]) => parts.join(' ').replaceAll(/\s+/g, ' '))]
  })
}
