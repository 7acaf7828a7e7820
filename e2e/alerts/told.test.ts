import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { BITCOIN, openAlertsPanel } from './alertsJourney.ts'

test('the lists of alerts tell what is written down of them', async () => {
  const { page, hear, hearChoices } = await openAccustomed(
    'e2e/alerts/told.txt',
    async ({ call }) => {
      const sync = (...alerts: object[]) => call(ROUTES.alertsSync, { alerts })
      await sync(
        ruleOf('reached', 'price_above', { price: 1, operator: 'greater_than', frequency: 'once' }),
        ruleOf('macd', 'indicator_cross', {
          timeframe: '1d',
          crossConfig: { pair: 'macd_dif_dea', direction: 'golden' },
        }),
        ruleOf('paused', 'change_below', { changePercent: 3 }, { enabled: false, symbol: '600519.SH' }),
      )
    },
    { path: BITCOIN },
  )
  const panel = await openAlertsPanel(page)
  await hear('alerts')
  await hearChoices('alerts', panel)
})
