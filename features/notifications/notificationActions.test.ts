import { expect, onTestFinished, test } from 'vitest'
import { startAlerts } from '#features/alerts/startAlerts.ts'
import { publishNotice } from '#local-services/operations/notices/notices.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { loadNotifications, remove, setPanelOpen } from './notificationActions.ts'
import { useNotificationStore } from './NotificationStore.ts'

test('a panel that was opened before notices were followed shows its notices', async () => {
  const services = await startTestServices()
  const account = await services.register()
  publishNotice(services.operations, account.id, { title: 'Closed' })
  await openCloudPage(services, account)
  setPanelOpen(true)
  onTestFinished(startAlerts())
  await until(() => useNotificationStore.getState().items.length > 0)
  expect(useNotificationStore.getState()).toMatchObject({ panelOpen: true, items: [{ title: 'Closed' }] })
})

test('whoever turns the page while a notice is deleted stays on the next page', async () => {
  const services = await startTestServices()
  const account = await services.register()
  for (let number = 1; number <= 42; number++) publishNotice(services.operations, account.id, { title: `${number}` })
  await openCloudPage(services, account)
  await loadNotifications()
  const removal = remove(useNotificationStore.getState().items[0]!.id)
  const turn = loadNotifications(2)
  await Promise.all([removal, turn])
  await until(() => !useNotificationStore.getState().loading)
  expect(useNotificationStore.getState()).toMatchObject({ page: 2, total: 41 })
})
