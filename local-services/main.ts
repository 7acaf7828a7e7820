// Both services run in this one process, so that whatever ends one ends the other.
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { readSettings } from './readSettings.ts'
import { startServices } from './startServices.ts'

try {
  const services = await startServices(readSettings(process.env))
  for (const signal of ['SIGINT', 'SIGTERM'])
    process.once(signal, () => void services.close().then(() => process.exit()))
  console.log(`Open ${services.pageOrigin} (market data at ${services.dataOrigin})`)
} catch (error) {
  console.error(messageOf(error))
  process.exit(1)
}
