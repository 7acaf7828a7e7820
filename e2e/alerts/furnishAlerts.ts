// The alerts of somebody who has used them for a week: one in every state, with hits, versions and failed deliveries.
import { expect } from 'vitest'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { Call } from '#e2e/workbench/openAccustomed.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { CloudAlertPayload, CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** Prices stand still over lunch, so that a hit at once has the same reading however slow the machine is. */
const MONDAY_LUNCH_MS = Date.parse('2026-03-02T12:00:00+08:00')
/**
 * By this hour the exchanges in Shanghai and Shenzhen have closed, so the candle of the last day
 * is complete.
 */
const FRIDAY_EVENING_MS = Date.parse('2026-03-06T20:00:00+08:00')

const SHARE = { symbol: '600519.SH' }
/**
 * The condition holds as soon as the price is above the level, with no crossing needed, and the
 * rule fires a single time.
 */
const AT_ONCE = { operator: 'greater_than', frequency: 'once' }
/** It buys on one day and sells on the next. */
const TURNS = `//@version=5
strategy("Turns")
if dayofmonth % 2 == 0
    strategy.entry("Long", strategy.long)
else
    strategy.close("Long")`

/**
 * The week runs in four moves of the clock: Monday noon, Tuesday noon, Thursday noon and Friday
 * evening. Rules are sent between the moves, so that hits and versions fall on different days. The
 * clock only goes forward, and the order of the moves is part of the result.
 */
export async function furnishAlerts({ stage, call }: { stage: OwnStage; call: Call }): Promise<void> {
  const sync = (...alerts: CloudAlertPayload[]) => call(ROUTES.alertsSync, { alerts })
  // The list is fetched anew each time, because the service may have changed the rules since. An
  // unknown clientId is not caught here and fails when its id is read.
  const find = async (clientId: string) => {
    const rules = await call<CloudAlertRule[]>(ROUTES.alerts)
    return rules.find((rule) => rule.clientId === clientId)!
  }
  const pathOf = async (clientId: string) => `${ROUTES.alerts}/${(await find(clientId)).id}`
  /** Waits until every rule has been checked up to then. One that has missed some days hits less often. */
  async function moveTo(timeMs: number): Promise<void> {
    await stage.setTime(timeMs)
    // Rules that are switched off or not executable count as checked, since waiting for them could
    // go on forever. A rule with no evaluation yet gets an empty date, which parses to NaN; NaN >=
    // timeMs is false, so it is waited for.
    const isChecked = ({ enabled, cloudExecution, lastEvaluatedAt = '' }: CloudAlertRule) =>
      !enabled || cloudExecution?.classification !== 'executable' || Date.parse(lastEvaluatedAt) >= timeMs
    const unchecked = async () => {
      const rules = await call<CloudAlertRule[]>(ROUTES.alerts)
      // The poll compares clientIds instead of a count, so a timeout names the rules that lag
      // behind.
      return rules.flatMap((rule) => (isChecked(rule) ? [] : [rule.clientId]))
    }
    await expect.poll(unchecked).toEqual([])
  }

  // This sets the clock before the first rule is sent, so that the first checks already read the
  // lunch prices.
  await moveTo(MONDAY_LUNCH_MS)
  await sync(
    ruleOf('level', 'price_above', { price: 2030, operator: 'crossing_up', cooldownMs: 4 * HOUR_MS }, SHARE),
    ruleOf(
      'sale',
      'price_above',
      { price: 1900, ...AT_ONCE },
      {
        ...SHARE,
        name: 'Sell a third',
        message: 'Sell a third',
        notifyEmail: true,
        notifyEmailAddress: 'trader@mail.test',
      },
    ),
    ruleOf('fall', 'change_below', { changePercent: 2, cooldownMs: DAY_MS }, SHARE),
    ruleOf('index member', 'price_below', { price: 12.95, operator: 'crossing_down' }, { symbol: '000001.SZ' }),
  )
  for (const price of [1900, 1910, 1920]) {
    // Prices 1900, 1910 and 1920 give 0, 1 and 2, raised to at least 1. So the first creates the
    // rule, and the others replace versions 1 and 2.
    const ruleVersion = Math.max(1, (price - 1900) / 10)
    // The address lies in a private network, so the deliveries of this rule fail.
    const webhook = { webhookEnabled: true, webhookUrl: 'http://10.0.0.1/hook' }
    await sync(
      ruleOf('hook', 'price_above', { price, operator: 'greater_than' }, { ...SHARE, ...webhook, ruleVersion }),
    )
  }

  await moveTo(MONDAY_LUNCH_MS + DAY_MS)
  const rsi = { indicatorType: 'RSI', indicatorKey: 'rsi', indicatorParams: { period: 6 }, threshold: 55 }
  const averages = { pair: 'ma_fast_slow', direction: 'both', fastPeriod: 3, slowPeriod: 8 }
  // The first rule replaces version 1 of "fall", from 2 to 1.5 percent. "week" ends on Wednesday
  // noon, so it has expired when the clock moves to Thursday.
  await sync(
    ruleOf('fall', 'change_below', { changePercent: 1.5, cooldownMs: DAY_MS }, { ...SHARE, ruleVersion: 1 }),
    ruleOf('strength', 'indicator', { ...rsi, operator: 'crossing_up', timeframe: '1h', cooldownMs: DAY_MS }, SHARE),
    ruleOf('averages', 'indicator_cross', { crossConfig: averages, timeframe: '4h', cooldownMs: DAY_MS }, SHARE),
    ruleOf(
      'turn',
      'indicator_divergence',
      {
        divergenceConfig: { version: 2, indicator: 'rsi', types: ['bullish', 'bearish'] },
        timeframe: '1d',
      },
      SHARE,
    ),
    ruleOf(
      'turns',
      'script',
      { scriptCode: TURNS, scriptName: 'Own turns', timeframe: '1d', triggerSources: [] },
      SHARE,
    ),
    ruleOf('week', 'price_below', { price: 1500, expiresAt: MONDAY_LUNCH_MS + 2 * DAY_MS }, SHARE),
    ruleOf('trend line', 'drawing', { drawingId: 'line', drawingType: 'trendline', drawingPoints: [] }, SHARE),
    ruleOf(
      'both',
      'price_above',
      {
        conditions: [
          { type: 'price_above', value: 2100, operator: 'crossing_up' },
          { type: 'change_above', value: 4, operator: 'crossing_up' },
        ],
        aiThesisContext: { thesis: 'Breakout' },
      },
      SHARE,
    ),
    ruleOf('phone', 'price_above', { price: 300, ...AT_ONCE }, { symbol: 'AAPL' }),
    ruleOf('bank', 'price_above', { price: 20 }, { symbol: '600666.SH' }),
    ruleOf('chips', 'price_above', { price: 20 }, { symbol: '000155.SZ' }),
    ruleOf('gone', 'change_above', { changePercent: 8 }, { ...SHARE, message: 'Limit up', name: 'Limit up' }),
  )

  await moveTo(MONDAY_LUNCH_MS + 3 * DAY_MS)
  // A third version of "fall", now at 1 percent, gives its history something to restore.
  await sync(ruleOf('fall', 'change_below', { changePercent: 1 }, { ...SHARE, ruleVersion: 2 }))
  // The change names the version it applies to, which is still 1 because "averages" was sent only
  // once.
  await call(await pathOf('averages'), { ruleVersion: 1, enabled: false }, 'PATCH')
  // Deletions travel beside the alerts in the same route, and the sync helper above sends only
  // alerts.
  await call(ROUTES.alertsSync, { alerts: [], deletedClientIds: ['gone'] })

  await moveTo(FRIDAY_EVENING_MS)
}
