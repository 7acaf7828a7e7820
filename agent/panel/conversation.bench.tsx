/*
 * Measures in the browser how much longer a conversation takes to open, and a key to show, when
 * there are many answers. `openPanel` mounts a conversation and its composer in a box of their own
 * and hands back two probes, `open` and `type`, which change the controller's store and render
 * synchronously. The comparisons at the end run one after the other, each a subject against a
 * baseline with its goal. A panel renders nothing until its `open` has run, so `type` has to come
 * after it.
 */
import { createElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '#agent/actions/registerActionKinds.ts'
import { keepInMemory } from '#agent/actions/journal/JournalRecords.ts'
import { chartsOfTest } from '#agent/sending/charts.testing.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import '#app/kit/theme/theme.css'
import { receiptOf } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { Composer } from './Composer.tsx'
import { Conversation } from './Conversation.tsx'
import './ChartAgentPanel.css'
import { TurnController } from './TurnController.ts'

const NO_SCREENS = { hasAny: false, after: () => [], strays: () => [] }
const TEXT =
  'It rose **2.4 %** to 61,240.50 over the bars on the chart, and lies above its averages over 20 and 60 bars.\n\n'
const bars = { selecting: false, range: undefined, begin() {}, cancel() {}, clear() {} }

// Comes before a panel is mounted, so that the first rendering already has its colours.
applyTheme('classic-dark')

/** An answer that has opened an instrument, as this device remembers it. */
function withAction(turn: Turn): Turn {
  const symbolSwitch = {
    chartId: 'chart-0',
    fromInstrumentId: 'us.stock.msft',
    toInstrumentId: 'us.stock.aapl',
    displaySymbol: 'AAPL',
    name: 'Qiaomo Software',
  }
  // The action's id is derived from the turn's, and the entry in the journal is kept under the
  // same id. That is how the answer and its receipt belong together.
  const action: AgentAction = {
    type: 'switch_symbol',
    id: actionIdOf(turn.id),
    state: 'applied',
    contextHash: turn.contextHash,
    requiresConfirmation: false,
    symbolSwitch,
  }
  const done = { ...turn, action }
  const entry = { turn: done, receipt: receiptOf(action, 'applied'), confirmed: true }
  keepInMemory({ prefix: 'symbol-switch', actionId: action.id, savedAt: 1, entry })
  return done
}

/** A panel whose conversation has so many answers. */
function openPanel(size: number, { hasActions = false } = {}) {
  const controller = new TurnController(chartsOfTest())
  // The text ends in a blank line, so repeating it gives four paragraphs instead of one long one.
  const answer = { interpretation: TEXT.repeat(4), facts: [], unknowns: [] }
  const turns = Array.from({ length: size }, (_, index) => {
    const turn = sampleTurn(undefined, { id: `turn-${index}`, answer })
    return hasActions ? withAction(turn) : turn
  })
  const box = document.body.appendChild(document.createElement('div'))
  box.className = 'agent-panel'
  // With the same fixed size for each panel, the number of answers is what makes the difference.
  Object.assign(box.style, { width: '296px', height: '800px' })
  const root = createRoot(box)
  let openings = 0
  return {
    /** Shows the conversation anew, and waits until its last answer is on the screen. */
    async open(): Promise<void> {
      // Another key for each opening, such as `200-0` and then `200-1`. With the same one, the
      // conversation would not count as a new one.
      const key = `${size}-${openings++}`
      controller.store.setState({ conversation: { id: key, key, title: 'Bench', turns } })
      flushSync(() =>
        root.render([
          createElement(Conversation, {
            key: 'turns',
            controller,
            isBlocked: false,
            focusInput: () => {},
            screens: NO_SCREENS,
          }),
          createElement(Composer, {
            key: 'composer',
            controller,
            isBlocked: false,
            bars: bars as never,
            inputRef: null,
            onScreened: () => {},
          }),
        ]),
      )
      // After the frame, the last answer has to be in the document. Otherwise a list that left out
      // its end would pass for a fast one. An empty panel has no answer to look for.
      await new Promise(requestAnimationFrame)
      if (size > 0 && !box.querySelector(`[data-turn-id="turn-${size - 1}"]`)) throw new Error('The answer is missing.')
    },
    type(): number {
      const { question } = controller.store.getState()
      // The text differs after each call, so there is something to render: it grows by an "o" up
      // to 41 characters, then begins again with "H".
      flushSync(() => controller.setQuestion(question.length > 40 ? 'H' : `${question}o`))
      // Reading the height makes the browser lay the page out now, which brings that work into the
      // measured time.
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
/**
 * Made after the first comparison, so that its 200 answers are not yet in the document while that
 * one runs.
 */
const acting = openPanel(200, { hasActions: true })
await compareSpeed({
  name: 'a conversation of 200 answers with actions opens, against the same without',
  goal: 1.3,
  subject: () => acting.open(),
  baseline: () => long.open(),
})
// The long panel has been opened by the comparisons above, this one not yet. Without a composer on
// the page, a key would cost next to nothing.
await empty.open()
await compareSpeed({
  name: 'a key typed below 200 answers, against one in an empty panel',
  goal: 1.5,
  subject: () => long.type(),
  baseline: () => empty.type(),
})
