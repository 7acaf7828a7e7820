/*
 * Picks the card for an action on the charts and draws the fuller of the two. That card lists the
 * operations, pairing each one with its text by position and with its result by the index stored
 * in the record. One view of the action, adjusted for a running command, decides which buttons and
 * notes appear. Unfinished recovery comes first: while it lasts, confirming, undoing and reading
 * are all withheld. Commands leave through onCommand, and the card itself changes nothing on the
 * chart.
 */
import { ActionCard } from '#agent/actions/cards/ActionCard.tsx'
import { cancelButton, cardError, recoveryButton, shownView, undoButton } from '#agent/actions/cards/cardButtons.ts'
import { waitsForUser } from '#agent/actions/cards/statusTexts.ts'
import type { ChartOpResult } from '#agent/actions/chart-ops/ChartOpResult.ts'
import { chartOpsView } from '#agent/actions/chart-ops/chartOps.ts'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ActionState } from '#packages/core/agent/actions/AgentAction.ts'
import type { ChartOp } from '#packages/core/agent/actions/ChartOp.ts'
import { AnnotationCard } from './AnnotationCard.tsx'
import { annotationView } from './annotationView.ts'
import { chartOpStateText } from './chartOpTexts.ts'
import { chartOpsSummary, describeChartOps } from './describeChartOp.ts'
import { useResearchReading } from './useResearchReading.ts'
import './ChartOpsCard.css'

/**
 * The changes of the charts that an answer proposes or has made. Marks that belong to the answer are one line, unless they
 * wait for a click: then the user has to read first what they are.
 */
export function ChartActionCard(props: ActionCardProps) {
  // Without a view, the full card is shown. That covers an action still waiting for the user as
  // well as one that is more than its answer's own marks.
  const view = waitsForUser(props.status) ? undefined : annotationView(props.turn, props.busy)
  return view?.mode === 'strip' ? <AnnotationCard {...props} view={view} /> : <ChartOpsCard {...props} />
}

export function ChartOpsCard({ turn, busy, disabled, onCommand, status, sync, error }: ActionCardProps) {
  const { t } = useI18n()
  const view = shownView(chartOpsView(turn), busy)
  const blocked = disabled || busy
  // In either case the outcome isn't settled yet, so the buttons for a finished or a fresh action
  // would be premature.
  const isRecovering = view.recoveryRequired || view.receiptPending
  const isApplied = view.state === 'applied'
  const reading = useResearchReading(turn, isApplied && !isRecovering ? view.openedTools : [], blocked)
  const { action } = turn
  const ops = action?.chartOps ?? []
  // Placed after the hooks, which have to run even when there is nothing to list.
  if (!action || ops.length === 0) return null

  // An unavailable action is listed like a pending one, so its rows carry no state text. It can be
  // confirmed only if the turn itself still says pending_action.
  const state = view.state === 'unavailable' ? 'pending' : view.state
  const isConfirmable = state === 'pending' && turn.status === 'pending_action' && !isRecovering
  // Narrower than isConfirmable: during a command the hint disappears, but the apply button stays
  // in place, disabled.
  const awaiting = isConfirmable && action.requiresConfirmation && !busy
  const texts = describeChartOps(turn)
  // Once the card is folded, only its summary tells that something is missing.
  const shortcomings = isApplied ? view.ops.flatMap(({ message }) => message || []) : []
  // Built in any state, but used below only when the action is confirmable and no recovery button
  // takes the primary place.
  const apply = { label: t('agentCards.chartOps.apply'), onClick: () => onCommand('confirm'), disabled: blocked }
  const undo = isRecovering
    ? undefined
    : undoButton(view, blocked, () => onCommand('undo'), t('agentCards.chartOps.undoTitle'))
  const isSettledHere = isApplied && !isRecovering
  const shownError = cardError(error, view)
  // Above an error the card's own line has named the one operation.
  const rows = isSettledHere && shownError && ops.length === 1 ? [] : ops
  // Reading takes the receipt's main place when there is something to read, and undo then moves to
  // the further actions. Without a reading, undo takes that place itself, so it never appears
  // twice.
  return (
    <ActionCard
      kind="chart_ops"
      ariaLabel={t('chartAgent.chartOps.aria')}
      status={status}
      sync={view.receiptPending ? sync : undefined}
      action={action}
      awaiting={awaiting}
      busy={busy}
      summary={[chartOpsSummary(turn), ...shortcomings].join(' · ')}
      error={shownError}
      notes={[
        view.recoveryRequired && t('agentCards.sync.recovery'),
        isSettledHere && !view.canUndo && !view.changedNothing && t('chartAgent.chartOps.noUndo'),
        isSettledHere && view.canUndo && view.partialUndo && t('chartAgent.chartOps.partialUndo'),
      ]}
      primary={
        recoveryButton(
          view,
          sync,
          blocked,
          () => onCommand('resume'),
          () => onCommand('discard'),
        ) ?? (isConfirmable ? apply : undefined)
      }
      secondary={isConfirmable ? cancelButton(blocked, () => onCommand('cancel')) : undefined}
      receiptAction={reading ?? undo}
      more={reading && undo ? [undo] : []}
    >
      <ul className="chart-ops">
        {rows.map((op, index) => (
          <ChartOpRow
            // oxlint-disable-next-line react/no-array-index-key -- an action's operations never change their places
            key={index}
            op={op}
            text={texts[index]!}
            record={view.ops.find((record) => record.index === index)}
            cardState={state}
          />
        ))}
      </ul>
      {awaiting && <p className="action-card__note">{t('chartAgent.chartOps.confirmHint')}</p>}
    </ActionCard>
  )
}

interface ChartOpRowProps {
  op: ChartOp
  text: string
  /**
   * Undefined as long as the operation has no result, for instance before the action is confirmed.
   */
  record: ChartOpResult | undefined
  cardState: ActionState
}

/** What one operation does, and what has become of it. While all of them wait, the card says so once. */
export function ChartOpRow({ op, text, record, cardState }: ChartOpRowProps) {
  const { t } = useI18n()
  // A missing record gives a count of 0 and no status, which leaves only the state text to show.
  const { status, message, skippedShapes: count = 0 } = record ?? {}
  const skippedKey = op.kind === 'indicator_note' ? 'chartActions.note.skipped' : 'chartOps.skippedShapes'
  // An applied draw with 2 skipped shapes shows its state, its message if it has one, and the
  // skipped count. For a failed one, both the message and the count are left out here, and only
  // the state text speaks.
  const facts = [
    cardState !== 'pending' && chartOpStateText(t, record, cardState),
    (status === 'applied' || status === 'undone') && message,
    status !== 'failed' && count > 0 && t(`chartAgent.${skippedKey}`, { count }),
  ].filter(Boolean)
  return (
    <li className="chart-ops__row" data-status={status}>
      <span>{text}</span>
      {facts.length > 0 && <span className="chart-ops__state">{facts.join(' · ')}</span>}
    </li>
  )
}
