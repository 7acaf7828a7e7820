/*
 * Draws the cards for a change to notifications and for a support ticket. Each card takes its data
 * from the turn's action, renders nothing when that data is absent, and leaves buttons and status
 * to `ManagedCard`. The bodies, `ChangedNotices` and `TicketText`, need only the turn, so they can
 * also be shown without their card.
 */
import { CardItems, ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps, ActionDetailsProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { notificationSummary, ticketSummary } from './messageTexts.ts'

/**
 * How many notices are listed by title. The rest are only counted.
 */
const MAX_SHOWN = 5

export function NotificationChangeCard(props: ActionCardProps) {
  const { t } = useI18n()
  const change = props.turn.action?.notificationChange
  if (!change) return null
  const { op } = change
  return (
    <ManagedCard
      {...props}
      kind="notification_change"
      ariaLabel={t('chartAgent.notificationCard.aria')}
      view={actionViewOf(props.turn)}
      summary={notificationSummary(props.turn)}
      apply={t(`chartAgent.notificationCard.apply.${op}`)}
      undoTitle={t('chartAgent.notificationCard.undoTitle')}
    >
      <p>{notificationSummary(props.turn)}</p>
      <ChangedNotices turn={props.turn} />
    </ManagedCard>
  )
}

/**
 * The turn must carry a `notificationChange`. It is read without a check, which the card above has
 * made beforehand.
 */
export function ChangedNotices({ turn }: Pick<ActionDetailsProps, 'turn'>) {
  const { t } = useI18n()
  const { items } = turn.action!.notificationChange!
  // Zero or negative when everything fits, and then no note is shown. With 8 items, 5 are listed
  // and the note counts 3.
  const hidden = items.length - MAX_SHOWN
  return (
    <>
      <CardItems
        items={items.slice(0, MAX_SHOWN).map(({ id, title, createdAt }) => ({
          key: id,
          text: title,
          note: formatShortDateTime(createdAt),
        }))}
        results={undefined}
        tool="manage_notification"
      />
      {hidden > 0 && (
        <p className="action-card__note">{t('chartAgent.notificationCard.moreItems', { count: hidden })}</p>
      )}
    </>
  )
}

export function SupportTicketCard(props: ActionCardProps) {
  const { t } = useI18n()
  const ticket = props.turn.action?.supportTicket
  if (!ticket) return null
  const { subject, category } = ticket
  // The note that the ticket was submitted appears only once the action is applied, not while it
  // waits or after it failed.
  const isSent = props.turn.action!.state === 'applied'
  return (
    <ManagedCard
      {...props}
      kind="support_ticket"
      ariaLabel={t('chartAgent.memberActions.ticket.aria')}
      view={actionViewOf(props.turn)}
      summary={ticketSummary(props.turn)}
      apply={t('chartAgent.memberActions.ticket.apply')}
    >
      <p>
        <b>{t(`chartAgent.memberActions.ticket.category.${category}`)}</b> · {subject}
      </p>
      <TicketText turn={props.turn} />
      {isSent && <p className="action-card__note">{t('chartAgent.memberActions.ticket.submitted')}</p>}
    </ManagedCard>
  )
}

/** What would be sent, which nobody can take back. */
export function TicketText({ turn }: Pick<ActionDetailsProps, 'turn'>) {
  const { t } = useI18n()
  // As with the notices, the caller must make sure that the ticket exists. Attachments are told by
  // their number, not by name.
  const { content, objectKeys } = turn.action!.supportTicket!
  return (
    <>
      <p className="action-card__written">{content}</p>
      {objectKeys.length > 0 && (
        <p className="action-card__note">
          {t('chartAgent.memberActions.ticket.attachments', { count: objectKeys.length })}
        </p>
      )}
    </>
  )
}
