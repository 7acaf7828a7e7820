import { mkdirSync } from 'node:fs'
import { acceptDevelopmentToken } from './data/access/tokens.ts'
import { createDataService } from './data/createDataService.ts'
import type { Faults } from './data/faults/Faults.ts'
import { serveOnLoopback } from './http/serveOnLoopback.ts'
import { MarketClock } from './market/MarketClock.ts'
import { SimulatedMarket } from './market/SimulatedMarket.ts'
import { createOperationsService } from './operations/createOperationsService.ts'
import { PORT_SETTINGS, type Settings } from './readSettings.ts'

export interface RunningServices {
  pageOrigin: string
  dataOrigin: string
  /** For tests: the markets' time, and what is to go wrong in the data service. */
  clock: MarketClock
  faults: Faults
  close(): Promise<void>
}

/** Starts both services or neither. */
export async function startServices(settings: Settings): Promise<RunningServices> {
  mkdirSync(settings.dataFolder, { recursive: true })
  const isPagePort = (port: number): boolean => port === page.port || port === settings.devPort

  const operations = createOperationsService({ pageFolder: settings.pageFolder, isPagePort })
  const page = await serveOnLoopback(operations.fetch, {
    port: settings.pagePort,
    settingName: PORT_SETTINGS.pagePort.name,
  })
  const clock = new MarketClock()
  const dataService = createDataService({
    market: new SimulatedMarket(),
    clock,
    checkToken: acceptDevelopmentToken(settings.developmentToken),
    isPagePort,
    hasFaultRoute: settings.hasFaultRoute,
  })
  try {
    const data = await serveOnLoopback(dataService.fetch, {
      port: settings.dataPort,
      settingName: PORT_SETTINGS.dataPort.name,
    })
    return {
      pageOrigin: page.origin,
      dataOrigin: data.origin,
      clock,
      faults: dataService.faults,
      async close() {
        dataService.dispose()
        await Promise.all([page.close(), data.close()])
      },
    }
  } catch (error) {
    dataService.dispose()
    await page.close()
    throw error
  }
}
