/*
 * Drives the alert and notification routes through running services, with a clock that moves only
 * when told to. Each test opens its own services and account, uploads rules and then checks the
 * answer or reads the lists back. The versions expected along the way depend on the calls before
 * them, so the steps within a test can't be reordered. Rules at a price of a million stay
 * unmatched, while rules above 1 hit as soon as they are checked.
 */
import { expect, test } from 'vitest'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { AlertRuleVersion, CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { toPushedNotification, type NotificationPage } from '#packages/core/wire/notifications.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openAlerts, ruleOf, START_MS } from './alerts.testing.ts'

const at = (price: number, more = {}) => ruleOf('a', 'price_above', { price }, more)
/**
 * Met by the first check after the upload. With `once`, that hit also switches the rule off, so it
 * is stored with `enabled: false` and a count of 1.
 */
const hitting = (clientId: string) =>
  ruleOf(clientId, 'price_above', { price: 1, operator: 'greater_than', frequency: 'once' })

test('an outdated copy changes nothing, other content on it is a conflict, and a deletion lasts', async () => {
  const { sync, rules } = await openAlerts()
  await sync([at(1e6)])
  // Names version 1 as its base, so it is taken as an edit and makes version 2.
  await sync([at(2e6, { ruleVersion: 1 })])
  // The content is that of version 1, so the upload counts as a late copy and not as an edit. The
  // 3e6 below was never stored, so it has to be reported.
  expect(await sync([at(1e6)])).toMatchObject({ conflictClientIds: [], data: [{ ruleVersion: 2 }] })
  expect(await sync([at(3e6)])).toMatchObject({ conflictClientIds: ['a'], data: [{ ruleVersion: 2 }] })

  await sync([], ['a'])
  // Even a copy that names the latest version does not bring the rule back.
  expect(await sync([at(4e6, { ruleVersion: 2 })])).toMatchObject({ deletedClientIds: ['a'], data: [] })
  expect(await rules('?deleted=1')).toMatchObject([{ status: 'deleted' }])
})

test('a device that was away does not re-arm a rule that has fired', async () => {
  const { sync, jumpTo } = await openAlerts()
  await sync([hitting('a')])
  // The device still sends `enabled: true`, but without an intent to resume. The version stays 1,
  // because a hit does not change the content.
  expect((await sync([hitting('a')])).data).toMatchObject([{ enabled: false, triggerCount: 1, ruleVersion: 1 }])
  await jumpTo(START_MS + TICK_MS)
  const resumed = await sync([at(1e6, { enablementIntent: 'user_resume' })])
  expect(resumed.data).toMatchObject([{ enabled: true, lastEvaluationStatus: 'ready_unmatched' }])
})

test("bad rules are named and the others stored, up to an account's limit", async () => {
  const { sync, services } = await openAlerts()
  // This handle belongs to a second account, so the first one can't use it in a rule.
  const { token } = await services.register()
  const { handle } = await services.call<{ handle: string }>(ROUTES.alertSecrets, { token, body: { secret: 's' } })
  const bad = [
    ruleOf('nan', 'price_above', { price: NaN }),
    ruleOf('period', 'indicator', { indicatorType: 'RSI', indicatorParams: { period: 1e9 }, threshold: 1 }),
    ruleOf('six', 'price_above', { conditions: Array(6).fill({ type: 'price_above', value: 1 }) }),
    at(1, { clientId: 'symbol', symbol: 'NOTHING' }),
    at(1, { clientId: 'handle', webhookEnabled: true, webhookUrl: 'https://a.example', webhookSecret: handle }),
  ]
  // Indexes 0 to 499 fill the account and `r500` is one too many. The five bad rules take up no
  // room.
  const good = Array.from({ length: 501 }, (_, index) => at(1e6, { clientId: `r${index}` }))
  const { rejected, count } = await sync([...bad, ...good])
  expect(rejected!.map(({ clientId }) => clientId)).toEqual(['nan', 'period', 'six', 'symbol', 'handle', 'r500'])
  expect(count).toBe(500)
})

test('a pause is no version, a restored one is, and only the owner at the present version may ask', async () => {
  const { sync, call, services, account, rules } = await openAlerts()
  await sync([at(1e6)])
  // An upload that names no version is accepted while the rule is at version 1, so this one makes
  // version 2.
  const path = `${ROUTES.alerts}/${(await sync([at(2e6)])).data[0]!.id}`
  const paused = await call<CloudAlertRule>(path, { ruleVersion: 2, enabled: false }, 'PATCH')
  expect(paused).toMatchObject({ ruleVersion: 2, status: 'stopped', statusReason: 'manual' })

  // Version 2 is still the present one after the pause. The old content comes back as version 3,
  // and versions 1 and 2 stay in the history.
  expect(await call(`${path}/snapshots/1/activate`, { ruleVersion: 2 })).toMatchObject({ version: 3 })
  expect((await rules())[0]!.ruleSnapshot!.legacy!.params).toMatchObject({ price: 1e6 })
  expect((await call<AlertRuleVersion[]>(`${path}/snapshots`)).map(({ version }) => version)).toEqual([3, 2, 1])

  // Version 2 is out of date by now, which the owner is told. Another account gets the same answer
  // as for a rule that doesn't exist.
  const patch = (token: string) => services.outcome(path, { token, method: 'PATCH', body: { ruleVersion: 2 } })
  expect(await patch(account.token)).toBe('409 ALERT_CONFLICT')
  expect(await patch((await services.register()).token)).toBe('404 NOT_FOUND')
})

test('a notice is the item that a page builds from its event, and its calls can be repeated', async () => {
  const { sync, call, services, account } = await openAlerts()
  await sync(['a', 'b', 'c'].map(hitting))
  const page = () => call<NotificationPage>(`${ROUTES.notifications}?pageSize=2`)
  const { items, pagination } = await page()
  const pushed = services.operations.events.readAfter(account.id, 0, 10).at(-1)!
  expect(items[0]).toEqual({ ...toPushedNotification(JSON.parse(pushed.payload)), read: false, readAt: null })
  expect(pagination).toEqual({ total: 3, page: 1, totalPages: 2 })

  // One of the three notices is read and one deleted, both twice. That leaves one unread, and
  // clearing the read ones removes exactly one more.
  for (let round = 0; round < 2; round++) {
    await call(`${ROUTES.notifications}/${items[0]!.id}/read`, undefined, 'POST')
    await call(`${ROUTES.notifications}/${items[1]!.id}`, undefined, 'DELETE')
  }
  expect(await call(`${ROUTES.notifications}/unread-count`)).toEqual({ count: 1 })
  expect(await call(`${ROUTES.notifications}/read`, undefined, 'DELETE')).toEqual({ count: 1 })
  expect((await page()).items).toMatchObject([{ title: 'a' }])
})

test('two long uploads at once create each rule once', async () => {
  const { sync, rules } = await openAlerts()
  const many = Array.from({ length: 200 }, (_, index) => at(1e6, { clientId: `r${index}` }))
  // The reversed copy starts at the other end, so uploads that ran side by side would each find
  // rules missing that the other is about to create.
  await Promise.all([sync(many), sync(many.toReversed())])
  expect(await rules()).toHaveLength(200)
})
