/*
 * Lists a player's questions in groups by day, with a switch of scope and keyboard movement
 * between rows. SessionRecordsList holds the scope and passes it to the reader hook, whose items,
 * status and paging go to Records. That picks between error, loading, empty and list, and
 * groupByDay makes the sections. Arrow keys are handled once on the container and work on the DOM,
 * so movement crosses from one day to the next.
 */
import { History } from 'lucide-react'
import { useMemo, useState, type KeyboardEvent, type ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import type { DrillScope } from '#features/training/session/drillApi.ts'
import type { DrillProgress } from '#features/training/session/drillViewStore.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'
import { LoadMore } from '#features/training-hub/board/LoadMore.tsx'
import type { SessionListItem } from '#features/training-hub/model/hubModel.ts'
import { dayText } from '#features/training-hub/model/periods.ts'
import { HubSection } from './HubSection.tsx'
import { useDrillSessionList } from './hubReaders.ts'
import { SessionRecordRow } from './SessionRecordRow.tsx'

const SCOPES = [
  { value: 'all', name: 'scopeAll' },
  { value: 'official', name: 'scopeOfficial' },
  { value: 'personal', name: 'scopePersonal' },
] as const

/**
 * An absent onStartOfficial leaves the empty state without a button, and an absent onContinue
 * disables running rows.
 */
interface SessionRecordsListProps {
  /** Absent for the user's own questions. */
  userId?: string
  self: boolean
  hideSymbols?: boolean
  recordsHidden?: boolean
  /** A change reads them anew. */
  version?: number
  /**
   * Belongs to a single session. Only the row whose id matches gets the progress; the others
   * receive null.
   */
  activeProgress?: { sessionId: string | null; progress: DrillProgress } | null
  onOpenReview: (sessionId: string) => void
  onStartOfficial?: (() => void) | undefined
  onContinue?: ((record: SessionListItem) => void) | undefined
  footer?: ReactNode
}

/** A player's questions by day, those that still run first. */
export function SessionRecordsList(props: SessionRecordsListProps) {
  const { t } = useI18n()
  const [scope, setScope] = useState<DrillScope>('all')
  const { userId, recordsHidden = false, version, footer } = props
  // Nothing needs reading when the caller already knows that the records are hidden, so the reader
  // is switched off.
  const list = useDrillSessionList({ enabled: !recordsHidden, scope, userId, version })
  // The reader can report hidden records as well, so either source is enough to replace both list
  // and scope switch with the note.
  const isHidden = recordsHidden || list.recordsHidden
  const text = (name: string) => t(`drillUi.records.${name}`)
  return (
    <HubSection
      title={text('title')}
      afterTitle={
        !isHidden && (
          <Segmented
            size="xs"
            aria-label={text('scopeAria')}
            options={SCOPES.map(({ value, name }) => ({ value, label: text(name) }))}
            value={scope}
            onChange={setScope}
          />
        )
      }
    >
      {isHidden ? <p className="hub-note">{text('hidden')}</p> : <Records {...props} scope={scope} list={list} />}
      {footer}
    </HubSection>
  )
}

interface RecordsProps extends SessionRecordsListProps {
  scope: DrillScope
  list: ReturnType<typeof useDrillSessionList>
}

function Records({
  scope,
  list,
  self,
  hideSymbols,
  activeProgress,
  onOpenReview,
  onStartOfficial,
  onContinue,
}: RecordsProps) {
  const { t } = useI18n()
  const { items, status, hasMore } = list
  const groups = useMemo(() => groupByDay(items, t), [items, t])
  // The status matters only while there are no items. Once rows exist they stay, and LoadMore
  // below them receives the list's state.
  if (items.length === 0) {
    if (status === 'error') return <ErrorState className="error-state--compact" onRetry={list.reload} />
    // No items but hasMore doesn't mean an empty history. LoadMore is rendered next to the
    // skeleton so that the reading can go on.
    if (status === 'loading' || hasMore) {
      return (
        <>
          <SkeletonRows count={4} />
          <LoadMore {...list} />
        </>
      )
    }
    // Other players get one note for every scope. The larger empty state with its start button is
    // left for the user's own 'all' and 'official' lists.
    if (!self || scope === 'personal') {
      return <p className="hub-note">{t(self ? 'drillUi.records.emptyPersonal' : 'drillUi.records.emptyOthers')}</p>
    }
    return (
      <EmptyState
        className="empty-state--compact"
        icon={<Icon icon={History} size="lg" />}
        title={t(scope === 'official' ? 'drillUi.records.emptyOfficial' : 'drillUi.mine.emptyTitle')}
        secondaryAction={onStartOfficial && { label: t('drillLobbyUi.official.start'), onClick: onStartOfficial }}
      />
    )
  }
  return (
    <div className="session-records" onKeyDown={moveAmongRecords}>
      {groups.map(({ day, title, records }) => (
        <section key={day}>
          <h4>{title}</h4>
          <ul>
            {records.map((record) => (
              <SessionRecordRow
                key={record.sessionId}
                record={record}
                hideSymbol={hideSymbols === true}
                progress={activeProgress?.sessionId === record.sessionId ? activeProgress.progress : null}
                onOpen={() => onOpenReview(record.sessionId)}
                onContinue={onContinue && (() => onContinue(record))}
              />
            ))}
          </ul>
        </section>
      ))}
      <LoadMore {...list} />
    </div>
  )
}

interface RecordGroup {
  day: number | null
  title: string
  records: SessionListItem[]
}

/** The days are those of the official questions, which begin at midnight in the edition's zone. */
export function groupByDay(items: readonly SessionListItem[], t: Translate): RecordGroup[] {
  const zone = drillEditionTimeZone()
  const today = zonedDay(Date.now(), zone)
  // Null marks running questions, which belong to no day. A finished one counts for the day it
  // ended, so a question begun before midnight and ended after it stands under the later day.
  const dayOf = ({ status, startedAt, finishedAt }: SessionListItem) =>
    status === 'active' ? null : zonedDay(finishedAt ?? startedAt, zone)
  const titleOf = (day: number | null) => {
    if (day === null) return t('drillUi.records.active')
    if (day === today) return t('drillUi.records.today')
    // Days are whole numbers, so yesterday is today − 1: with today at 20,000, day 19,999 is
    // yesterday and 19,998 gets a date.
    return day === today - 1 ? t('drillUi.records.yesterday') : dayText(day)
  }
  // Not by title, which is the same for a day of last year.
  const groups = new Map<number | null, SessionListItem[]>()
  // A Map keeps the order in which keys first come in. Putting running items first therefore
  // places their group on top, while the other days and the rows within them keep the order of the
  // items.
  const running = items.filter(({ status }) => status === 'active')
  for (const item of [...running, ...items.filter(({ status }) => status !== 'active')]) {
    const day = dayOf(item)
    groups.set(day, [...(groups.get(day) ?? []), item])
  }
  return [...groups].map(([day, records]) => ({ day, title: titleOf(day), records }))
}

/**
 * Each move turns the current position into the next and stays within the list. With 5 rows,
 * ArrowDown at position 4 stays at 4, and ArrowUp at 0 stays at 0.
 */
const KEY_MOVES: Record<string, (position: number, count: number) => number> = {
  ArrowDown: (position, count) => Math.min(count - 1, position + 1),
  ArrowUp: (position) => Math.max(0, position - 1),
  Home: () => 0,
  End: (_position, count) => count - 1,
}

function moveAmongRecords(event: KeyboardEvent<HTMLElement>): void {
  // Read from the DOM at each key press, so newly loaded rows count at once. Disabled rows can't
  // take focus and are skipped.
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('.session-record:enabled')]
  const position = rows.indexOf(document.activeElement as HTMLElement)
  const move = KEY_MOVES[event.key]
  // Other keys have no move, and a position of −1 means that the focus is elsewhere in the
  // container, as on a control of LoadMore. Both keep the browser's own behaviour.
  if (!move || position < 0) return
  // Stops the page from scrolling along with the focus, and so comes only after the check above.
  event.preventDefault()
  rows[move(position, rows.length)]?.focus()
}
