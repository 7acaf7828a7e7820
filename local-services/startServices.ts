import type { Hono } from 'hono'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createDataService } from './data/createDataService.ts'
import type { Faults } from './data/faults/Faults.ts'
import { serveOnLoopback, type LoopbackServer } from './http/serveOnLoopback.ts'
import { MarketClock } from './market/MarketClock.ts'
import { SimulatedMarket } from './market/SimulatedMarket.ts'
import { offerFirstAccount } from './operations/accounts/firstAccount.ts'
import type { IdentityKeys } from './operations/accounts/identities/socialRoutes.ts'
import type { Answerer } from './operations/agent/answerer/Answering.ts'
import type { WebhookNetwork } from './operations/alerts/delivery/postAlertWebhook.ts'
import { createOperationsService } from './operations/createOperationsService.ts'
import { Operations, type Deliver } from './operations/Operations.ts'
import { isDiskFull, isRefused } from './operations/storage/Database.ts'
import { lockFolder } from './operations/storage/FolderLock.ts'
import { PORT_SETTINGS, type Settings } from './readSettings.ts'

export interface RunningServices {
  pageOrigin: string
  dataOrigin: string
  /** Returns the lines that say how to sign in at a page. The first call ever creates the first account. */
  offerFirstAccount(pageOrigin: string): Promise<string[]>
  /** For tests: what the operations service stores, the markets' time, and what is to go wrong in the data service. */
  operations: Operations
  clock: MarketClock
  faults: Faults
  /** The routes of both services, for the trial that calls every one. The lists include the middleware. */
  routes: Record<'operations' | 'data', Hono['routes']>
  close(): Promise<void>
}

/** What a test may replace. */
export interface Surroundings {
  deliver?: Deliver
  /** The time of the operations service. */
  now?: () => number
  clock?: MarketClock
  market?: SimulatedMarket
  webhookNetwork?: WebhookNetwork
  answerer?: Answerer
  identityKeys?: IdentityKeys
}

const OTHER_PORTS = {
  pagePort: `Or choose another port with ${PORT_SETTINGS.pagePort.name}.`,
  dataPort: `Another port, chosen with ${PORT_SETTINGS.dataPort.name}, serves the desktop window only.`,
}

/** Starts both services or neither. */
export async function startServices(settings: Settings, surroundings: Surroundings = {}): Promise<RunningServices> {
  const { deliver = printCode, now = () => Date.now(), webhookNetwork, answerer, identityKeys } = surroundings
  const { clock = new MarketClock(), market = new SimulatedMarket() } = surroundings
  const servers: LoopbackServer[] = []
  const lock = new Slot()
  const isPagePort = (port: number) => port === servers[0]?.port || port === settings.devPort

  const { dataFolder, model, signInMethods } = settings
  const own = { dataFolder, model, signInMethods, deliver, now, webhookNetwork, answerer, identityKeys }
  const operations = openIn(dataFolder, () => new Operations({ ...own, market, clock }))
  const operationsService = createOperationsService(operations, { pageFolder: settings.pageFolder, isPagePort })
  const dataService = createDataService({
    market,
    clock,
    checkToken: (token) => operations.sessions.findUserId(token),
    isPagePort,
    hasFaultRoute: settings.hasFaultRoute,
  })
  const serve = async (handle: typeof dataService.fetch, setting: 'pagePort' | 'dataPort') => {
    const server = await serveOnLoopback(handle, { port: settings[setting], otherPorts: OTHER_PORTS[setting] })
    servers.push(server)
    return server.origin
  }
  const close = async () => {
    dataService.dispose()
    await Promise.all(servers.splice(0).map((server) => server.close()))
    operations.dispose()
    lock.dispose()
  }

  try {
    const pageOrigin = await serve(operationsService.fetch, 'pagePort')
    const dataOrigin = await serve(dataService.fetch, 'dataPort')
    // Only now, since a second start on the same data must not deliver anything twice.
    lock.set(openIn(dataFolder, () => lockFolder(dataFolder)))
    operations.alerts.start()
    operations.agent.start()
    operations.drills.closings.start()
    return {
      pageOrigin,
      dataOrigin,
      offerFirstAccount: (origin) => offerFirstAccount(operations, origin),
      operations,
      clock,
      faults: dataService.faults,
      routes: { operations: operationsService.routes, data: dataService.routes },
      close,
    }
  } catch (error) {
    await close()
    throw error
  }
}

/** Says what to do about a data folder that can't be used. A port can be refused too, and is another matter. */
function openIn<Opened>(folder: string, open: () => Opened): Opened {
  try {
    return open()
  } catch (error) {
    const remedy = isDiskFull(error)
      ? `The disk with ${folder} is full. Make room there`
      : isRefused(error)
        ? `${folder} can't be written. Give the user who starts the services the right to change it`
        : undefined
    if (!remedy) throw error
    throw new Error(`${remedy}, or set KESTRUNE_DATA_DIR to another folder.`, { cause: error })
  }
}

/** This machine sends neither text messages nor e-mail, so the console is the only place where a code appears. */
const printCode: Deliver = ({ target, purpose, code }) => {
  console.log(`Verification code for ${target} (${purpose}): ${code}`)
}
