import { expect, test } from 'vitest'
import { ingestTriggers, useAlertStore } from './AlertStore.ts'

const store = useAlertStore.getState
const hitAt = (triggeredAt: number, more = {}) => ({
  alertId: 'a',
  code: 'AAPL',
  currentValue: 1,
  triggeredAt,
  triggerEventId: `e${triggeredAt}`,
  ...more,
})

test('hits are ordered by time, the newest 500 are kept, and cleared ones do not return', () => {
  const pulled = Array.from({ length: 600 }, (_, index) => hitAt(600 - index))
  ingestTriggers(pulled)
  ingestTriggers(pulled)
  const times = store().notifications.map(({ time }) => time)
  expect([times.length, times[0], times.at(-1)]).toEqual([500, 600, 101])

  store().clearNotifications()
  ingestTriggers([...pulled, hitAt(601)])
  expect(store().notifications).toMatchObject([{ time: 601, read: false }])
})

test('a trigger without an id is the same as one near it, which later takes the id', () => {
  const unnamed = { triggerEventId: undefined }
  ingestTriggers([hitAt(1000, unnamed), hitAt(2000, unnamed), hitAt(900_000, unnamed), hitAt(1500)])
  expect(store().history.map(({ triggerEventId }) => triggerEventId)).toEqual([undefined, 'e1500'])
})

test('only a real change of "enabled" is an intent, and a new value reaches what is uploaded', () => {
  const serverConditions = [{ id: 'c', type: 'price_above', value: 1, enabled: true }]
  store().addAlert({
    id: 'given',
    code: 'aapl',
    value: 1,
    serverConditions,
    timeframe: '60m',
    soundSettings: { volume: 1.7 },
  })
  const { id } = store().alerts[0]!
  store().updateAlert(id, { enabled: true, value: 2 })
  expect(store().alerts[0]).toMatchObject({
    code: 'AAPL',
    timeframe: '1h',
    serverConditions: [{ value: 2 }],
    soundSettings: { volume: 1 },
  })
  expect(store().alerts[0]!.enablementIntent).toBeUndefined()
  store().toggleAlert(id)
  expect(store().alerts[0]).toMatchObject({ enabled: false, enablementIntent: 'user_pause' })
})
