/*
 * Runs the notification actions against local test services and checks what the stores hold
 * afterwards. The cases turn on order: a panel opened before alerts start, a page turned during a
 * deletion, and a hit read from either side. Some actions start further reads without returning
 * them, so the tests also wait for the store to reach a state.
 */
import { expect, onTestFinished, test } from 'vitest'
import { ingestLedgerEvents, useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { startAlerts } from '#features/alerts/startAlerts.ts'
import { openAlerts, ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { publishNotice } from '#local-services/operations/notices/notices.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import {
  loadNotifications,
  markHitRead,
  markRead,
  refreshUnreadCount,
  remove,
  setPanelOpen,
} from './notificationActions.ts'
import { useNotificationStore } from './NotificationStore.ts'

test('a panel that was opened before notices were followed shows its notices', async () => {
  const services = await startTestServices()
  const account = await services.register()
  publishNotice(services.operations, account.id, { title: 'Closed' })
  await openCloudPage(services, account)
  setPanelOpen(true)
  onTestFinished(startAlerts())
  await until(() => useNotificationStore.getState().items.length > 0)
  // An account reset puts the store back to its initial state but has to carry `panelOpen` over.
  expect(useNotificationStore.getState()).toMatchObject({ panelOpen: true, items: [{ title: 'Closed' }] })
})

test('whoever turns the page while a notice is deleted stays on the next page', async () => {
  const services = await startTestServices()
  const account = await services.register()
  // At 20 to a page, 42 notices make three pages. After the deletion 41 are left, so page 2 is
  // still full and not the last.
  for (let number = 1; number <= 42; number++) publishNotice(services.operations, account.id, { title: `${number}` })
  await openCloudPage(services, account)
  await loadNotifications()
  const removal = remove(useNotificationStore.getState().items[0]!.id)
  // Started before the deletion has ended. The reload after the deletion then has to follow
  // `askedPage`, which is 2, and not the page still shown.
  const turn = loadNotifications(2)
  await Promise.all([removal, turn])
  await until(() => !useNotificationStore.getState().loading)
  expect(useNotificationStore.getState()).toMatchObject({ page: 2, total: 41 })
})

test('a hit that was read under the bell is read among the alerts, and the other way round', async () => {
  const { services, account, sync, hits } = await openAlerts()
  await openCloudPage(services, account)
  const rule = { price: 1, operator: 'greater_than', frequency: 'once' }
  await sync([ruleOf('a', 'price_above', rule), ruleOf('b', 'price_above', rule)])
  const ids = (await hits()).map(({ id }) => id)
  ingestLedgerEvents(await hits())
  const unreadAlerts = () => useAlertStore.getState().notifications.flatMap(({ id, read }) => (read ? [] : id))
  const unreadNotices = () => useNotificationStore.getState().unreadCount
  await refreshUnreadCount()
  expect({ alerts: unreadAlerts().toSorted(), notices: unreadNotices() }).toEqual({
    alerts: ids.toSorted(),
    notices: 2,
  })

  // The bell has not been opened, so the page holds none of its notices.
  await markHitRead(ids[0]!)
  // No held notice matched, so the hit's own id was sent, and the recount that follows is not
  // awaited.
  await until(() => unreadNotices() === 1)
  await loadNotifications()
  const notice = useNotificationStore.getState().items.find(({ read }) => !read)!
  // The opposite direction: storing the read notice passes its `triggerEventId` on to the alert
  // store.
  await markRead(notice.id)
  expect({ alerts: unreadAlerts(), notices: unreadNotices() }).toEqual({ alerts: [], notices: 0 })
})
