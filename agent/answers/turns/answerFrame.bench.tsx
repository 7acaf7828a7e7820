/*
 * Measures one more frame of a long streamed answer in the browser, with parsing the same text as
 * the baseline. `show` renders `LiveTurn` into a narrow box and forces its layout, and `growBy`
 * calls it with a slightly different text each time. The warm-up frames have to run before
 * `compareSpeed`, so that the measured ones update an answer that is already on the page.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { LiveTurnRecord } from '#agent/panel/PanelState.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import '#app/kit/theme/theme.css'
import { parseMarkdownBlocks } from '#app/kit/markdown/parseMarkdownBlocks.ts'
import { renderMarkdownInline } from '#app/kit/markdown/renderMarkdownInline.tsx'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { LiveTurn } from './LiveTurn.tsx'

const LENGTH = 20_000
const PART = `### Trend
The price rose **2.4 %** to 61,240.50 [ref-1] over the bars on the chart, and lies above its averages over 20 and 60 bars.

- The range is 58,100 to 62,300, see \`range\` [ref-2].
- Volume was half of its average.

| Level | Price |
|---|--:|
| High | 62,300 |
| Low | 58,100 |

`
/**
 * Repeats are rounded up and then cut, so the text has exactly 20,000 characters and may end in
 * the middle of a part.
 */
const answer = PART.repeat(Math.ceil(LENGTH / PART.length)).slice(0, LENGTH)
const live: LiveTurnRecord = { question: 'How does it stand?', startedAt: Date.now(), events: [], blocks: new Map() }

applyTheme('classic-dark')
const box = document.body.appendChild(document.createElement('div'))
box.style.width = '296px'
const root = createRoot(box)

function show(answerText: string): number {
  // Without `flushSync`, React could render after this function has returned, outside the measured
  // time.
  flushSync(() =>
    root.render(
      <LiveTurn live={live} request={null} pending unresolved={false} answered={false} answerText={answerText} />,
    ),
  )
  // Reading a size makes the browser lay the text out now.
  return box.offsetHeight
}

/**
 * The tail cycles through 0 to 49 extra words, so each frame differs from the last while the total
 * length stays bounded.
 */
let words = 0
const growBy = () => show(`${answer} It has ${'traded '.repeat(words++ % 50)}`)
// An answer of this length has had hundreds of frames before.
for (let frame = 0; frame < 300; frame++) growBy()

await compareSpeed({
  name: 'an answer of 20,000 characters grows by one piece, against parsing its text',
  goal: 2,
  subject: growBy,
  baseline() {
    const pieces = []
    for (const block of parseMarkdownBlocks(answer, { streaming: true, hasCitations: true })) {
      const lines =
        block.kind === 'list'
          ? block.items.map(({ text }) => text)
          : block.kind === 'table'
            ? [block.header, ...block.rows].flat()
            : 'text' in block
              ? [block.text]
              : []
      for (const line of lines) pieces.push(renderMarkdownInline(line, '', { citeEvidence: () => <i /> }))
    }
    return pieces
  },
})
