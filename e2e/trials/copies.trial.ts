import { cpSync, renameSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import type { TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import { OPERATIONS_ROUTES as ROUTES, type UploadedImage } from '#packages/core/wire/operationsRoutes.ts'
import type { DrawingDocuments } from '#packages/core/wire/storeSync.ts'
import { MAX_WATCHLIST_ENTRIES, type WatchlistItem } from '#packages/core/wire/watchlist.ts'
import { trial } from './trial.ts'

const COPIES = 50
const MAX_WORK_MS = 2000
const WRITERS = 3

/** What the services have confirmed. Whatever they were still storing when they stopped may be there or not. */
interface Confirmed {
  drawings: string[]
  symbols: string[]
  images: string[]
}

trial('The data folder is copied after a stop, and the copy takes its place', async ({ random, scaled, figures }) => {
  const services = new ServicesProcess()
  onTestFinished(() => services.close())
  const client = operationsClient(await services.start())
  const account = await client.register()
  const confirmed: Confirmed = { drawings: [], symbols: [], images: [] }
  const missing: string[] = []

  for (let copies = 1; copies <= scaled(COPIES); copies++) {
    const { token } = await client.signIn(account)
    const isOver = new AbortController()
    const writing = Array.from({ length: WRITERS }, async (_, writer) => {
      for (let count = 0; !isOver.signal.aborted; count++) {
        await store(client, token, `${copies}-${writer}-${count}`, confirmed).catch(() => isOver.abort())
      }
    })
    await wait(random() * MAX_WORK_MS)
    await services.stop('SIGTERM')
    await Promise.all(writing)
    replaceByCopy(services.dataFolder)
    await services.start()
    const lost = await findMissing(client, account, confirmed)
    missing.push(...lost.map((thing) => `${thing} (copy ${copies})`))
    figures['copies that took the place of their folder'] = copies
  }
  for (const [kind, things] of Object.entries(confirmed)) figures[`${kind} stored`] = things.length
  figures['of them missing'] = missing.length
  expect(missing).toEqual([])
})

async function store(client: TestClient, token: string, name: string, confirmed: Confirmed): Promise<void> {
  const drawings = { drawings: [{ id: name }], baseUpdatedAt: 0 }
  await client.call(`${ROUTES.drawings}/${name}`, { token, method: 'PUT', body: drawings })
  confirmed.drawings.push(name)
  const entry = { symbol: name, stockName: name, stockMarket: 'SH', stockType: 'stock' }
  if (confirmed.symbols.length < MAX_WATCHLIST_ENTRIES - WRITERS) {
    await client.call(ROUTES.watchlist, { token, body: entry })
    confirmed.symbols.push(name)
  }
  const form = new FormData()
  form.set('file', new Blob([`GIF89a ${name}`]), 'small.gif')
  const { objectKey } = await client.call<UploadedImage>(ROUTES.uploadImage, { token, body: form })
  confirmed.images.push(objectKey)
}

function replaceByCopy(folder: string): void {
  cpSync(folder, `${folder}-copy`, { recursive: true })
  rmSync(folder, { recursive: true })
  renameSync(`${folder}-copy`, folder)
}

async function findMissing(client: TestClient, account: TestAccount, confirmed: Confirmed): Promise<string[]> {
  const { token } = await client.signIn(account)
  const { drawingsMap } = await client.call<DrawingDocuments<{ id: string }>>(ROUTES.drawings, { token })
  const symbols = (await client.call<WatchlistItem[]>(ROUTES.watchlist, { token })).map(({ symbol }) => symbol)
  const { images } = await client.call<{ images: { key: string }[] }>(ROUTES.dataExport, { token, method: 'POST' })
  const imageNames = images.map(({ key }) => key)
  return [
    ...confirmed.drawings.filter((name) => drawingsMap[name]?.[0]?.id !== name),
    ...confirmed.symbols.filter((name) => !symbols.includes(name)),
    ...confirmed.images.filter((name) => !imageNames.includes(name)),
  ]
}
