import { createElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { chartsOfTest } from '#agent/sending/charts.testing.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import '#app/kit/theme/theme.css'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { Composer } from './Composer.tsx'
import { Conversation } from './Conversation.tsx'
import './ChartAgentPanel.css'
import { TurnController } from './TurnController.ts'

const TEXT =
  'It rose **2.4 %** to 61,240.50 over the bars on the chart, and lies above its averages over 20 and 60 bars.\n\n'
const bars = { selecting: false, range: undefined, begin() {}, cancel() {}, clear() {} }

applyTheme('classic-dark')

/** A panel whose conversation has so many answers. */
function openPanel(size: number) {
  const controller = new TurnController(chartsOfTest())
  const answer = { interpretation: TEXT.repeat(4), facts: [], unknowns: [] }
  const turns = Array.from({ length: size }, (_, index) => sampleTurn(undefined, { id: `turn-${index}`, answer }))
  const box = document.body.appendChild(document.createElement('div'))
  box.className = 'agent-panel'
  Object.assign(box.style, { width: '296px', height: '800px' })
  const root = createRoot(box)
  let openings = 0
  return {
    /** Shows the conversation anew, and waits until its last answer is on the screen. */
    async open(): Promise<void> {
      const key = `${size}-${openings++}`
      controller.store.setState({ conversation: { id: key, key, title: 'Bench', turns } })
      flushSync(() =>
        root.render([
          createElement(Conversation, { key: 'turns', controller, isBlocked: false }),
          createElement(Composer, {
            key: 'composer',
            controller,
            isBlocked: false,
            bars: bars as never,
            inputRef: null,
          }),
        ]),
      )
      await new Promise(requestAnimationFrame)
      if (size > 0 && !box.querySelector(`[data-turn-id="turn-${size - 1}"]`)) throw new Error('The answer is missing.')
    },
    type(): number {
      const { question } = controller.store.getState()
      flushSync(() => controller.setQuestion(question.length > 40 ? 'H' : `${question}o`))
      return box.offsetHeight
    },
  }
}

const [long, short, empty] = [openPanel(200), openPanel(10), openPanel(0)]
await compareSpeed({
  name: 'a conversation of 200 answers opens, against one of ten',
  goal: 2,
  subject: () => long.open(),
  baseline: () => short.open(),
})
await empty.open()
await compareSpeed({
  name: 'a key typed below 200 answers, against one in an empty panel',
  goal: 1.5,
  subject: () => long.type(),
  baseline: () => empty.type(),
})
