// Both services run in this one process, so that whatever ends one ends the other.
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { readSettings } from './readSettings.ts'
import { startServices } from './startServices.ts'

try {
  const services = await startServices(readSettings(process.env))
  let closing: Promise<void> | undefined
  const close = () => {
    closing ??= services.close().then(() => process.exit())
  }
  // A signal may come again meanwhile. Without its handler it would end the process before the data is in order.
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, close)
  const { pageOrigin, dataOrigin } = services
  const signInLines = await services.offerFirstAccount(pageOrigin)
  console.log([`Open ${pageOrigin} (market data at ${dataOrigin})`, ...signInLines].join('\n'))
} catch (error) {
  console.error(messageOf(error))
  process.exit(1)
}
