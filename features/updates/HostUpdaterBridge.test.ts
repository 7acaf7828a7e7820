/*
 * Drives a HostUpdaterBridge against a faked desktop and checks what it announces, when it
 * installs and which state follows which. The bridge tests share one helper. They play the
 * updater's messages into the listener that the bridge registered, then look at the notices, the
 * host's mocks or the store. The table at the end needs no bridge, because the step from one state
 * to the next is a pure function.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { UpdaterStatus } from '#packages/core/desktop/updater.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { UpgradeAvailableDetail } from '#services/updates/upgradeEvents.ts'
import { HostUpdaterBridge, nextUpdateState, type UpdateState } from './HostUpdaterBridge.ts'

const available = (version: string, more = {}): UpdaterStatus => ({
  type: 'available',
  data: { version, releaseDate: '', ...more },
})
const downloaded = (version: string): UpdaterStatus => ({
  type: 'downloaded',
  data: { version, releaseDate: '', percent: 100 },
})
const failed = (message: string, code?: 'INSTALL_FAILED'): UpdaterStatus => ({
  type: 'error',
  data: { message, ...(code && { code }) },
})

/**
 * The fake desktop must stand before start, which subscribes to nothing without onUpdaterStatus
 * and checkForUpdates. It has no getUpdateInfo, so start itself asks for no check and the tests
 * count only those they cause.
 */
function openBridge({ reply }: { reply?: unknown } = {}) {
  vi.stubGlobal('navigator', { userAgent: 'KestruneDesktop/1' })
  let tell!: (status: UpdaterStatus) => void
  const host = { checkForUpdates: vi.fn(async () => reply), installUpdate: vi.fn(async () => {}) }
  globalThis.desktopBridge = { ...host, onUpdaterStatus: (listener) => ((tell = listener), () => {}) }
  const bridge = new HostUpdaterBridge()
  bridge.start()
  const notices: Partial<UpgradeAvailableDetail>[] = []
  const stop = eventBus.on('app:upgrade-available', (detail) => notices.push(detail))
  onTestFinished(() => {
    stop()
    bridge.stop()
    globalThis.desktopBridge = undefined
    vi.unstubAllGlobals()
  })
  return { bridge, host, notices, tell }
}

test('a finished download is announced once, as forced when a detector has said so', () => {
  const { notices, tell, host } = openBridge()
  eventBus.emit('app:upgrade-available', { newVersion: '4.0', source: 'poll', forced: true, forcedReason: 'Old.' })
  expect(host.checkForUpdates).toHaveBeenCalledOnce()
  for (const status of [available('4.0'), downloaded('4.0'), available('4.0'), downloaded('4.0')]) tell(status)
  // The first notice is the test's own. The repeated messages for 4.0 leave the downloaded state
  // as it is, so they add no second one.
  expect(notices.slice(1)).toEqual([
    expect.objectContaining({ newVersion: '4.0', readyToInstall: true, forced: true, forcedReason: 'Old.' }),
  ])
  eventBus.emit('app:upgrade-available', { newVersion: '4.0', source: 'poll' })
  expect(host.checkForUpdates).toHaveBeenCalledOnce()
})

test('an update is installed when its download ends, and nothing happens without one', async () => {
  const { bridge, host, tell } = openBridge()
  expect(await bridge.applyUpdate()).toBe(false)
  tell(available('4.0'))
  // The download ends before applyUpdate gets to its wait, which therefore has to look at the
  // present state and not only at later changes.
  const applied = bridge.applyUpdate()
  tell(downloaded('4.0'))
  expect(await applied).toBe(true)
  expect(host.installUpdate).toHaveBeenCalledOnce()
})

// An empty reply would end the check as latest. Only the error in the reply makes the difference.
test('a check that never reached the updater has failed', async () => {
  const { bridge } = openBridge({ reply: { error: 'No handler registered' } })
  await bridge.check()
  expect(bridge.store.getState().status).toBe('error')
})

// A finished 4.0 outlasts a new check and a failed connection. It gives way to 4.1, whose download
// starts at 0 percent, and to a failed installation.
test.each<{ from: UpdateState; status: UpdaterStatus; to: Partial<UpdateState> }>([
  {
    from: { status: 'idle' },
    status: available('4.0', { noDownload: true }),
    to: { status: 'manual', version: '4.0' },
  },
  { from: { status: 'downloaded', version: '4.0' }, status: { type: 'checking' }, to: { status: 'downloaded' } },
  { from: { status: 'downloaded', version: '4.0' }, status: available('4.1'), to: { status: 'downloading' } },
  { from: { status: 'downloaded', version: '4.0' }, status: failed('offline'), to: { status: 'downloaded' } },
  { from: { status: 'downloaded', version: '4.0' }, status: failed('x', 'INSTALL_FAILED'), to: { status: 'error' } },
  { from: { status: 'checking' }, status: { type: 'not-available' }, to: { status: 'latest' } },
])('$from.status and $status.type make $to.status', ({ from, status, to }) => {
  expect(nextUpdateState(from, status)).toMatchObject(to)
})
