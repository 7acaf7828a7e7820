// Loaded ahead of the services in a journey's own process. It moves their time by an offset that the journey sends.
import { Server } from 'node:http'

const realNow = Date.now
let offsetMs = Number(process.env['JOURNEY_TIME_OFFSET_MS'])
// `npm run flaky` lets the clock stand still for so long at a time.
const stepMs = Number(process.env['VITE_TESTS_STEP_MS'] ?? 1)

Date.now = () => Math.floor((realNow() + offsetMs) / stepMs) * stepMs
process.on('message', (message) => {
  offsetMs = Number(message)
  process.send?.('shifted')
})
// The services must not outlive a test run that was killed.
process.on('disconnect', () => process.exit())

// `npm run flaky` lets each answer come up to so much later, and so in any order.
const answerDelayMs = Number(process.env['KESTRUNE_ANSWER_DELAY_MS'] ?? 0)
if (answerDelayMs > 0) {
  /** @type {(this: Server, event: string, ...values: unknown[]) => boolean} */
  const emit = Reflect.get(Server.prototype, 'emit')
  Object.assign(Server.prototype, {
    /** @this {Server} */
    emit(/** @type {string} */ event, /** @type {unknown[]} */ ...values) {
      if (event !== 'request') return emit.call(this, event, ...values)
      setTimeout(() => emit.call(this, event, ...values), answerDelayMs * Math.random())
      return true
    },
  })
}
