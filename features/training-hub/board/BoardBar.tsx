/*
 * Draws the toolbar above a ranking board and reports each action through callbacks; apart from a
 * focus ref it keeps no state. BoardBar picks what fits the tab and the sign-in: the scope switch
 * needs both a period board and a signed-in user, while the period steps, search and rewards need
 * just a period board. Callbacks that may be null double as availability, which Action turns into
 * a disabled button. The rules button stays for every tab and changes its texts for the league.
 */
import { ChevronLeft, ChevronRight, LocateFixed, Search, Settings } from 'lucide-react'
import { useRef, type Ref } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { formatWholePercent } from '#features/training/archive/trainingFormat.ts'
import {
  LEAGUE_MOVING_SHARE,
  MAX_RANKED_DRAWDOWN,
  MIN_REWARDED_PLAYERS,
  OFFICIAL_QUESTIONS,
} from '#packages/core/training/officialRules.ts'
import { BOARD_PERIODS, type BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { periodTabText } from '#features/training-hub/hub/hubTexts.ts'
import type { RewardPlan } from '#features/training-hub/model/rewards.ts'
import { RulesButton } from '#features/training-hub/official/RulesButton.tsx'
import { RewardPlanButton } from './RewardPlanButton.tsx'

/**
 * The league is a tab but not a period, so code that needs a BoardPeriod must rule it out first.
 */
export type BoardTab = BoardPeriod | 'league'
export type BoardScope = 'all' | 'following'

interface BoardBarProps {
  tab: BoardTab
  onTab: (tab: BoardTab) => void
  isSignedIn: boolean
  scope: BoardScope
  onScope: (scope: BoardScope) => void
  /** Leads to the list of those whom the user follows. */
  onFollows: () => void
  /** The shown period, and how to reach its neighbours. A direction without a period has no step. */
  periodLabel: string
  /**
   * Null leaves the arrow in its place but disabled, so the bar does not shift at the first or
   * last period.
   */
  onPrevious: (() => void) | null
  onNext: (() => void) | null
  /** Null while the present period is shown. */
  onCurrent: (() => void) | null
  status: string
  /** Null while no search is open. */
  search: string | null
  /**
   * An empty text opens the search or keeps it open with nothing typed; null closes it. The two
   * must not be treated alike.
   */
  onSearch: (text: string | null) => void
  onLocate: (() => void) | null
  plan: RewardPlan | null
  onSettings: () => void
}

/** Which board is shown, and what can be done with it. */
export function BoardBar(props: BoardBarProps) {
  const { t } = useI18n()
  const { tab, onTab, isSignedIn, scope, onScope, onFollows, onSettings } = props
  const text = (name: string) => t(`drillUi.board.${name}`)
  // The cast widens the values to BoardTab, so that the league option fits into the same list.
  const periods = BOARD_PERIODS.map((value) => ({ value: value as BoardTab, label: periodTabText(value, t) }))
  // Guests get the period tabs alone, so the league cannot be picked from here without signing in.
  const tabs = isSignedIn ? [...periods, { value: 'league' as const, label: t('drillUi.league.tab') }] : periods
  // TypeScript narrows `tab` through this constant. BoardControls therefore gets `tab` again after
  // the spread, because `props.tab` still has the wider type that includes the league.
  const isBoard = tab !== 'league'
  return (
    <div className="board-bar">
      <Segmented aria-label={text('periodAria')} options={tabs} value={tab} onChange={onTab} />
      {isBoard && isSignedIn && (
        <Segmented
          aria-label={text('scope.aria')}
          options={(['all', 'following'] as const).map((value) => ({ value, label: text(`scope.${value}`) }))}
          value={scope}
          onChange={onScope}
        />
      )}
      {isBoard && isSignedIn && scope === 'following' && (
        <Button size="sm" variant="ghost" className="board-bar__way" onClick={onFollows}>
          {text('scope.manage')}
        </Button>
      )}
      {isBoard && <BoardControls {...props} tab={tab} />}
      <BoardRules isLeague={!isBoard} />
      {isSignedIn && <Action icon={Settings} label={text('settingsButton')} onClick={onSettings} />}
    </div>
  )
}

/**
 * The controls that make sense for a period: stepping, returning to the present, searching,
 * locating the user and the rewards. The status text and the search field share one place, so
 * opening the search hides the status.
 */
function BoardControls({
  tab,
  periodLabel,
  onPrevious,
  onNext,
  onCurrent,
  status,
  search,
  onSearch,
  onLocate,
  plan,
}: BoardBarProps & { tab: BoardPeriod }) {
  const { t } = useI18n()
  const text = (name: string) => t(`drillUi.board.${name}`)
  // Compared with null and not tested for truth, since an emptied field would otherwise close
  // itself.
  const isSearching = search !== null
  // Kept so that focus has somewhere to go when Escape removes the search field.
  const searchToggle = useRef<HTMLButtonElement>(null)
  return (
    <>
      <div className="board-bar__period" role="group" aria-label={text('stepAria')}>
        <Action icon={ChevronLeft} label={text('prevPeriod')} onClick={onPrevious} />
        <strong aria-live="polite">{periodLabel}</strong>
        <Action icon={ChevronRight} label={text('nextPeriod')} onClick={onNext} />
      </div>
      {onCurrent && (
        <Button size="sm" variant="ghost" className="board-bar__way" onClick={onCurrent}>
          {text(BACK_TO[tab])}
        </Button>
      )}
      {isSearching ? (
        <SearchField
          size="sm"
          data-autofocus
          autoFocus
          className="board-bar__search"
          aria-label={text('searchAria')}
          value={search}
          onChange={(event) => onSearch(event.target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Escape belongs to the composition and must not
            // close the search.
            if (event.key !== 'Escape' || isComposingKeyEvent(event)) return
            event.preventDefault()
            // Keeps the event from handlers further up, where Escape could also close what
            // surrounds the board.
            event.stopPropagation()
            onSearch(null)
            // The toggle is rendered whether or not a search is open, so it can take the focus
            // before the field disappears. Without this, keyboard users would lose their place.
            searchToggle.current?.focus()
          }}
        />
      ) : (
        <span className="board-bar__status" title={status}>
          {status}
        </span>
      )}
      <Action
        ref={searchToggle}
        icon={Search}
        label={text('searchToggle')}
        isPressed={isSearching}
        onClick={() => onSearch(isSearching ? null : '')}
      />
      <Action icon={LocateFixed} name="locate" label={text('locateMe')} onClick={onLocate} />
      {plan?.enabled && <RewardPlanButton period={tab} plan={plan} isCurrent={!onCurrent} />}
    </>
  )
}

/**
 * What a bar button needs. The label serves both as the tooltip and as the accessible name, since
 * the button shows an icon alone.
 */
interface ActionProps {
  ref?: Ref<HTMLButtonElement>
  icon: Glyph
  /** For a style of its own. */
  name?: string
  label: string
  isPressed?: boolean
  /** Null while there is nothing to do. */
  onClick: (() => void) | null
}

/**
 * With a null `onClick` the button is disabled and gets no handler at all. An undefined
 * `isPressed` leaves out `aria-pressed`, so ordinary buttons are not announced as toggles.
 */
function Action({ ref, icon, name, label, isPressed, onClick }: ActionProps) {
  return (
    <Tooltip content={label}>
      <IconButton
        ref={ref}
        icon={<Icon icon={icon} />}
        aria-label={label}
        aria-pressed={isPressed}
        data-action={name}
        disabled={!onClick}
        {...(onClick && { onClick })}
      />
    </Tooltip>
  )
}

/**
 * The Record type demands an entry for every BoardPeriod, so adding a period fails to compile
 * until its wording is named here.
 */
const BACK_TO: Record<BoardPeriod, string> = { day: 'backToDay', week: 'backToWeek', month: 'backToMonth' }
/**
 * Suffixes of translation keys, in the order shown. Another rule needs both its text and its
 * suffix here.
 */
const BOARD_RULES = ['rule1', 'rule2', 'rule3', 'rule4']
const LEAGUE_RULES = ['rule1', 'rule2', 'rule3']

/** The figures are those that the service goes by. */
function BoardRules({ isLeague }: { isLeague: boolean }) {
  const { t } = useI18n()
  const family = isLeague ? 'drillUi.league' : 'drillUi.board'
  // One set of figures goes to every rule of both families, so a text can name any of them as a
  // placeholder.
  const figures = {
    questions: OFFICIAL_QUESTIONS,
    drawdown: formatWholePercent(MAX_RANKED_DRAWDOWN),
    players: MIN_REWARDED_PLAYERS,
    share: formatWholePercent(LEAGUE_MOVING_SHARE),
  }
  return (
    <RulesButton
      label={t('drillUi.board.rulesButton')}
      title={t(`${family}.rulesTitle`)}
      rules={(isLeague ? LEAGUE_RULES : BOARD_RULES).map((rule) => t(`${family}.${rule}`, figures))}
    />
  )
}
