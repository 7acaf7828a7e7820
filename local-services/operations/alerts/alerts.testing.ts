/*
 * Sets up what the alert tests share: rules with plain defaults, market prices at a given moment,
 * and services with one registered user. The helpers of `openAlerts` go through the HTTP routes,
 * except for the clock and the evaluator, which they drive directly. Time passes only by `jumpTo`
 * or `tickUntil`, and both wait for the evaluator to settle before a test goes on.
 */
import { market } from '#local-services/data/dataService.testing.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import type { Fields } from '#packages/core/records/readFields.ts'
import type {
  AlertSyncResponse,
  CloudAlertPayload,
  CloudAlertRule,
  CloudAlertTriggerEvent,
} from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** A Monday, ten minutes before the mainland's lunch break. */
export const START_MS = Date.parse('2026-03-02T11:20:00+08:00')

/**
 * The symbol must be in the catalogue at `START_MS`, even when a price of another time is asked
 * for.
 */
export const instrumentOf = (symbol: string) => market.catalogueAt(START_MS).findBySymbol(symbol)!
export const priceAt = (symbol: string, atMs: number) => market.quote(instrumentOf(symbol), atMs).last

/** A rule on BTC/USDT that repeats without a cooldown. */
export function ruleOf(clientId: string, type: string, params: Fields, more: Partial<CloudAlertPayload> = {}) {
  // All channels are off unless `more` turns one on, as it is spread last. In the same way
  // `params` can replace the frequency and the cooldown.
  const channels = { notifyPush: false, notifyEmail: false, notifySMS: false, webhookEnabled: false }
  return {
    clientId,
    name: clientId,
    symbol: 'BTC/USDT',
    targetScope: 'symbol',
    type,
    params: { frequency: 'every_time', cooldownMs: 0, ...params },
    enabled: true,
    ...channels,
    ...more,
  } satisfies CloudAlertPayload
}

/** The services with a clock that stands still, and one user's alerts. */
export async function openAlerts(startMs = START_MS) {
  const services = await startTestServices()
  services.clock.set({ startMs, speed: 0 })
  const account = await services.register()
  const call = <Data>(path: string, body?: unknown, method?: string) =>
    services.call<Data>(path, { token: account.token, body, method })
  // Goes to the new time in one step, so moments in between are not visited one by one.
  const jumpTo = (atMs: number) => {
    services.clock.set({ startMs: atMs })
    return services.operations.alerts.evaluator.settle()
  }
  const rules = (query = '') => call<CloudAlertRule[]>(ROUTES.alerts + query)
  // The route answers with the newest first, hence the reversal.
  const hits = async () => (await call<{ data: CloudAlertTriggerEvent[] }>(ROUTES.alertEvents)).data.reverse()
  return {
    services,
    account,
    call,
    jumpTo,
    rules,
    /** Oldest first. */
    hits,
    sync: (alerts: unknown[], deletedClientIds: string[] = []) =>
      call<AlertSyncResponse>(ROUTES.alertsSync, { alerts, deletedClientIds }),
    // Moves one tick at a time, with an evaluation at each. The last step may pass `untilMs` by
    // less than a tick: 2.5 ticks ahead takes three steps.
    async tickUntil(untilMs: number) {
      while (services.clock.now() < untilMs) await jumpTo(services.clock.now() + TICK_MS)
    },
    /** The times of each rule's hits, by its client id. */
    hitTimes: async () => {
      const all = await hits()
      const timesOf = (id: string) =>
        all.filter(({ alertId }) => alertId === id).map((hit) => Date.parse(hit.triggeredAt))
      // A rule without hits gets an empty list. Deleted rules are missing, since `rules()` does
      // not ask for them.
      return Object.fromEntries((await rules()).map(({ id, clientId }) => [clientId, timesOf(id)]))
    },
  }
}
