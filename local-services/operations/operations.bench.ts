import { once } from 'node:events'
import { Agent, get, type IncomingMessage } from 'node:http'
import { TestServices } from '#local-services/services.testing.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

const SIGN_INS_AT_ONCE = 10

const services = await TestServices.open()
const { token } = await services.register()
const agent = new Agent({ keepAlive: true })

/** The remote configuration is empty and needs no sign-in, so it is the least that a route can do. */
const compare = (when: string) =>
  compareSpeed({
    name: `users/me against an empty route, ${when}`,
    goal: 2,
    subject: () => read(ROUTES.me),
    baseline: () => read(ROUTES.config),
  })

await compare('idle')

const accounts = await Promise.all(Array.from({ length: SIGN_INS_AT_ONCE }, () => services.register()))
let isMeasuring = true
const signIns = accounts.map(async (account) => {
  while (isMeasuring) await services.signIn(account)
})
await compare('while ten sign-ins hash passwords')
isMeasuring = false
await Promise.all(signIns)
agent.destroy()
await services.close()

/** Node's own client, since the time of `fetch` would hide most of the difference. */
async function read(path: string): Promise<void> {
  const sent = get(services.pageOrigin + path, { agent, headers: { Authorization: `Bearer ${token}` } })
  const [reply] = (await once(sent, 'response')) as [IncomingMessage]
  if (reply.statusCode !== 200) throw new Error(`${path} gave ${reply.statusCode}`)
  await once(reply.resume(), 'end')
}
