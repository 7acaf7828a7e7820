// Both services run in this one process, so that whatever ends one ends the other.
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { readSettings } from './readSettings.ts'
import { startServices } from './startServices.ts'

const TEST_IDENTITIES =
  'KESTRUNE_TEST_IDENTITIES is 1: anybody at this machine can sign in as any of the test identities.'

// Whoever closes the log's reader, as in "npm start | head", ends no services. Else the next line that is logged would.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

try {
  const settings = readSettings(process.env)
  const services = await startServices(settings)
  let closing: Promise<void> | undefined
  const close = () => {
    closing ??= services.close().then(() => process.exit())
  }
  // A signal may come again meanwhile. Without its handler it would end the process before the data is in order.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, close)
  // Windows has no signal that a process could hear. There the desktop program cuts its channel instead.
  process.on('disconnect', close)
  const { pageOrigin, dataOrigin } = services
  const signInLines = await services.offerFirstAccount(pageOrigin)
  console.log(
    [
      `Open ${pageOrigin} (market data at ${dataOrigin})`,
      ...signInLines,
      ...(settings.signInMethods.wechat ? [TEST_IDENTITIES] : []),
    ].join('\n'),
  )
  // The channel may have been cut while the services were starting, when nobody heard it.
  if (process.connected === false) close()
} catch (error) {
  console.error(messageOf(error))
  process.exit(1)
}
