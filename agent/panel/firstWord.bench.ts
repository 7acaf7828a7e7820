/*
 * Measures the time from sending a question to the first word of its answer, as a multiple of one
 * plain request to the same services. It starts these services, registers a user, provides the
 * globals of a page and then asks the same question in a new conversation each round. Both times
 * of a round are taken right after each other, so a slow machine weighs on both.
 */
import { chartsOfTest } from '#agent/sending/charts.testing.ts'
import { refreshPolicy } from '#agent/service/agentPolicy.ts'
import { chartOf } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { env } from '#services/config/env.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import type { PanelState } from './PanelState.ts'
import { TurnController } from './TurnController.ts'

const ROUNDS = 30

const services = await TestServices.open()
const { id, token } = await services.register()
adoptCredentials(id, token)
const stored = new Map<string, string>()
Object.assign(env, { OPERATIONS_API_URL: services.pageOrigin })
// These have to be there before the controller is made and opened. A frame is a timer without
// delay here, so the figure holds no waiting for a screen.
Object.assign(globalThis, {
  window: new EventTarget(),
  document: Object.assign(new EventTarget(), { hidden: false }),
  requestAnimationFrame: (run: () => void) => setTimeout(run),
  cancelAnimationFrame: clearTimeout,
  sessionStorage: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  },
})

const context = chartOf(services, 'BTC/USDT')
const controller = new TurnController(chartsOfTest({ captureContext: () => context }))
controller.open()
await refreshPolicy()

const ratios: number[] = []
const wordMs: number[] = []
// Runs 31 times for 30 figures, since round 0 is not counted.
for (let round = 0; round <= ROUNDS; round++) {
  controller.newConversation()
  const readMs = await timeOf(() => refreshPolicy())
  const askedMs = await timeOf(() => {
    controller.setQuestion('How does it stand?')
    controller.submitTurn()
    // A short answer can be complete before its first frame.
    return stateWith(({ answerText, isAnswered }) => answerText !== '' || isAnswered)
  })
  // The rest of the answer is waited for outside the measured time, so that the next round doesn't
  // begin while this one is still pending.
  await stateWith(({ isAnswered, isPending }) => isAnswered && !isPending)
  // The first round loads the tools and warms the compiler up.
  if (round > 0) {
    // A word after 30 ms against a request of 12 ms gives 2.5, which is within the goal of 3.
    ratios.push(askedMs / readMs)
    wordMs.push(askedMs)
  }
}
const name = `Enter up to the first word (${median(wordMs).toFixed(1)} ms), against reading the capabilities`
reportFigure({ name, value: median(ratios), goal: 3, unit: '×' })
controller.dispose()
await services.close()

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const startMs = performance.now()
  await work()
  return performance.now() - startMs
}

function stateWith(holds: (state: PanelState) => boolean): Promise<void> {
  return new Promise((resolve) => {
    // The present state is looked at first, because the subscription tells of later changes only.
    // A state that has already come would be waited for without end.
    if (holds(controller.store.getState())) return resolve()
    const release = controller.store.subscribe((state) => {
      if (!holds(state)) return
      release()
      resolve()
    })
  })
}
