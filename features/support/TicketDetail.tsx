/*
 * Shows one support ticket with its replies, and lets the user answer or close it while it is
 * open. The ticket is loaded by id, and replying or closing returns the updated ticket, which
 * takes the place of the loaded one without another request. The unsent reply is kept in the
 * support store under the ticket's id, so it survives going back to the list. Replying and closing
 * share one action, and with it one running state and one error.
 */
import { useCallback } from 'react'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { useAction, useAnswer } from '#app/kit/loading/useAnswer.ts'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { TICKET_CONTENT_MAX_LENGTH, type Ticket, type TicketSummary } from '#packages/core/wire/support.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { setReply, useSupportStore } from './supportStore.ts'
import { closeTicket, getTicket, replyToTicket } from './ticketApi.ts'
import { labelOf, TICKET_CATEGORY_LABELS, TICKET_STATUS_LABELS } from './ticketLabels.ts'

export function TicketDetail({ id, onBack }: { id: string; onBack: () => void }) {
  const { t } = useI18n()
  // The callback depends on the id alone, so another ticket poses a new question while typing a
  // reply doesn't.
  const { value: ticket, error, reload, replace } = useAnswer(useCallback(() => getTicket(id), [id]))
  const reply = useSupportStore((state) => state.replies[id] ?? '')
  // Its error appears at the reply field even when closing failed, and the field is read-only
  // while either of the two runs.
  const action = useAction()
  // A reply that was begun stays in view when the ticket is closed elsewhere, so that it can be copied or cleared.
  const isOpen = ticket !== undefined && ticket.status !== 'closed'

  async function send(): Promise<void> {
    // The reply is cleared only after the service has answered. If the request fails, neither line
    // takes effect and the text stays for another try.
    replace(await replyToTicket(id, reply))
    setReply(id, '')
  }

  async function close(): Promise<void> {
    const isConfirmed = await confirmDialog({
      title: t('panelExtras.feedback.closeQuestion'),
      message: t('panelExtras.feedback.closeMessage'),
      confirmText: t('panelExtras.feedback.closeTicket'),
      variant: 'warning',
    })
    // Declining ends the action normally, with the ticket and the begun reply unchanged.
    if (!isConfirmed) return
    replace(await closeTicket(id))
    // With the ticket closed, a leftover reply would keep the text field in view, so closing drops
    // it.
    setReply(id, '')
  }

  return (
    <>
      <DialogBody className="support-dialog__stack">
        {ticket && <Conversation ticket={ticket} />}
        {!ticket &&
          (error === undefined ? (
            <LoadingFallback />
          ) : (
            <ErrorState message={t('panelExtras.feedback.loadFailed')} onRetry={reload} />
          ))}
        {(isOpen || reply) && (
          <Textarea
            fullWidth
            rows={3}
            label={t('panelExtras.feedback.reply')}
            maxLength={TICKET_CONTENT_MAX_LENGTH}
            readOnly={action.isRunning}
            value={reply}
            error={action.error}
            onChange={(event) => setReply(id, event.target.value)}
          />
        )}
      </DialogBody>
      <DialogFooter>
        <Button autoFocus className="support-dialog__aside" onClick={onBack}>
          {t('panelExtras.feedback.back')}
        </Button>
        {isOpen && (
          <>
            <Button onClick={() => action.run(close)}>{t('panelExtras.feedback.closeTicket')}</Button>
            <Button
              variant="primary"
              disabled={!reply.trim()}
              loading={action.isRunning}
              onClick={() => action.run(send)}
            >
              {t('panelExtras.feedback.sendReply')}
            </Button>
          </>
        )}
      </DialogFooter>
    </>
  )
}

/**
 * Also used for the rows of the ticket list, so it takes the summary and needs neither content nor
 * replies. Any status other than 'closed' gets the accent tone.
 */
export function TicketFacts({ ticket: { category, createdAt, status } }: { ticket: TicketSummary }) {
  return (
    <span className="ticket-facts">
      {labelOf(TICKET_CATEGORY_LABELS, category)} · {formatShortDateTime(createdAt, { autoYear: true })}
      <Badge tone={status === 'closed' ? 'neutral' : 'accent'}>{labelOf(TICKET_STATUS_LABELS, status)}</Badge>
    </span>
  )
}

/**
 * Puts the user's original message first, then the replies in the order they come. Replies are
 * keyed by position, which suits a list that grows at its end. An automatic reply shows a
 * translated text in place of its stored content, so it follows the language of the interface.
 * Image descriptions count from 1: the attachment at index 0 is number 1.
 */
function Conversation({ ticket }: { ticket: Ticket }) {
  const { t } = useI18n()
  return (
    <>
      <div className="ticket-message">
        <h3>{ticket.subject}</h3>
        <TicketFacts ticket={ticket} />
        <p>{ticket.content}</p>
        <div className="ticket-images">
          {ticket.attachments.map(({ url }, index) => (
            <a key={url} href={resolveOperationsUrl(url)} target="_blank" rel="noreferrer">
              <img src={resolveOperationsUrl(url)} alt={t('panelExtras.feedback.imageAlt', { number: index + 1 })} />
            </a>
          ))}
        </div>
      </div>
      {ticket.replies.map(({ author, content, createdAt }, index) => (
        <div key={index} className="ticket-message">
          <span className="ticket-facts">
            {t(author === 'user' ? 'panelExtras.feedback.you' : 'panelExtras.feedback.automatic')} ·{' '}
            {formatShortDateTime(createdAt, { autoYear: true })}
          </span>
          <p>{author === 'automatic' ? t('panelExtras.feedback.automaticReply') : content}</p>
        </div>
      ))}
    </>
  )
}
