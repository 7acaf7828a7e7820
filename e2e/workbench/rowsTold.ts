// Reads a screen as its user does: row by row, with colours and tooltips.
import type { Page } from 'playwright'

/** What differs from one run to the next: the user's name, times of day, and the prices of markets that never close. */
const CHANGING: readonly [RegExp, string][] = [
  [/\b\d{1,2}:\d\d(?::\d\d)?\b/g, '00:00'],
  [/\bJust now\b|\b\d+ (?:s|seconds?|min|minutes?|h|hours?) ago\b/g, 'a while ago'],
  [/(?<=\bOpen for )\d+ h \d+ min\b|\b\d+ min(?= left\b)/g, 'a while'],
]
const NEVER_CLOSED = /Bitcoin|Ethereum|BTC|ETH|Crypto/

/** The letters of a code editor are left out, and so is the tooltip that happens to stand under the pointer. */
export async function rowsToldBy(page: Page, userName = ''): Promise<string[]> {
  const rows = await page.evaluate(readRows)
  return [
    ...new Set(
      rows.map((row) => {
        const steady = CHANGING.reduce((text, [words, same]) => text.replaceAll(words, same), row)
        const told = userName === '' ? steady : steady.replaceAll(userName, 'user')
        return NEVER_CLOSED.test(told) ? told.replaceAll(/[−+]?\d[\d.,]*%?( (?:red|green))?/g, '#') : told
      }),
    ),
  ]
}

/** Runs in the page. A row is the largest box around a text that is no higher than two lines. */
function readRows(): string[] {
  const ROW_HEIGHT = 48
  const colorNames = new Map<string, string>()
  const pen = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
  function nameOf(color: string): string {
    let name = colorNames.get(color)
    if (name === undefined) {
      pen.clearRect(0, 0, 1, 1)
      pen.fillStyle = color
      pen.fillRect(0, 0, 1, 1)
      const [red = 0, green = 0, blue = 0] = pen.getImageData(0, 0, 1, 1).data
      const isGray = Math.max(red, green, blue) - Math.min(red, green, blue) < 60
      name = isGray
        ? ''
        : blue > red && blue > green
          ? ''
          : red > green * 1.6
            ? ' red'
            : green > red
              ? ' green'
              : ' amber'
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
  const rows = new Map<Element, string[]>()
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_ELEMENT)
  for (let element = texts.nextNode() as Element | null; element; element = texts.nextNode() as Element | null) {
    if (!element.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue
    if (element.closest('.monaco-editor, script, style, svg, [role="tooltip"]')) continue
    const written = [...element.childNodes]
      .flatMap((node) => (node instanceof Text ? node.data.trim() || [] : []))
      .map((text) => text.replaceAll(/\s+/g, ' ') + nameOf(getComputedStyle(element).color))
    const title = element.getAttribute('title')
    const said = title && title !== element.textContent.trim() ? [`(${title})`] : []
    if (written.length + said.length === 0) continue
    const row = rowAround(element)
    rows.set(row, [...(rows.get(row) ?? []), ...written, ...said])
  }
  return [...rows.values()].map((parts) => parts.join(' ').replaceAll(/\s+/g, ' '))
}
