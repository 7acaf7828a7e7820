/*
 * Compares how fast a list of answers with blocks opens with the same list holding text alone.
 * Both lists are built once, before the comparison starts. `open` mounts a list in the shared box,
 * scrolls to its end and unmounts it, so two runs must not overlap.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { CompletedTurn } from '#agent/answers/turns/CompletedTurn.tsx'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import '#app/kit/theme/theme.css'
import { blockSlotOf } from '#packages/core/agent/blocks/AnswerBlock.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { BLOCKS } from './blocks.testing.ts'

const ANSWERS = 30
const TEXT =
  'It rose **2.4 %** to 61,240.50 over the bars on the chart, and lies above its averages over 20 and 60 bars.'
const TYPES = ['quote_card', 'table', 'comparison', 'chart', 'heatmap', 'kline_overlay'] as const
const actions = { followUp() {} }

const blocks = TYPES.map((type, index) => {
  const id = `b${index + 1}`
  // The slot derives from the new id, and `rich` writes the same slot into its text, which ties
  // each block to its place there.
  return { ...BLOCKS[type], id, slot: blockSlotOf(id) }
})
const plain = turnsWith({ answer: { interpretation: TEXT, facts: [], unknowns: [] } })
const rich = turnsWith({
  answer: { interpretation: [TEXT, ...blocks.map(({ slot }) => slot)].join('\n\n'), facts: [], unknowns: [] },
  answerBlocks: blocks,
})

function turnsWith(changes: Partial<Turn>): Turn[] {
  return Array.from({ length: ANSWERS }, (_, index) => sampleTurn(undefined, { id: `turn-${index}`, ...changes }))
}

applyTheme('classic-dark')
const box = document.body.appendChild(document.createElement('div'))
// The fixed height with its own overflow makes the box scroll, which `scrollTop` in `open` relies
// on.
Object.assign(box.style, { width: '296px', height: '800px', overflow: 'auto' })

/** Opens the conversation at its end, and waits until the screen shows what is there. */
async function open(turns: readonly Turn[]): Promise<number> {
  const root = createRoot(box)
  // Without `flushSync` React could render later, and the height read next would be that of an
  // empty box.
  flushSync(() => root.render(turns.map((turn) => <CompletedTurn key={turn.id} turn={turn} actions={actions} />)))
  box.scrollTop = box.scrollHeight
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  const height = box.scrollHeight
  // Empties the box, so that the next run can create a root in it.
  root.unmount()
  return height
}

await compareSpeed({
  name: 'a conversation of 30 answers with six blocks each opens, against the same answers without blocks',
  goal: 2,
  subject: () => open(rich),
  baseline: () => open(plain),
})
