import { CardItems, ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps, ActionDetailsProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { alertChangeItemStatus, alertChangeSummary, alertTitle, doneAlertChangeText } from './alertTexts.ts'

const MAX_SHOWN = 8

/** What becomes of alerts that the user has. */
export function AlertChangeCard(props: ActionCardProps) {
  const { t } = useI18n()
  const change = props.turn.action?.alertChange
  if (!change) return null
  const { op } = change
  return (
    <ManagedCard
      {...props}
      kind="alert_change"
      ariaLabel={t('chartAgent.memberActions.alert.aria')}
      view={actionViewOf(props.turn)}
      summary={doneAlertChangeText(props.turn)}
      apply={t(`chartAgent.memberActions.alert.op.${op}`)}
      undoTitle={t('chartAgent.memberActions.alert.undoTitle')}
    >
      <p>{alertChangeSummary(props.turn)}</p>
      <ChangedAlerts turn={props.turn} />
    </ManagedCard>
  )
}

/** Each alert by its name, and what becomes of it. */
export function ChangedAlerts({ turn }: Pick<ActionDetailsProps, 'turn'>) {
  const { t } = useI18n()
  const change = turn.action!.alertChange!
  const hidden = change.items.length - MAX_SHOWN
  return (
    <>
      <CardItems
        items={change.items.slice(0, MAX_SHOWN).map((item) => ({
          key: item.alertId,
          text: alertTitle(item),
          note: alertChangeItemStatus(change, item, t),
        }))}
        results={undefined}
        tool="manage_alert"
      />
      {hidden > 0 && <p className="action-card__note">{t('chartAgent.alertCard.moreItems', { count: hidden })}</p>}
    </>
  )
}
