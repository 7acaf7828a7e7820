// The service answers at once, so what is measured is the page's own work.
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { applyReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { turnStatusForActionState } from '#packages/core/agent/actions/planTurn.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { reloadUserStores } from '#state/persistence/userStores.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { watchlistReorderKit } from './reorder.ts'
import { complete } from './watchlistRows.ts'

const WATCHED = 500

const workspace = useAppStore.getState
/**
 * The real fetch reads this one body from memory for each request, which gives a fresh Response
 * every time without any network.
 */
const answer = URL.createObjectURL(new Blob([JSON.stringify({ success: true, data: null })]))
const realFetch = fetch
globalThis.fetch = () => realFetch(answer)

// Namespace and credentials come before the reload, and the list is put in only after it, so that
// the reload cannot replace the rows.
persistenceManager.setNamespace('ann')
adoptCredentials('ann', 'token')
await reloadUserStores()
const watchlist = Array.from({ length: WATCHED }, (_, index): StockInfo => {
  // Runs from 600000 to 600499, so no two rows share a code.
  const code = `${600_000 + index}`
  return { code, market: 'SH', type: 'stock', name: `股票${index}`, instrumentId: `cn.stock.sse.${code}` }
})
useAppStore.setState({ watchlist })

await compareSpeed({
  name: `the agent moves one of ${WATCHED} watched instruments to the end, against the same drag`,
  goal: 1.3,
  subject: moveByAgent,
  // The same move from place 0 to place 499, made straight on the store without the kit. Each run
  // turns the list by one place, which leaves its length as it was.
  baseline: () => complete((tracker) => workspace().reorderWatchlist(0, WATCHED - 1, tracker)),
})

async function moveByAgent(): Promise<void> {
  const [stock] = workspace().watchlist
  // A fresh id for each run keeps its action apart from those of earlier runs.
  const id = crypto.randomUUID()
  const turn = sampleTurn(undefined, { id, status: 'pending_action' })
  const { contextHash } = turn
  const displaySymbol = watchlistEntryKey(stock!)
  const item = { instrumentId: stock!.instrumentId!, displaySymbol, name: stock!.name, watchlistSymbol: displaySymbol }
  const action: AgentAction = {
    type: 'watchlist_reorder',
    id: actionIdOf(id),
    state: 'pending',
    contextHash,
    requiresConfirmation: true,
    watchlistReorder: { position: 'last', items: [item] },
  }
  // Set anew in each run, because it answers with this run's turn and action.
  chartAgentApi.actionReceipt = async (_id, receipt) => {
    const next = applyReceipt(action, receipt as ActionReceipt)
    return { ...turn, action: next, status: turnStatusForActionState(next.state) }
  }
  await watchlistReorderKit.execute({ ...turn, action }, { confirmed: true, signal: new AbortController().signal })
  // Keeps a run that moved nothing from passing as a fast one. The comparison is by reference, so
  // the row must remain the same object.
  if (workspace().watchlist.at(-1) !== stock) throw new Error('The instrument was not moved.')
}
