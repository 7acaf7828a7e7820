/*
 * Shows an answer's own marks as a single line: a tone icon, a sentence and up to three buttons.
 * The action's status and the annotation view settle the sentence and the tone, while two presence
 * hooks count the drawings and notes that are on the chart now and how many of them are hidden.
 * Those counts turn one button between hiding and showing. Undo goes out through onCommand,
 * whereas hiding acts on the marks directly and leaves the action's status alone. Where no
 * sentence fits the status, the general status strip takes over.
 */
import { useEffect } from 'react'
import { CardActionButton } from '#agent/actions/cards/ActionCard.tsx'
import { ActionStatusStrip, TONE_ICONS } from '#agent/actions/cards/ActionStatusStrip.tsx'
import type { CardButton } from '#agent/actions/cards/CardButton.ts'
import { cardError, undoButton } from '#agent/actions/cards/cardButtons.ts'
import { reasonText } from '#agent/actions/cards/statusTexts.ts'
import { chartIndexOfAction } from '#agent/actions/chart-ops/actionChart.ts'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import type { ActionStatus, ActionTone } from '#agent/actions/kinds/ActionStatus.ts'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { setAiLayerDrawingsVisible } from '#agent/chart-layer/layerDrawings.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { setAiLayerNotesHidden } from '#state/agent/aiLayerRecords.ts'
import type { AnnotationView } from './annotationView.ts'
import { useAnnotationDrawingPresence, useNotePresence } from './useAnnotationPresence.ts'
import { useResearchReading } from './useResearchReading.ts'

/** One quiet line for the marks of an answer, with the buttons that hide them or take them away. */
export function AnnotationCard(props: ActionCardProps & { view: AnnotationView }) {
  const { turn, view, status, busy, disabled, sync, error, onCommand } = props
  const { t } = useI18n()
  const isVisible = (status?.kind === 'applied' || status?.kind === 'partial') && !view.superseded
  const drawings = useAnnotationDrawingPresence(turn, view.shapeIds, isVisible)
  const notes = useNotePresence(view.noteIds)
  const [present, hidden] = [drawings.present + notes.present, drawings.hidden + notes.hidden]
  // Partly hidden marks count as shown: with 3 present and 1 hidden, the button still offers to
  // hide. Without the first test, 0 of 0 would pass for hidden.
  const areAllHidden = present > 0 && hidden === present
  const blocked = disabled || busy
  // Hooks must run in the same order on each render, so an empty list is passed when there is
  // nothing to read, instead of skipping the call.
  const reading = useResearchReading(turn, isVisible && !sync ? view.researchTools : [], blocked)

  const said = status ? annotationText(t, status, view) : undefined
  const text = said && isVisible && areAllHidden ? `${said} · ${t('chartAgent.annotation.hidden')}` : said
  // Progress is left unspoken. The effect depends on the text itself, so a render that leaves the
  // wording alone repeats nothing, while hiding the marks changes it and is announced.
  const announced = isVisible || status?.kind === 'undone' ? text : undefined
  useEffect(() => {
    if (announced) announceToAgent(announced)
  }, [announced])
  // Has to stay below the hooks, since a return above them would change how many run.
  if (!text || !status) return status ? <ActionStatusStrip status={status} /> : null

  const shownError = cardError(error, {})
  // Only busy blocks this button, not disabled: hiding sends no command.
  const canToggle = isVisible && (drawings.mounted || notes.present > 0) && present > 0 && !busy
  const toggle = () => {
    // The two setters take opposite flags, visible for drawings and hidden for notes. If all are
    // hidden, they get true and false, and both kinds appear.
    setAiLayerDrawingsVisible(turn.id, chartIndexOfAction(turn), view.shapeIds, areAllHidden)
    void setAiLayerNotesHidden(view.noteIds, !areAllHidden)
  }
  const word = areAllHidden ? 'show' : 'hide'
  const buttons: (CardButton | undefined | false)[] = [
    reading,
    canToggle && {
      label: t(`chartAgent.annotation.${word}`),
      title: t(`chartAgent.annotation.${word}Title`),
      onClick: toggle,
    },
    isVisible && !sync && undoButton(view, blocked, () => onCommand('undo'), t('chartAgent.annotation.undoTitle')),
  ]
  const tone = toneOf(status, view)
  return (
    <div
      className="annotation"
      role="group"
      aria-label={t('chartAgent.annotation.aria')}
      data-state={status.kind}
      data-superseded={view.superseded || undefined}
    >
      <div className="action-line" data-tone={tone}>
        <Icon className="action-line__icon" icon={TONE_ICONS[tone]} size="sm" />
        <span className="action-line__text">{text}</span>
        <span className="annotation__buttons">
          {buttons.map((button) => button && <CardActionButton key={button.label} button={button} variant="ghost" />)}
        </span>
      </div>
      {sync && <p className="action-card__note">{t(`agentCards.sync.${sync}`)}</p>}
      {shownError && (
        <p className="action-card__error">
          <span>{shownError.text}</span>
          {shownError.action && <CardActionButton button={shownError.action} variant="ghost" />}
        </p>
      )}
    </div>
  )
}

function annotationText(
  t: Translate,
  status: ActionStatus,
  { superseded, count, replaced }: AnnotationView,
): string | undefined {
  // Comes before the status, because an applied action whose marks were erased later keeps its
  // applied status.
  if (superseded) return t('chartAgent.annotation.superseded')
  switch (status.kind) {
    case 'running':
    case 'waiting':
      return t('chartAgent.annotation.running')
    case 'applied':
      if (count === 0) return t('chartAgent.annotation.already')
      return t(replaced.length > 0 ? 'chartAgent.annotation.doneReplaced' : 'chartAgent.annotation.done', { count })
    case 'partial':
      // Without a single mark there is nothing to count, and undefined hands the case to the
      // status strip.
      return count > 0 ? t('chartAgent.annotation.donePartial', { count }) : undefined
    case 'undone':
      return [t('chartAgent.annotation.undone'), reasonText(status)].filter(Boolean).join(' · ')
    default:
      return undefined
  }
}

function toneOf({ kind }: ActionStatus, { superseded, count }: AnnotationView): ActionTone {
  // Tested first, so a partial result keeps its warning tone even when superseded or with a count
  // of 0.
  if (kind === 'partial') return 'issue'
  if (kind === 'running' || kind === 'waiting') return 'progress'
  return kind === 'undone' || superseded || count === 0 ? 'muted' : 'done'
}
