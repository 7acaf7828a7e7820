/*
 * Renders a bar that tells which recorded day is shown and which earlier record it is compared
 * with, and offers a filter by kind of change and a way to other days. It keeps no state of its
 * own: the shown day, the filter and whether the history is open come in as props, and each click
 * goes out through a callback. The bar hands its whole props on to the list of days, which is
 * mounted only while the history is open.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { formatHoldingDayLabel, formatHoldingNumber } from '#features/holdings/holdingNumbers.ts'
import type { HoldingDaySummary } from '#packages/core/wire/holdingDays.ts'
import { CHANGE_KINDS, type ChangeKind } from './recordedRows.ts'
import './HoldingDayChangeBar.css'

interface HoldingDayChangeBarProps {
  /** Whether the recorded days are known. While they are loading, nothing is said about them. */
  state: 'loading' | 'failed' | 'ready'
  onRetry: () => void
  /** The recorded day that is shown. */
  day: string | null
  /**
   * Null where there is no record to compare with. The bar then shows its text for a first record
   * instead of "since".
   */
  prevDay: string | null
  /**
   * Positions for each kind of change. A kind at 0 gets no chip.
   */
  counts: Readonly<Record<ChangeKind, number>>
  filter: ChangeKind | null
  /**
   * Gets null when the pressed chip is clicked again, so at most one kind is filtered by at a
   * time.
   */
  onFilter: (kind: ChangeKind | null) => void
  /** Null while it is loading. */
  history: readonly HoldingDaySummary[] | null
  /** The cursor of the next page. Empty at the end. */
  historyNext: string
  historyOpen: boolean
  onToggleHistory: () => void
  onMoreHistory: () => void
  onPickDay: (day: string) => void
  /** An earlier day that is shown in place of the present. */
  pastDay: string | null
  onBackToToday: () => void
}

/** What has changed since the record before, and the way to earlier days. */
export function HoldingDayChangeBar(props: HoldingDayChangeBarProps) {
  const { t } = useI18n()
  const {
    state,
    onRetry,
    day,
    prevDay,
    counts,
    filter,
    onFilter,
    historyOpen,
    onToggleHistory,
    pastDay,
    onBackToToday,
  } = props
  // Both texts for a missing day ask for `!day` first, so a day that is already known stays on
  // show even if `state` is 'failed'. With no day and `state` 'loading', the span stays empty.
  return (
    <section className="change-bar">
      <div className="change-bar__line">
        {pastDay && <b>{t('holdingDay.view.pastTag', { day: formatHoldingDayLabel(pastDay) })}</b>}
        <span>
          {!day && state === 'ready' && t('holdingDay.view.noRecords')}
          {!day && state === 'failed' && t('holdingDay.timeline.failed')}
          {day &&
            (prevDay
              ? t('holdingDay.view.since', { prev: formatHoldingDayLabel(prevDay) })
              : t('holdingDay.view.first'))}
        </span>
        {!day && state === 'failed' && (
          <Button size="xs" onClick={onRetry}>
            {t('common.retry')}
          </Button>
        )}
        {day && (
          <ToggleChips
            aria-label={t('holdingDay.view.changeAria')}
            options={CHANGE_KINDS.filter((kind) => counts[kind] > 0).map((kind) => ({
              value: kind,
              label: t(`holdingDay.view.changeKind.${kind}`),
              count: counts[kind],
            }))}
            pressed={filter ? [filter] : []}
            onToggle={(kind) => onFilter(kind === filter ? null : kind)}
          />
        )}
        <Button size="xs" variant="ghost" aria-expanded={historyOpen} onClick={onToggleHistory}>
          {t('holdingDay.view.history')}
        </Button>
        {pastDay && (
          <Button size="xs" onClick={onBackToToday}>
            {t('holdingDay.view.backToToday')}
          </Button>
        )}
      </div>
      {historyOpen && <History {...props} />}
    </section>
  )
}

function History({ history, historyNext, onMoreHistory, onPickDay }: HoldingDayChangeBarProps) {
  const { t } = useI18n()
  // Null has to be handled before the length is read. It shows nothing, whereas an empty list is a
  // known result and gets a text.
  if (!history) return null
  if (history.length === 0) return <p>{t('holdingDay.timeline.empty')}</p>
  return (
    <ul aria-label={t('holdingDay.view.history')}>
      {history.map(({ day, count, marketValue, changes }) => (
        <li key={day}>
          <button type="button" onClick={() => onPickDay(day)}>
            <span>{formatHoldingDayLabel(day)}</span>
            <span>{t('holdingDay.timeline.count', { n: count })}</span>
            <span>{formatHoldingNumber(marketValue, 0)}</span>
            <small>{t('holdingDay.timeline.changes', changes)}</small>
          </button>
        </li>
      ))}
      {historyNext && (
        <li>
          <Button size="xs" variant="ghost" onClick={onMoreHistory}>
            {t('holdingDay.timeline.more')}
          </Button>
        </li>
      )}
    </ul>
  )
}
