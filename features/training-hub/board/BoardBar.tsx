import { ChevronLeft, ChevronRight, CircleQuestionMark, LocateFixed, Search, Settings } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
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
import { RewardPlanButton } from './RewardPlanButton.tsx'

export type BoardTab = BoardPeriod | 'league'
export type BoardScope = 'all' | 'following'

interface BoardBarProps {
  tab: BoardTab
  onTab: (tab: BoardTab) => void
  isSignedIn: boolean
  scope: BoardScope
  onScope: (scope: BoardScope) => void
  /** The shown period, and how to reach its neighbours. A direction without a period has no step. */
  periodLabel: string
  onPrevious: (() => void) | null
  onNext: (() => void) | null
  status: string
  /** Null while no search is open. */
  search: string | null
  onSearch: (text: string | null) => void
  onLocate: (() => void) | null
  plan: RewardPlan | null
  onSettings: () => void
}

/** Which board is shown, and what can be done with it. */
export function BoardBar(props: BoardBarProps) {
  const { t } = useI18n()
  const { tab, onTab, isSignedIn, scope, onScope, onSettings } = props
  const text = (name: string) => t(`drillUi.board.${name}`)
  const periods = BOARD_PERIODS.map((value) => ({ value: value as BoardTab, label: periodTabText(value, t) }))
  const tabs = isSignedIn ? [...periods, { value: 'league' as const, label: t('drillUi.league.tab') }] : periods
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
      {isBoard && <BoardControls {...props} tab={tab} />}
      <BoardRules isLeague={!isBoard} />
      {isSignedIn && <Action icon={Settings} label={text('settingsButton')} onClick={onSettings} />}
    </div>
  )
}

function BoardControls({
  tab,
  periodLabel,
  onPrevious,
  onNext,
  status,
  search,
  onSearch,
  onLocate,
  plan,
}: BoardBarProps & { tab: BoardPeriod }) {
  const { t } = useI18n()
  const text = (name: string) => t(`drillUi.board.${name}`)
  const isSearching = search !== null
  return (
    <>
      <div className="board-bar__period" role="group" aria-label={text('stepAria')}>
        <Action icon={ChevronLeft} label={text('prevPeriod')} onClick={onPrevious} />
        <strong aria-live="polite">{periodLabel}</strong>
        <Action icon={ChevronRight} label={text('nextPeriod')} onClick={onNext} />
      </div>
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
            if (event.key !== 'Escape') return
            event.preventDefault()
            event.stopPropagation()
            onSearch(null)
          }}
        />
      ) : (
        <span className="board-bar__status" title={status}>
          {status}
        </span>
      )}
      <Action
        icon={Search}
        label={text('searchToggle')}
        isPressed={isSearching}
        onClick={() => onSearch(isSearching ? null : '')}
      />
      <Action icon={LocateFixed} name="locate" label={text('locateMe')} onClick={onLocate} />
      {plan?.enabled && <RewardPlanButton period={tab} plan={plan} />}
    </>
  )
}

interface ActionProps {
  icon: Glyph
  /** For a style of its own. */
  name?: string
  label: string
  isPressed?: boolean
  /** Null while there is nothing to do. */
  onClick: (() => void) | null
}

function Action({ icon, name, label, isPressed, onClick }: ActionProps) {
  return (
    <Tooltip content={label}>
      <IconButton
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

const BOARD_RULES = ['rule1', 'rule2', 'rule3', 'rule4']
const LEAGUE_RULES = ['rule1', 'rule2', 'rule3']

/** The figures are those that the service goes by. */
function BoardRules({ isLeague }: { isLeague: boolean }) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const label = t('drillUi.board.rulesButton')
  const family = isLeague ? 'drillUi.league' : 'drillUi.board'
  const figures = {
    questions: OFFICIAL_QUESTIONS,
    drawdown: formatWholePercent(MAX_RANKED_DRAWDOWN),
    players: MIN_REWARDED_PLAYERS,
    share: formatWholePercent(LEAGUE_MOVING_SHARE),
  }
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <IconButton {...button} icon={<Icon icon={CircleQuestionMark} />} aria-label={label} aria-haspopup="dialog" />
      </Tooltip>
      <DropdownPortal
        {...dropdown}
        role="dialog"
        ariaLabel={t(`${family}.rulesTitle`)}
        placement="bottom-end"
        className="ks-popover board-popover"
        autoFocus
      >
        <h3>{t(`${family}.rulesTitle`)}</h3>
        <ul>
          {(isLeague ? LEAGUE_RULES : BOARD_RULES).map((rule) => (
            <li key={rule}>{t(`${family}.${rule}`, figures)}</li>
          ))}
        </ul>
      </DropdownPortal>
    </>
  )
}
