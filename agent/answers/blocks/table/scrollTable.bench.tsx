/*
 * Measures how fast a long table scrolls by a screen, against rendering about a screen of bare
 * rows with the same cells. Both sides are mounted in boxes of equal width and take their rows
 * from one prepared table. Each run moves on, waits for React and then reads a height, so that the
 * two do comparable work.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { longTable } from '#agent/answers/blocks/blocks.testing.ts'
import { translateForLocale } from '#app/i18n/i18n.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import '#app/kit/theme/theme.css'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { AnswerDataTableView } from './AnswerDataTableView.tsx'
import { answerTableProps } from './answerTableProps.ts'

const ROWS = 500
const ROW_HEIGHT = 28
/**
 * 24 px and twenty rows of 28 px make 584 px, which is also the step of a scroll.
 */
const HEIGHT = 24 + 20 * ROW_HEIGHT

const table = answerTableProps(
  { table: longTable(ROWS, 12), rowAction: 'none' },
  {
    lang: 'en',
    t: (key, params) => translateForLocale('en', key, params),
    actions: {},
    sourceLabel: () => undefined,
    onlySource: 'Quotes',
  },
)

applyTheme('classic-dark')
document.body.style.setProperty('--ks-ab-table-max-height', `${HEIGHT}px`)

function mount() {
  const box = document.body.appendChild(document.createElement('div'))
  box.style.width = '1000px'
  return { box, root: createRoot(box) }
}

const scrolled = mount()
// Rendered synchronously, because the scroller is looked up in the DOM right after the next frame.
flushSync(() => scrolled.root.render(<AnswerDataTableView {...table} label="Stocks" roomy />))
await new Promise(requestAnimationFrame)
const scroller = scrolled.box.querySelector('.answer-table__scroller')!

let top = 0
/** React renders what a scroll has changed in a task of its own. */
async function rendered(): Promise<void> {
  for (let task = 0; task < 2; task++) {
    await new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = resolve
      port2.postMessage(0)
    })
  }
}

/** Moves by a screen, so that every row is new. */
async function scroll(): Promise<number> {
  // The remainder by 13416 brings the position back near the top: after 12848 comes 16, not 13432.
  top = (top + HEIGHT) % (ROWS * ROW_HEIGHT - HEIGHT)
  scroller.scrollTop = top
  // The browser reports a changed `scrollTop` later, so the event is sent by hand to start the
  // work within the measured run.
  scroller.dispatchEvent(new Event('scroll'))
  await rendered()
  // Reading the height forces the layout, so its cost is counted too.
  return scrolled.box.offsetHeight
}

/** As many rows as are rendered around a screen, as plain as they could be. */
const visible = mount()
let start = 0
async function renderVisible(): Promise<number> {
  // Stays below 470, so that a slice of 28 rows ends by 497 and is always full.
  start = (start + 20) % (ROWS - 30)
  flushSync(() =>
    visible.root.render(
      <div style={{ position: 'relative', height: HEIGHT, overflow: 'hidden' }}>
        {table.rows.slice(start, start + 28).map((cells, row) => (
          <div
            key={start + row}
            role="row"
            className="answer-table__row"
            style={{
              position: 'absolute',
              top: row * ROW_HEIGHT,
              height: ROW_HEIGHT,
              gridTemplateColumns: 'repeat(12, 1fr)',
            }}
          >
            {cells.map((cell, column) => (
              <span key={column} role="cell" className="answer-table__cell">
                <span data-prov={cell.provenance}>{cell.text}</span>
              </span>
            ))}
          </div>
        ))}
      </div>,
    ),
  )
  await rendered()
  return visible.box.offsetHeight
}

await compareSpeed({
  name: 'a table of 500 rows and 12 columns with sources scrolls by a screen, against rendering the visible rows',
  goal: 1.5,
  subject: scroll,
  baseline: renderVisible,
})
