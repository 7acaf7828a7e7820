import { mkdirSync } from 'node:fs'
import { createDataService } from './data/createDataService.ts'
import { serveOnLoopback } from './http/serveOnLoopback.ts'
import { createOperationsService } from './operations/createOperationsService.ts'
import { PORT_SETTINGS, type Settings } from './readSettings.ts'

export interface RunningServices {
  pageOrigin: string
  dataOrigin: string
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
  try {
    const data = await serveOnLoopback(createDataService({ isPagePort }).fetch, {
      port: settings.dataPort,
      settingName: PORT_SETTINGS.dataPort.name,
    })
    return {
      pageOrigin: page.origin,
      dataOrigin: data.origin,
      async close() {
        await Promise.all([page.close(), data.close()])
      },
    }
  } catch (error) {
    await page.close()
    throw error
  }
}
