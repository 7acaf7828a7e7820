// The panel's controller against the real service, through the mishaps that neither side can try alone.
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { chartsOfTest } from '#agent/sending/charts.testing.ts'
import { chartOf, openAnswer } from '#local-services/operations/agent/agent.testing.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import type { TestPage } from '#services/page.testing.ts'
import { TurnController } from './TurnController.ts'

const world = useRealService()
let page: TestPage

// Order matters here: the answerer is reset and the service restarted before an account is
// registered and the page opened for it, so each test starts on the built-in answerer with a new
// account.
beforeEach(async () => {
  await answerWith(undefined)
  page = await world.openPage('browser', await world.service.register())
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run))
  // Works as the counterpart because the stub above returns the timer's handle, which is what
  // clearTimeout takes.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
})

/** Without an answerer, the built-in one is back. */
async function answerWith(answerer: Answerer | undefined): Promise<void> {
  world.service.surroundings.answerer = answerer
  // The restart also cuts off an answer that is still being written, which the second test uses to
  // end the service halfway.
  await world.service.restart()
}

function openPanel(): TurnController {
  const context = chartOf(world.service, 'BTC/USDT')
  const controller = new TurnController(chartsOfTest({ captureContext: () => context }))
  // A controller that a test has already disposed of is disposed of again here, so dispose must
  // bear a second call.
  onTestFinished(() => controller.dispose())
  controller.open()
  return controller
}

/** Tries again until the panel has heard what the service can do. */
async function ask(controller: TurnController, question = 'How does it stand?'): Promise<void> {
  controller.setQuestion(question)
  // The comma expression submits and then reads isPending on each poll. A submit that starts
  // nothing leaves it false and is repeated; the first that takes hold ends the polling, so one
  // question is asked.
  await expect.poll(() => (controller.submitTurn(), controller.store.getState().isPending)).toBe(true)
}

/** The answers, and what stands in the composer. */
function look({ store }: TurnController) {
  const { conversation, question } = store.getState()
  return { answers: conversation.turns.map(({ answer, status }) => `${status}: ${answer.interpretation}`), question }
}

test('whoever reloads while an answer is written finds it there, once', async () => {
  const { answerer, writer } = openAnswer()
  await answerWith(answerer)
  const left = openPanel()
  await ask(left)
  await writer.write('Written ')
  // The first piece must have reached this panel before it is disposed of, or the reload would not
  // fall in the middle of an answer.
  await expect.poll(() => left.store.getState().answerText).toBe('Written ')
  left.dispose()
  await page.load()
  const controller = openPanel()
  await writer.write('in two pieces.')
  await writer.close()
  // The list must hold exactly one turn, so an answer shown twice fails, as does one that lost
  // 'Written ' or the piece written after the reload.
  await expect.poll(() => look(controller)).toEqual({ answers: ['completed: Written in two pieces.'], question: '' })
})

test('a service that ends before its answer gives the question back', async () => {
  const { answerer, writer } = openAnswer()
  await answerWith(answerer)
  const controller = openPanel()
  await ask(controller)
  await writer.write('Half')
  await expect.poll(() => controller.store.getState().answerText).toBe('Half')
  // The writer is still open at this point, so the answer ends through the restart alone. It also
  // puts the built-in answerer back, which the second ask below needs.
  await answerWith(undefined)
  await expect.poll(() => look(controller)).toEqual({ answers: [], question: 'How does it stand?' })
  await ask(controller)
  await expect
    .poll(() => look(controller))
    .toEqual({ answers: [expect.stringMatching(/^completed: Bitcoin/)], question: '' })
})

test('a stop keeps what was written, on the screen and in the conversation', async () => {
  const { answerer, writer } = openAnswer()
  await answerWith(answerer)
  const controller = openPanel()
  await ask(controller)
  await writer.write('Half')
  await expect.poll(() => controller.store.getState().answerText).toBe('Half')
  controller.stopTurn()
  const stopped = { answers: ['cancelled: Half'], question: '' }
  await expect.poll(() => look(controller)).toEqual(stopped)
  controller.dispose()
  await page.load()
  const again = openPanel()
  // The second controller starts with no state of the first, so 'cancelled: Half' has to come from
  // the kept conversation.
  await expect.poll(() => look(again)).toEqual(stopped)
})
