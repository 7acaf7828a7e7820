// A card of the agent in each of its states, and the line that stands for it where a kind has no card. The query takes
// the settings of the kit's page, such as `?theme=eye-light&lang=ja`.
import { Blocks } from 'lucide-react'
import { createRoot } from 'react-dom/client'
import { ActionCard } from '#agent/actions/cards/ActionCard.tsx'
import { ActionStatusStrip } from '#agent/actions/cards/ActionStatusStrip.tsx'
import { cancelButton, manageCardButtons } from '#agent/actions/cards/cardButtons.ts'
import type { ActionView } from '#agent/actions/kinds/ActionKindSpec.ts'
import { registerActionKind } from '#agent/actions/kinds/actionKinds.ts'
import type { ActionStatus, ActionStatusKind } from '#agent/actions/kinds/ActionStatus.ts'
import { t } from '#app/i18n/i18n.ts'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { followSettings } from '#showcase/kit/settings.ts'
import '#agent/answers/turns/turns.css'
import { ScriptSamples } from './ScriptSamples.tsx'
import './actions.css'

/**
 * Every flag is off. `inspect` and each sample's view spread this first, so an entry in `STATES`
 * names only the flags that it turns on.
 */
const PANEL = { needsConfirmation: false, receiptPending: false, recoveryRequired: false, canUndo: false }

/** What each state says of itself beyond its name. */
const STATES: Record<ActionStatusKind, { status?: Partial<ActionStatus>; view?: Partial<ActionView> }> = {
  awaiting_confirmation: { view: { needsConfirmation: true } },
  needs_click: { view: { needsConfirmation: true } },
  waiting: {},
  running: {},
  receipt_pending: { view: { receiptPending: true } },
  recovery_required: { view: { recoveryRequired: true } },
  applied: { view: { canUndo: true } },
  undone: {},
  applied_with_issue: { status: { reasonCode: 'no_bars' }, view: { canUndo: true } },
  partial: { status: { applied: 2, total: 3, reasonCode: 'chart_changed' }, view: { canUndo: true } },
  cancelled: {},
  not_executed: { status: { reasonCode: 'unknown_indicator' } },
  failed: { status: { reasonCode: 'chart_changed' } },
  expired: {},
}

// Registered before the render below, because each card and strip is given 'sample' as its kind.
registerActionKind('sample', {
  status: 'sample',
  statusLabelKey: 'chartAgent.actionStatus.kind.chartOps',
  icon: Blocks,
  tools: [],
  // Builds the key from the reason code: `no_bars` is looked up as
  // `chartAgent.progress.error.no_bars`. A code used in `STATES` therefore needs a text under that
  // prefix.
  reasonText: (reason) => t(`chartAgent.progress.error.${reason}`),
  needsContext: true,
  summary: () => '',
  autoExecutable: () => true,
  waitsForClick: () => false,
  cardPresent: () => true,
  inspect: () => ({ ...PANEL, state: 'pending' }),
  executor: { execute: (turn) => Promise.resolve({ turn, receiptPending: false }), failureKey: '' },
})

/**
 * Worked out once, when the page loads, and shared by all samples. On a page left open for longer
 * than 14 minutes, the time lies in the past.
 */
const expiresAt = new Date(Date.now() + 14 * MINUTE_MS).toISOString()

/**
 * Draws one state twice, as a card and as the strip. Both take the same `status`, so they can be
 * compared side by side.
 */
function Sample({ kind }: { kind: ActionStatusKind }) {
  const { status: more, view: changes } = STATES[kind]
  const summary = `${t('chartAgent.progress.tool.set_chart_indicator')}: MACD`
  const quote = t('chartAgent.empty.example.analyzeChart')
  // The action stays 'pending' in every sample; what sets the samples apart is `status`, `view`
  // and the flags passed to the card. The kind can serve as the id because each kind is drawn
  // once.
  const action: AgentAction = {
    type: 'sample',
    id: kind,
    state: 'pending',
    contextHash: '',
    requiresConfirmation: true,
    expiresAt,
    authority: { basis: 'question', quote, reasons: [] },
  }
  // For `partial` this yields 2 applied of 3 with the reason `chart_changed`. A kind without
  // extras, such as `waiting`, has only its name and action.
  const status: ActionStatus = { kind, action: 'sample', ...more }
  // `changes` comes last, so that it wins over the flags of `PANEL`: `applied` gets `canUndo:
  // true` and keeps the other three false.
  const view: ActionView = { ...PANEL, state: 'pending', ...changes }
  // The buttons follow from the view's flags, as they would for a real action, but the handler
  // does nothing, so a click leaves the sample in its state. The cancel button is added below only
  // when these buttons ask for a confirmation.
  const buttons = manageCardButtons(view, false, t('agentCards.button.resume'), '', () => {}, undefined)
  return (
    <section className="turn">
      <p className="turn__question">{kind}</p>
      <ActionCard
        kind="sample"
        ariaLabel={kind}
        status={status}
        sync={kind === 'receipt_pending' ? 'failed' : undefined}
        action={action}
        awaiting={kind === 'awaiting_confirmation'}
        busy={kind === 'running'}
        summary={summary}
        notes={[kind === 'recovery_required' && t('agentCards.sync.recovery')]}
        primary={buttons.primary}
        secondary={buttons.confirming ? cancelButton(false, () => {}) : undefined}
        receiptAction={buttons.receiptAction}
      />
      <ActionStatusStrip status={status} />
    </section>
  )
}

// Texts are looked up while rendering, so the settings, language included, have to be in place
// first. If either promise rejects, nothing is rendered.
await Promise.all([followSettings(), loadUiFont()])
// The samples appear in the order in which `STATES` lists them. Its `Record` type demands an entry
// for every kind, so a new kind cannot be left off the page unnoticed.
createRoot(document.getElementById('root')!).render(
  <main className="action-samples">
    {(Object.keys(STATES) as ActionStatusKind[]).map((kind) => (
      <Sample key={kind} kind={kind} />
    ))}
    <ScriptSamples />
  </main>,
)
