/*
 * Gives one relay a demand beyond the limit for a window, and reads what reaches a fake desktop
 * bridge.
 */
import { expect, onTestFinished, test } from 'vitest'
import { MAX_QUOTES_PER_WINDOW, type RealtimeWindowSubscription } from '#packages/core/desktop/realtime.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { HostRelay } from './HostRelay.ts'

test('a demand that the host would refuse as too long is shortened, but never by what a chart shows', async () => {
  // Without a signed-in user the relay would disconnect instead of sending a demand.
  adoptCredentials('ada', null)
  const demands: RealtimeWindowSubscription[] = []
  globalThis.desktopBridge = { realtimePollingUpdate: async (demand) => void demands.push(demand) }
  onTestFinished(() => {
    clearInMemoryCredentials()
    globalThis.desktopBridge = undefined
  })
  // These rows fill the limit alone, so the two chart instruments make it two too many. The relay
  // puts those two first and cuts the last two rows.
  const rows = Array.from({ length: MAX_QUOTES_PER_WINDOW }, (_, index) => `row${index}`)
  const relay = new HostRelay()
  relay.updateSubscription({
    instrumentIds: [...rows, 'z-chart', 'z-trades'],
    instrumentIntervals: { 'z-chart': ['1d'] },
    channelInstrumentIds: { trade: ['z-trades'] },
  })
  relay.start()
  await expect.poll(() => demands.length).toBeGreaterThan(0)
  expect(demands[0]!.quoteInstrumentIds).toHaveLength(MAX_QUOTES_PER_WINDOW)
  expect(demands[0]!.quoteInstrumentIds).toEqual(expect.arrayContaining(['z-chart', 'z-trades', 'row0']))
})
