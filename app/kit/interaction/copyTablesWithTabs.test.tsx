/*
 * Checks what lands on the clipboard when a selection touches a table. Each case selects from one
 * element of `Answer` to another, sends a copy event by hand and compares the plain text line by
 * line. The selection must afterwards read as before, because the copying moves it for a while to
 * read the text around a table.
 */
import { expect, onTestFinished, test } from 'vitest'
import { render } from 'vitest-browser-react'
import '#app/kit/theme/theme.testing.ts'
import { copyTablesWithTabs } from './copyTablesWithTabs.ts'

/**
 * The numbers carry the typographic minus, while the expected lines have the hyphen that a
 * spreadsheet can read.
 */
const ROWS = [
  ['Chengyue Bank', '+2.38%', '−0.15'],
  ['Lanchuan Spirits', '−0.61%', '−10.73'],
] as const

/**
 * Holds what a copy must keep, such as names inside buttons, and what it must drop: the "Ask"
 * button and the text for screen readers.
 */
function Answer() {
  return (
    <>
      <h3 id="title">Holdings</h3>
      <table>
        <thead>
          <tr>
            <th>
              <button type="button">Name</button>
            </th>
            <th>Change</th>
            <th>Amount</th>
          </tr>
        </thead>
        <tbody>
          {ROWS.map(([name, change, amount], index) => (
            <tr key={name}>
              <td>
                <button type="button">{name}</button>
                <button type="button" data-uncopied>
                  Ask
                </button>
              </td>
              <td id={`change-${index}`}>
                {change}
                <span className="sr-only">since the day before</span>
              </td>
              <td id={`amount-${index}`}>{amount}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <p>Quotes of today</p>
      <p id="source">Delayed by −15 min</p>
    </>
  )
}

const [HEAD, BANK, SPIRITS] = [
  'Name\tChange\tAmount',
  'Chengyue Bank\t+2.38%\t-0.15',
  'Lanchuan Spirits\t-0.61%\t-10.73',
]

// From `change-0` to `amount-1` the selection touches both rows, so the head comes along although
// it lies outside. From `change-1` only the second row is touched, and it comes without the head.
test.each([
  { name: 'all rows come with their heads', from: 'change-0', to: 'amount-1', copied: [HEAD, BANK, SPIRITS] },
  { name: 'also when they are selected backwards', from: 'amount-1', to: 'change-0', copied: [HEAD, BANK, SPIRITS] },
  { name: 'a row comes with its name', from: 'change-1', to: 'amount-1', copied: [SPIRITS] },
  {
    name: 'the text around a table stays as it is shown',
    from: 'title',
    to: 'source',
    copied: ['Holdings', '', HEAD, BANK, SPIRITS, '', 'Quotes of today', '', 'Delayed by -15 min'],
  },
  { name: 'a single cell is left to the browser', from: 'change-0', to: 'change-0', copied: undefined },
  { name: 'so is a text without a table', from: 'source', to: 'source', copied: undefined },
])('$name', async ({ from, to, copied }) => {
  // Releases the listener on the document after each case, or the next one would be handled twice.
  onTestFinished(copyTablesWithTabs())
  const { container } = await render(<Answer />)
  const [start, end] = [from, to].map((id) => container.querySelector(`#${id}`)!)
  const selection = getSelection()!
  // The end lies before the start when a user drags upwards, as from `amount-1` to `change-0`.
  const isBackwards = start!.compareDocumentPosition(end!) === Node.DOCUMENT_POSITION_PRECEDING
  // The offsets count child nodes: forwards from 0 in the start to 1 in the end, backwards from 1
  // to 0. Either way the first child of both elements is selected.
  selection.setBaseAndExtent(start!, Number(isBackwards), end!, Number(!isBackwards))
  const before = selection.toString()
  // It has to bubble to reach the document, and to be cancelable, or `defaultPrevented` would stay
  // false.
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), bubbles: true, cancelable: true })
  container.dispatchEvent(event)
  // An event that was not prevented means that the browser does the copying, which the cases write
  // as `undefined`.
  expect(event.defaultPrevented ? event.clipboardData!.getData('text/plain').split('\n') : undefined).toEqual(copied)
  expect(selection.toString()).toBe(before)
})
