/*
 * Runs the desktop bridge on a mocked link and checks what crosses it in either direction.
 * openBridge builds a fresh link and bridge with a silenced console.warn, and a test then makes
 * the link reject or throw where it needs a failure. Covered are the members each role gets, the
 * error records, the fallback of the window controls, the packing of an argument and the release
 * of a listener.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { HostBridge } from '#packages/core/desktop/HostBridge.ts'
import { createDesktopBridge } from './createDesktopBridge.ts'

/**
 * Has to be called inside a running test, because onTestFinished ties the restoring of
 * console.warn to that test.
 */
function openBridge(...args: string[]) {
  const listeners = new Set<(...values: unknown[]) => void>()
  const link = {
    args,
    invoke: vi.fn((_channel: string, ..._values: unknown[]): Promise<unknown> => Promise.resolve(true)),
    send: vi.fn((_channel: string, ..._values: unknown[]) => {}),
    // The channel is ignored, so tell reaches each registered listener whatever it listens to.
    on: (_channel: string, listener: (...values: unknown[]) => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const tell = (...values: unknown[]) => listeners.forEach((listener) => listener(...values))
  return { link, warn, tell, bridge: createDesktopBridge(link) }
}

/**
 * Only onChartWatchlistEdit and chartWatchlistSnapshot have a role in the bridge's table. The
 * others are withheld from a chart window by the channel rules alone.
 */
const MAIN_ONLY: (keyof HostBridge)[] = [
  'gpuAccelerationSet',
  'storeSet',
  'storeDelete',
  'storeClear',
  'authSessionGet',
  'getInstallSource',
  'installUpdate',
  'openWechatLoginPopup',
  'chartWindowOpen',
  'onChartWatchlistEdit',
  'chartWatchlistSnapshot',
  'realtimeReset',
]
const CHART_ONLY: (keyof HostBridge)[] = [
  'chartWindowInit',
  'chartWindowReportView',
  'chartWindowSetPinned',
  'chartWindowDock',
  'chartWindowDrawingsReport',
  'chartWatchlistEdit',
  'onChartWatchlistSnapshot',
]

test.each([
  { role: 'main', has: MAIN_ONLY, lacks: CHART_ONLY },
  { role: 'chart', has: CHART_ONLY, lacks: MAIN_ONLY },
])('the $role window has its own members and those of both', ({ role, has, lacks }) => {
  const { bridge } = openBridge(`--ks-window-role=${role}`)
  const missing = [...has, 'storeGet', 'storeKeys', 'onMaximizeChange'].filter((name) => !(name in bridge))
  expect({ role: bridge.capabilityRole, missing, extra: lacks.filter((name) => name in bridge) }).toEqual({
    role,
    missing: [],
    extra: [],
  })
})

test('a failed request resolves with an error record and is logged without its values', async () => {
  const { bridge, link, warn } = openBridge()
  link.invoke.mockRejectedValue(new Error('no handler'))
  expect(await bridge.storeSet!('currentSymbol', 'secret')).toEqual({ error: 'no handler' })
  expect(warn.mock.calls).toEqual([['[IPC Error] store:set: no handler']])
})

test('a window control goes out as a message when its request fails', async () => {
  const { bridge, link } = openBridge()
  link.invoke.mockRejectedValue(new Error('no handler'))
  // The request was rejected, so this true can only come from the message sent after it.
  expect(await bridge.minimizeWindow!()).toBe(true)
  expect(link.send.mock.calls).toEqual([['window:minimize']])

  link.send.mockImplementation(() => {
    throw new Error('gone')
  })
  expect(await bridge.minimizeWindow!()).toEqual({ error: 'gone' })
})

test('the GPU choice travels as a record', async () => {
  const { bridge, link } = openBridge()
  await bridge.gpuAccelerationSet!(false)
  expect(link.invoke.mock.calls).toEqual([['gpu-acceleration:set', { enabled: false }]])
})

test('a listener hears until it is released', () => {
  const { bridge, tell } = openBridge()
  const heard = vi.fn()
  const release = bridge.onMaximizeChange!(heard)
  tell(true)
  // Releasing twice has to be harmless, as the second call finds nothing left to remove.
  release()
  release()
  tell(false)
  expect(heard.mock.calls).toEqual([[true]])
})
