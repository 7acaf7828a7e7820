import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps, ActionDetailsProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { alertProposalSummary, channelsText } from './alertTexts.ts'

/** A new alert, which always waits for the click. */
export function PriceAlertProposalCard(props: ActionCardProps) {
  const { t } = useI18n()
  if (!props.turn.action?.alertProposal) return null
  return (
    <ManagedCard
      {...props}
      kind="price_alert"
      ariaLabel={t('chartAgent.priceAlert.aria')}
      view={actionViewOf(props.turn)}
      summary={alertProposalSummary(props.turn)}
      apply={t('chartAgent.priceAlert.confirm')}
      undoTitle={t('chartAgent.priceAlert.undo')}
      undoQuestion={{
        text: t('chartAgent.priceAlert.undoWarning'),
        confirm: t('chartAgent.priceAlert.confirmUndo'),
        keep: t('chartAgent.priceAlert.keep'),
      }}
    >
      <p>{alertProposalSummary(props.turn)}</p>
      <AlertTelling turn={props.turn} />
    </ManagedCard>
  )
}

/** How often the new alert tells, and where. */
export function AlertTelling({ turn }: Pick<ActionDetailsProps, 'turn'>) {
  const { t } = useI18n()
  const { frequency, channels } = turn.action!.alertProposal!
  return (
    <p className="action-card__note">
      {t(`chartAgent.priceAlert.frequency.${frequency}`)} · {channelsText(channels)}
    </p>
  )
}
