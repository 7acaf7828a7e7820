/*
 * Checks that whatever the services confirmed is still there after their data folder has been
 * replaced by a copy. In each round, several writers store things of random kinds until the
 * services are stopped at a random moment; then the folder is swapped, the services start again
 * and the account's data is searched. `confirmed` gathers the names over all rounds and is what
 * the search goes by. The order of stop, end of the writers, copy and start must be kept.
 */
import { randomUUID } from 'node:crypto'
import { cpSync, renameSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { AgentClient, question } from '#local-services/operations/agent/agent.testing.ts'
import type { TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { SKILL_LIMITS, SKILLS_ROOT } from '#packages/core/wire/communitySkills.ts'
import { MIN_QUESTION_DAYS, type DrillSessionView } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES as ROUTES, type UploadedImage } from '#packages/core/wire/operationsRoutes.ts'
import { REVIEW_CANVASES_ROOT } from '#packages/core/wire/reviewCanvases.ts'
import { MAX_WATCHLIST_ENTRIES } from '#packages/core/wire/watchlist.ts'
import { pick } from './routes/malform.ts'
import { trial } from './trial.ts'

const COPIES = 50
/** The first question after each start waits for the code of the agent. */
const MAX_WORK_MS = 4000
/**
 * Also the margin kept below each limit in `storeOne`, since this many calls can be on their way
 * at once.
 */
const WRITERS = 3

interface Writing {
  client: TestClient
  token: string
  /** What is stored of this kind already. */
  things: string[]
  send: <Data>(method: string, path: string, body: object) => Promise<Data>
}

interface Kind {
  /** Resolves once the service has confirmed it, to what the account's data holds from then on: the name, unless another text. */
  store: (name: string, writing: Writing) => Promise<unknown>
  /** No account may have more. */
  limit?: number
}

/**
 * A function and not a constant, so that each write gets ids of its own.
 */
const reviewWrite = () => ({ writeId: randomUUID(), series: randomUUID(), ts: 1 })

const KINDS: Record<string, Kind> = {
  drawings: {
    store: (name, { send }) =>
      send('PUT', `${ROUTES.drawings}/${name}`, { drawings: [{ id: name }], baseUpdatedAt: 0 }),
  },
  'watched instruments': {
    store: (name, { send }) =>
      send('POST', ROUTES.watchlist, { symbol: name, stockName: name, stockMarket: 'SH', stockType: 'stock' }),
    limit: MAX_WATCHLIST_ENTRIES,
  },
  images: {
    async store(name, { client, token }) {
      const form = new FormData()
      form.set('file', new Blob([`GIF89a ${name}`]), 'small.gif')
      // The service's key is returned in place of the name, which stands only inside the file's
      // bytes.
      return (await client.call<UploadedImage>(ROUTES.uploadImage, { token, body: form })).objectKey
    },
  },
  deposits: {
    store: (name, { send }) =>
      send('PUT', `${ROUTES.review}/capital/${randomUUID()}`, {
        ...reviewWrite(),
        entry: { date: '2026-03-02', ts: 1, type: 'deposit', amount: 5, note: name },
      }),
  },
  'notes of reviews': {
    store: (name, { send, things }) =>
      send('PUT', `${ROUTES.review}/days/${dateKeyOfDay(things.length)}/notes/plan`, {
        ...reviewWrite(),
        content: name,
        madeFrom: '',
      }),
  },
  canvases: {
    store: (name, { send }) =>
      send('POST', REVIEW_CANVASES_ROOT, {
        requestId: randomUUID(),
        source: 'draft',
        presetId: null,
        draft: { name, blocks: [] },
      }),
    limit: 50,
  },
  questions: {
    store: (name, { client, token }) =>
      new AgentClient(client, { token, username: '', password: '' }).answer(question({ question: name })),
  },
  projects: {
    store: (name, { send }) => send('POST', `${CHART_AGENT_ROOT}/projects`, { title: name }),
    limit: 100,
  },
  'shared skills': {
    store: (name, { send }) => send('POST', SKILLS_ROOT, { name, text: name }),
    limit: SKILL_LIMITS.skills,
  },
  drills: {
    // The name is not sent at all, so the id given by the service is what is searched for later.
    store: async (_name, { send }) =>
      (await send<DrillSessionView>('POST', `${ROUTES.drills}/sessions`, { questionDays: MIN_QUESTION_DAYS })).id,
  },
}

trial('The data folder is copied after a stop, and the copy takes its place', async ({ random, scaled, figures }) => {
  const services = new ServicesProcess()
  onTestFinished(() => services.close())
  const client = operationsClient(await services.start())
  const account = await client.register()
  /** Whatever the services were still storing when they stopped may be there or not. */
  const confirmed = new Map(Object.keys(KINDS).map((kind) => [kind, [] as string[]]))
  const missing: string[] = []

  for (let copies = 1; copies <= scaled(COPIES); copies++) {
    // Signs in anew in each round, as the services have been restarted since the last one.
    const { token } = await client.signIn(account)
    const isOver = new AbortController()
    const writing = Array.from({ length: WRITERS }, async () => {
      while (!isOver.signal.aborted) {
        const kind = pick(Object.keys(KINDS), random)
        // Any failed call ends the writing for all writers. This is how they learn that the
        // services have stopped; nothing else sets the signal.
        await storeOne(kind, { client, token, things: confirmed.get(kind)! }).catch(() => isOver.abort())
      }
    })
    // Up to 4 seconds: a random 0.25 gives 1000 ms. The stop thus falls at a different point of
    // the work in each round.
    await wait(random() * MAX_WORK_MS)
    // Killed or ended in order, the files hold all that was confirmed.
    await services.stop(copies % 2 === 0 ? 'SIGTERM' : 'SIGKILL')
    // The writers must be done before the services start again. One that hadn't failed yet would
    // otherwise go on writing into the next round with its old token.
    await Promise.all(writing)
    replaceByCopy(services.dataFolder)
    await services.start()
    // Searches for everything since the first round, so a thing lost at copy 3 is listed again for
    // each later copy. The earliest number tells when it went.
    const lost = await findMissing(client, account, confirmed)
    missing.push(...lost.map((thing) => `${thing} (copy ${copies})`))
    // Set in every round, so that a run which breaks off still tells how far it came.
    figures['copies that took the place of their folder'] = copies
  }
  for (const [kind, things] of confirmed) figures[`${kind} stored`] = things.length
  figures['of them missing'] = missing.length
  expect(missing).toEqual([])
})

async function storeOne(kind: string, { client, token, things }: Omit<Writing, 'send'>): Promise<void> {
  const { store, limit = Infinity } = KINDS[kind]!
  // All writers may pass this check before one of them has added its thing. With a limit of 50,
  // the last to pass see 46 and can bring the count to 49. Kinds without a limit go on, since
  // Infinity less 3 is still Infinity.
  if (things.length >= limit - WRITERS) return
  const send: Writing['send'] = (method, path, body) => client.call(path, { token, method, body })
  const name = randomUUID()
  const stored = await store(name, { client, token, things, send })
  // Reached only when the service has answered; a call that fails throws above and leaves no name
  // behind.
  things.push(typeof stored === 'string' ? stored : name)
}

function replaceByCopy(folder: string): void {
  // Needs the services stopped, or files could change during the copying. The old folder must be
  // gone before the renaming, which gives the copy the path that the services start from.
  cpSync(folder, `${folder}-copy`, { recursive: true })
  rmSync(folder, { recursive: true })
  renameSync(`${folder}-copy`, folder)
}

async function findMissing(
  client: TestClient,
  account: TestAccount,
  confirmed: Map<string, string[]>,
): Promise<string[]> {
  const { token } = await client.signIn(account)
  const own = await client.ask(ROUTES.dataExport, { token, method: 'POST' })
  // Shared skills are asked for by a route of their own and joined to the export, so that one
  // search covers both.
  const shared = await client.ask(`${SKILLS_ROOT}/mine`, { token })
  const stored = (await own.text()) + (await shared.text())
  return [...confirmed].flatMap(([kind, things]) =>
    things.filter((thing) => !stored.includes(thing)).map((thing) => `${kind}: ${thing}`),
  )
}
