// Both services run in this one process, so that whatever ends one ends the other.
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { readSettings } from './readSettings.ts'
import { startServices } from './startServices.ts'

try {
  const services = await startServices(readSettings(process.env))
  for (const signal of ['SIGINT', 'SIGTERM'])
    process.once(signal, () => void services.close().then(() => process.exit()))
  const { pageOrigin, dataOrigin } = services
  const signInLines = await services.offerFirstAccount(pageOrigin)
  console.log([`Open ${pageOrigin} (market data at ${dataOrigin})`, ...signInLines].join('\n'))
} catch (error) {
  console.error(messageOf(error))
  process.exit(1)
}
