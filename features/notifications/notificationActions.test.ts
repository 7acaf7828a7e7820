import { expect, onTestFinished, test } from 'vitest'
import { startAlerts } from '#features/alerts/startAlerts.ts'
import { publishNotice } from '#local-services/operations/notices/notices.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { setPanelOpen } from './notificationActions.ts'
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
