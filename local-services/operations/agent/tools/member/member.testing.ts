/*
 * Fills one user's account through the service's own routes, so that tests of the member tools
 * find something of each kind. The calls run one after another with that user's token, and only
 * the ticket's id is handed back, since a test needs it to ask for that ticket.
 */
import type { AgentClient } from '#local-services/operations/agent/agent.testing.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import type { Fields } from '#packages/core/records/readFields.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const CODE = '//@version=5\nindicator("Mine")\nplot(close)'

/** Gives a user an alert and a drawing for the symbol, and one of all else that the tools read. Returns the ticket's id. */
export async function storeSomeOfEverything({ services, token }: AgentClient, symbol: string): Promise<string> {
  const send = (path: string, body: object) => services.call<Fields>(path, { token, body })
  const script = { title: 'Mine', description: 'A line', code: CODE, kind: 'indicator', tags: ['own'] }
  // A replay test sets its cutoff before this time, which is what hides the drawing there.
  const [price, time] = [1000, Date.parse('2026-03-01T00:00:00Z')]
  const line = { id: 'a', type: 'horizontal_line', points: [{ time, price }], text: 'Support' }

  await send(ROUTES.alertsSync, {
    alerts: [ruleOf('own', 'price_above', { threshold: 10 ** 9 }, { symbol })],
    deletedClientIds: [],
  })
  await send(ROUTES.drawings, { drawingsMap: { [symbol]: [line] } })
  await send(ROUTES.scriptsSync, { scripts: [{ localId: 'one', ...script }], deletedCloudIds: [] })
  // The group id `g` must equal that of the group stored next, or "Drinks" would count no
  // instrument.
  const stock = { symbol: '600519.SH', stockName: 'x', stockMarket: 'SH', stockType: 'stock', groupIds: ['g'] }
  await send(ROUTES.watchlist, stock)
  const groups = { watchlistGroups: { data: [{ id: 'g', name: 'Drinks' }], baseServerUpdatedAt: 0 } }
  await send(ROUTES.sync, { stores: groups })
  const ticket = await send(ROUTES.tickets, { subject: 'Help me', content: 'Please', category: 'bug' })
  // The same script under another title, published with its code hidden.
  await send(`${COMMUNITY_ROOT}/my/scripts`, { ...script, title: 'Public one', sourceVisible: false })
  return ticket['id'] as string
}
