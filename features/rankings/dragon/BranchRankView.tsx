/*
 * Lets the user search and browse ranked branches and open one of them. The parent owns the
 * search, the days, the rows and the open entity, and learns of each wish through a callback; only
 * the text being typed is held here. While an entity is set, the search bar goes away, the list is
 * hidden but stays mounted, and the detail view is drawn beside it. Leaving the detail clears the
 * typed text and the search together.
 */
import { Search, Star } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { MAX_DRAGON_SEARCH_LENGTH, type DragonItem } from '#packages/core/wire/dragonTiger.ts'
import { BranchDetailView, BranchSkeleton } from './BranchDetailView.tsx'
import { signedDragonAmount } from './dragonTexts.ts'
import { SeatName } from './SeatName.tsx'
import type { DragonBoardState } from './useDragonBoard.ts'
import { useSeatWatchStore } from './useSeatWatchStore.ts'

/**
 * The periods on offer, in days.
 */
const WINDOWS = [7, 30, 60, 90, 180]

/**
 * Made once, outside the component. A ref created during rendering would be new each time, and
 * React would detach and attach it again.
 */
const branchesAsOneStop = asOneStop('.rank-row')

interface BranchRankViewProps {
  state: DragonBoardState['seat']
  visible: boolean
  onDaysChange: (days: number) => void
  /** An empty text also leaves the open branch. */
  onSearch: (text: string) => void
  /**
   * Receives the whole item, not just its name.
   */
  onSelectEntity: (item: DragonItem) => void
  /**
   * Serves as the retry of the ranking and of the open branch alike.
   */
  onRefresh: () => void
}

/** The branches that were on the lists most often, or the one that is open. */
export function BranchRankView({
  state,
  visible,
  onDaysChange,
  onSearch,
  onSelectEntity,
  onRefresh,
}: BranchRankViewProps) {
  const { t } = useI18n()
  // The search in force only seeds this draft on mounting; later changes to it from outside do not
  // reach the field.
  const [text, setText] = useState(state.search)
  // Shared by the back button and the phone's back gesture, so both end in the same state: no open
  // branch and an unfiltered ranking.
  const leave = () => {
    setText('')
    onSearch('')
  }
  // The open branch lies over the ranking, as a sheet would.
  usePhoneBackClose(visible && state.entity !== null, leave)
  // One element for two places: the search bar, or the bar of the open branch. The two are never
  // shown together. The select reports its value as text, hence the conversion to a number.
  const windowSelect = (
    <Select
      size="sm"
      aria-label={t('panelExtras.dragonBranch.windowAria')}
      value={state.days}
      options={WINDOWS.map((days) => ({ value: days, label: t('panelExtras.dragonBranch.windowDays', { days }) }))}
      onChange={({ target }) => onDaysChange(Number(target.value))}
    />
  )
  return (
    <>
      {!state.entity && (
        <form
          className="rankings-bar"
          role="search"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page.
            event.preventDefault()
            onSearch(text)
          }}
        >
          <SearchField
            size="sm"
            aria-label={t('panelExtras.dragonBranch.searchAria')}
            placeholder={t('panelExtras.dragonBranch.searchPlaceholder')}
            maxLength={MAX_DRAGON_SEARCH_LENGTH}
            value={text}
            onChange={({ target }) => {
              // Typing changes only the draft; a search that is not empty waits for the
              // submission.
              setText(target.value)
              // The cross of the field empties it without a submission.
              if (!target.value) onSearch('')
            }}
          />
          {windowSelect}
        </form>
      )}
      {/* It keeps its place while the user looks at a branch. */}
      <div className="rankings-list" hidden={state.entity !== null} aria-busy={state.loading}>
        <Ranking state={state} onSelectEntity={onSelectEntity} onRefresh={onRefresh} />
      </div>
      {state.entity && (
        <BranchDetailView state={state} windowSelect={windowSelect} onBack={leave} onRetry={onRefresh} />
      )}
    </>
  )
}

/**
 * An error comes first, then loading. Unlike the stocks of an open branch, the ranked rows give
 * way to the skeleton on each load, even if there are old ones.
 */
function Ranking({
  state,
  onSelectEntity,
  onRefresh,
}: Pick<BranchRankViewProps, 'state' | 'onSelectEntity' | 'onRefresh'>) {
  const { t } = useI18n()
  if (state.error !== null) {
    return (
      <ErrorState message={t('panelExtras.dragonBranch.rankLoadFailed')} detail={state.error} onRetry={onRefresh} />
    )
  }
  if (state.loading) return <BranchSkeleton />
  if (state.items.length === 0) {
    return <EmptyState icon={<Icon icon={Search} size="lg" />} title={t('panelExtras.dragonBranch.empty')} />
  }
  // The column heads lie outside the list that carries the ref, and are hidden from screen
  // readers.
  return (
    <>
      <div className="rank-row rank-row--head" aria-hidden>
        <span>#</span>
        <span>{t('panelExtras.dragonBranch.colBranch')}</span>
        <span>{t('panelExtras.dragonBranch.colTotalNet')}</span>
      </div>
      <ol ref={branchesAsOneStop} className="rank-rows" aria-label={t('panelExtras.dragonBranch.title')}>
        {state.items.map((item) => (
          <li key={item.entryId}>
            <BranchRow item={item} onSelect={onSelectEntity} />
          </li>
        ))}
      </ol>
    </>
  )
}

/**
 * The whole row is one button that hands its item back. Missing counts read as 0, while a missing
 * net amount goes to the formatter as it is and only its sign becomes 0.
 */
function BranchRow({ item, onSelect }: { item: DragonItem; onSelect: (item: DragonItem) => void }) {
  const { t } = useI18n()
  const { displayName } = item.subject
  // Looked up by display name, as in the detail view, so a star set there also appears here.
  const isWatched = useSeatWatchStore(({ seats }) => seats.includes(displayName))
  const net = readDragonMetric(item, 'totalNet')
  return (
    <button type="button" className="rank-row" onClick={() => onSelect(item)}>
      <span>{item.position}</span>
      <span className="rank-row__name">
        <SeatName name={displayName} />
        {isWatched && <Icon icon={Star} size="sm" className="seat-star" />}
      </span>
      <span data-sign={Math.sign(net ?? 0)}>{signedDragonAmount(net)}</span>
      <span className="rank-row__under">
        {t('panelExtras.dragonBranch.times', { count: readDragonMetric(item, 'appearances') ?? 0 })} ·{' '}
        {t('panelExtras.dragonBranch.stocks', { count: readDragonMetric(item, 'stockCount') ?? 0 })}
      </span>
      <span className="rank-row__under">{String(item.metrics['lastTradeDate'] ?? MISSING_NUMBER).slice(-5)}</span>
    </button>
  )
}
