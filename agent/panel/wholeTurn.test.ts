/*
 * Takes the panel's controller through whole turns, from sign-in to the settled result, against
 * services started for each test. The setup returns a function that opens controllers on the same
 * page and chart, so disposing of one and opening another plays a reload. Questions go out only
 * once the policy is ready, and results are read only once nothing is pending or unresolved. Where
 * the order of events matters, the test writes the answer piece by piece; the last test uses short
 * timers instead.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { chartsOfTest } from '#agent/sending/charts.testing.ts'
import { chartOf, openAnswer } from '#local-services/operations/agent/agent.testing.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { login } from '#services/auth/actions/accountActions.ts'
import { openTestPage, until } from '#services/page.testing.ts'
import { TurnController } from './TurnController.ts'

/** A page with the agent's panel, beside the real services. */
async function openPanel(answerer?: Answerer) {
  const services = await startTestServices()
  services.surroundings.answerer = answerer
  // The answerer is set before this restart, and the page opens only afterwards, so the restart
  // interrupts nothing.
  await services.restart()
  const { username, password } = await services.register()
  const page = await openTestPage({ service: services })
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16))
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
  await page.load()
  await login(username, password)
  const context = chartOf(services, '600519.SH')
  const open = () => {
    const controller = new TurnController(chartsOfTest({ captureContext: () => context }))
    onTestFinished(() => controller.dispose())
    controller.open()
    return controller
  }
  return { services, page, open }
}

const stateOf = (controller: TurnController) => controller.store.getState()

async function ask(controller: TurnController, question = 'How does it stand?'): Promise<void> {
  // The question is submitted just once below, without a retry, so the policy has to be ready
  // first.
  await until(() => useAgentPolicy.getState().policyState === 'ready')
  controller.setQuestion(question)
  controller.submitTurn()
}

/** What is left once nothing runs any more. */
async function outcomeOf(controller: TurnController) {
  // Both flags count: a turn that is no longer pending can still be unresolved, and reading then
  // could miss where the answer or the question ends up.
  await until(() => !stateOf(controller).isPending && !stateOf(controller).unresolved)
  const { conversation, question } = stateOf(controller)
  return { answers: conversation.turns.map(({ status }) => status), question }
}

const sleep = (delayMs: number) => new Promise((resolve) => setTimeout(resolve, delayMs))

test('the built-in answerer answers from the bars of the chart', async () => {
  const { open } = await openPanel()
  const controller = open()
  await ask(controller)
  expect(await outcomeOf(controller)).toEqual({ answers: ['completed'], question: '' })
  expect(stateOf(controller).conversation.turns[0]!.answer.interpretation).toMatch(/ref-1/)
})

test('a reload finds the answer that was being written, once', async () => {
  const { answerer, writer } = openAnswer()
  const { open, page } = await openPanel(answerer)
  const left = open()
  await ask(left)
  await writer.write('It rose ')
  await until(() => stateOf(left).answerText)
  left.dispose()

  const controller = open()
  // The new controller must show the first piece while the answer is still open. Without this
  // wait, the test would also pass for one that only loads finished answers.
  await until(() => stateOf(controller).answerText === 'It rose ')
  await writer.write('by 3%.')
  await writer.close()
  expect(await outcomeOf(controller)).toEqual({ answers: ['completed'], question: '' })
  expect(stateOf(controller).conversation.turns[0]!.answer.interpretation).toBe('It rose by 3%.')
  expect(page.tabStorage.entries.size).toBe(1)
})

test('when the service dies during an answer, the question returns to the composer', async () => {
  const { answerer, writer } = openAnswer()
  const { open, services } = await openPanel(answerer)
  const controller = open()
  await ask(controller)
  await writer.write('It rose ')
  await until(() => stateOf(controller).answerText)
  // Typed while the answer is pending, so the returned question meets a filled composer. It goes
  // in front, on a line of its own, and neither text is lost.
  controller.setQuestion('And the volume?')
  await services.restart()
  expect(await outcomeOf(controller)).toEqual({ answers: [], question: 'How does it stand?\nAnd the volume?' })
})

test('a stop at any moment leaves one answer or the question', async () => {
  const { open } = await openPanel(async (answering) => {
    for (const word of ['It ', 'rose ', 'by ', '3%.']) {
      await sleep(5)
      answering.write(word)
    }
  })
  const controller = open()
  // Fifteen rounds, with delays from 0 to 56 ms. The four words need at least 20 ms, so early
  // stops come before or between words and late ones can meet a finished answer.
  for (let delayMs = 0; delayMs < 60; delayMs += 4) {
    // Without a new conversation, turns of earlier rounds would be counted in this one.
    controller.newConversation()
    await ask(controller)
    await sleep(delayMs)
    controller.stopTurn()
    // A second stop straight after the first must not change the outcome.
    controller.stopTurn()
    const { answers, question } = await outcomeOf(controller)
    // An answer with an empty composer gives 1 + 0, a returned question without an answer 0 + 1. A
    // sum of 0 means both were lost, 2 that both stayed. The delay stands on both sides so that a
    // failure shows which round it was.
    expect({ delayMs, kept: answers.length + (question ? 1 : 0) }).toEqual({ delayMs, kept: 1 })
  }
})
