/*
 * Shows the user's support tickets in a dialog that switches between a list, a single ticket and
 * the form for a new one. A draft in the support store takes precedence over the other two views,
 * so an unfinished ticket comes back when the dialog is opened again. The chosen ticket and the
 * list's filter and page are held one level above the list, which keeps them while another view
 * replaces it. A finished form hands over the new ticket's id through the same state that a click
 * in the list sets, so the new ticket is shown next.
 */
import { Inbox } from 'lucide-react'
import { useCallback, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Pager } from '#app/kit/button/Pager.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { useBeginAtTop } from '#app/kit/loading/useBeginAtTop.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { NewTicketForm } from './NewTicketForm.tsx'
import { EMPTY_DRAFT, setDraft, useSupportStore } from './supportStore.ts'
import { listTickets } from './ticketApi.ts'
import { TicketDetail, TicketFacts } from './TicketDetail.tsx'
import { labelOf, TICKET_STATUS_LABELS } from './ticketLabels.ts'
import './support.css'

const PAGE_SIZE = 20
const FILTERS = ['all', 'open', 'closed'] as const

export function SupportDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  return (
    <TitledDialog
      open={open}
      onOpenChange={onClose}
      size="md"
      fillsNarrowWindow
      className="support-dialog"
      title={t('panelExtras.feedback.title')}
      description={t('panelExtras.feedback.description')}
    >
      <FeedbackTab />
    </TitledDialog>
  )
}

/** The user's tickets, one of them, or the form of a new one. */
function FeedbackTab() {
  const draft = useSupportStore((state) => state.draft)
  const [shownId, setShownId] = useState<string>()
  // Held here and not in TicketList, which unmounts while a ticket or the form is shown. Coming
  // back therefore lands on the same page and filter.
  const [query, setQuery] = useState<TicketQuery>({ filter: 'all', page: 1 })
  // Checked before the chosen ticket, so the form stays until the draft is cleared. When onCreated
  // gets undefined, no ticket is chosen and the list follows.
  if (draft) return <NewTicketForm draft={draft} onCreated={setShownId} />
  return shownId ? (
    <TicketDetail id={shownId} onBack={() => setShownId(undefined)} />
  ) : (
    <TicketList query={query} onQuery={setQuery} onChoose={setShownId} />
  )
}

/**
 * Filter and page change together: a new filter starts again at page 1, since page 3 of all
 * tickets may not exist among the closed ones.
 */
interface TicketQuery {
  filter: (typeof FILTERS)[number]
  page: number
}

interface TicketListProps {
  query: TicketQuery
  onQuery: (query: TicketQuery) => void
  onChoose: (id: string) => void
}

function TicketList({ query, onQuery, onChoose }: TicketListProps) {
  const { t } = useI18n()
  const { filter, page } = query
  // The callback changes only with page or filter, so an unrelated render doesn't pose a new
  // question. The answer carries the query it belongs to, such as "2 open", because the rows on
  // screen may still be those of the previous query. 'all' is sent as no status.
  const {
    value: found,
    error,
    isLoading,
    isOutdated,
    reload,
  } = useAnswer(
    useCallback(
      async () => ({
        ...(await listTickets({ page, limit: PAGE_SIZE, status: filter === 'all' ? undefined : filter })),
        query: `${page} ${filter}`,
      }),
      [page, filter],
    ),
  )
  // That another filter finds nothing says nothing about this one.
  const value = found?.total === 0 && isOutdated ? undefined : found
  // Follows the query of the answer and not the one asked for, so the key changes when the new
  // rows arrive and not already at the click.
  const list = useBeginAtTop<HTMLDivElement>(value?.query)
  // Rounded up, so 41 tickets make 3 pages of at most 20. Without an answer the count is 0.
  // Meanwhile the pager is given both the page of the rows shown and the page asked for, as the
  // two differ during loading.
  const pageCount = Math.ceil((value?.total ?? 0) / PAGE_SIZE)
  return (
    <>
      <DialogBody>
        <FilterChips
          aria-label={t('panelExtras.feedback.statusFilter')}
          options={FILTERS.map((status) => ({
            value: status,
            label: status === 'all' ? t('panelExtras.feedback.all') : labelOf(TICKET_STATUS_LABELS, status),
          }))}
          value={filter}
          onChange={(chosen) => onQuery({ filter: chosen, page: 1 })}
        />
        {!value &&
          (error === undefined ? (
            <SkeletonRows />
          ) : (
            <ErrorState message={t('panelExtras.feedback.loadFailed')} onRetry={reload} />
          ))}
        {value?.total === 0 && (
          <EmptyState
            icon={<Icon icon={Inbox} size="lg" />}
            title={t('panelExtras.feedback.empty')}
            description={t('panelExtras.feedback.emptyDesc')}
          />
        )}
        <div ref={list} className="ticket-list" aria-busy={isLoading}>
          {value?.items.map((ticket) => (
            <button key={ticket.id} type="button" onClick={() => onChoose(ticket.id)}>
              <span>{ticket.subject}</span>
              <TicketFacts ticket={ticket} />
            </button>
          ))}
        </div>
      </DialogBody>
      <DialogFooter>
        <Pager
          className="support-dialog__aside"
          page={value?.page ?? page}
          askedPage={page}
          pageCount={pageCount}
          previousLabel={t('panelExtras.feedback.newer')}
          nextLabel={t('panelExtras.feedback.older')}
          onPage={(wanted) => onQuery({ filter, page: wanted })}
        />
        <Button variant="primary" data-autofocus onClick={() => setDraft(EMPTY_DRAFT)}>
          {t('panelExtras.feedback.newTicket')}
        </Button>
      </DialogFooter>
    </>
  )
}
