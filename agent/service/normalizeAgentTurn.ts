import { findInvalidCards } from '#packages/core/agent/evidenceChecks.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { getErrorReporter } from '#services/reporting/reporterSlot.ts'

/** Reports are remembered up to this number, so that an answer that is shown again isn't reported again. */
const MAX_REPORTED = 500

const reported = new Set<string>()
onStartFresh(() => reported.clear())

/** Every turn from the service passes here. Lists with faults are left out and reported; the answer is kept. */
export function normalizeAgentTurn(turn: Turn): Turn {
  const cards = findInvalidCards(turn)
  if (cards.length === 0) return turn
  reportOnce(turn.id, cards)
  const kept = { ...turn }
  for (const name of cards) delete kept[name]
  return kept
}

function reportOnce(turnId: string, cards: string[]): void {
  const names = cards.join(',')
  const key = `${turnId}:${names}`
  if (reported.has(key)) return
  if (reported.size >= MAX_REPORTED) reported.clear()
  reported.add(key)
  getErrorReporter().captureException(new Error(`chart_agent_turn_cards_dropped:${names}`), {
    source: 'chart_agent_turn',
    turnId,
    cards,
    count: cards.length,
  })
}
