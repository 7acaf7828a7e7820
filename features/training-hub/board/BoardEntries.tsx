/*
 * Draws the players of a board, as a podium for the first three and as table rows. Both forms hand
 * their content to EntryButton, which makes the entry clickable and marks the user and the
 * selected player. It also gathers the entry's facts once, for the tooltip and for the spoken
 * description. The period steers the wording throughout: a day board tells the time taken, the
 * longer ones the number of days.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import type { BoardEntry, BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { HonorBadge } from '#features/training-hub/honors/badges.tsx'
import { honorTooltipTitle } from '#features/training-hub/honors/honorTexts.ts'
import { DrillAvatar } from '#features/training-hub/hub/DrillAvatar.tsx'
import { elapsedText, periodStatsText, SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import { Rate } from '#features/training-hub/hub/Rate.tsx'
import { placeTone } from '#features/training-hub/model/honors.ts'
import type { RewardPlan } from '#features/training-hub/model/rewards.ts'
import { Confetti, Wreath } from './podiumArt.tsx'
import { rewardEntryText } from './rewardTexts.ts'

const HOVER_DELAY_MS = 150
/**
 * The first place gets the larger portrait, 48 pixels against 40 for the other two.
 */
const FIRST_AVATAR_PX = 48
const AVATAR_PX = 40

/**
 * What every entry of a board shares. Podium and rows pass these on to EntryButton by spreading,
 * so a new field here also reaches it.
 */
export interface EntriesProps {
  period: BoardPeriod
  plan: RewardPlan | null
  /** The player shown beside the board. */
  selectedId: string | null
  /**
   * Compared with an entry's `userId` to find the user's own entry; null matches none of them.
   */
  ownId: string | null
  onOpen: (userId: string) => void
}

/** The first three, the best in the middle. */
export function BoardPodium({ entries, ...props }: EntriesProps & { entries: readonly BoardEntry[] }) {
  // Without this an empty board would still show the confetti.
  if (entries.length === 0) return null
  return (
    <div className="podium">
      <Confetti />
      <ol>
        {entries.slice(0, 3).map((entry) => {
          // placeTone may give nothing for a rank; such an entry on the podium is drawn as bronze.
          const tone = placeTone(entry.rank) ?? 'bronze'
          return (
            <li key={entry.rank} data-medal={tone}>
              <EntryButton entry={entry} className="podium__card" {...props}>
                <span className="podium__crest">
                  <Wreath tone={tone} />
                  <DrillAvatar
                    name={entry.name}
                    src={entry.avatar}
                    size={entry.rank === 1 ? FIRST_AVATAR_PX : AVATAR_PX}
                  />
                </span>
                <span className="podium__name">
                  <strong>{entry.name}</strong>
                  {entry.userId === props.ownId && <MeTag />}
                </span>
                <span className="podium__result">
                  <Rate rate={entry.equityReturn} /> <SubLine entry={entry} period={props.period} />
                </span>
              </EntryButton>
              <span className="podium__block" aria-hidden>
                {entry.rank}
              </span>
            </li>
          )
        })}
      </ol>
    </div>
  )
}

/**
 * The cells must keep the order and number of those in BoardRow, since the two are matched by
 * position alone. The head is hidden from screen readers, which get a full description with each
 * entry instead.
 */
export function BoardHead({ period }: { period: BoardPeriod }) {
  const { t } = useI18n()
  const text = (name: string) => t(`drillUi.board.${name}`)
  return (
    <div className="board-row board-row--head" aria-hidden>
      <span>{text('colRank')}</span>
      <span>{text('colUser')}</span>
      <span>{text(period === 'day' ? 'colReturn' : 'colCumulative')}</span>
      <span>{text('change.col')}</span>
      <span className="board-row__trades">{t('drillUi.perf.kpiTrades')}</span>
      <span className="board-row__time">{text(period === 'day' ? 'colElapsed' : 'colDays')}</span>
    </div>
  )
}

/**
 * One line of the table. The first honor alone gets a badge, and that badge takes neither focus
 * nor a tooltip, because it sits inside a button that has its own.
 */
export function BoardRow({ entry, ...props }: EntriesProps & { entry: BoardEntry }) {
  const { t } = useI18n()
  // `stats` and `days` may be absent. `??` puts the placeholder just there, so a player with 0
  // trades still shows 0.
  const { rank, name, avatar, provisional, honors, userId, stats } = entry
  return (
    <li>
      <EntryButton entry={entry} className="board-row" {...props}>
        <span className="board-row__rank" data-medal={placeTone(rank)}>
          {rank}
        </span>
        <span className="board-player">
          <DrillAvatar name={name} src={avatar} />
          <span className="board-player__name">{name}</span>
          {userId === props.ownId && <MeTag />}
          {provisional && <Badge>{t('drillUi.board.provisional')}</Badge>}
          {honors[0] && <HonorBadge badge={honors[0]} size="sm" focusable={false} tooltip={false} />}
        </span>
        <Rate rate={entry.equityReturn} />
        <RankChange change={entry.rankChange} />
        <span className="board-row__trades">{stats?.trades ?? MISSING_NUMBER}</span>
        <span className="board-row__time">
          {props.period === 'day' ? elapsedText(entry.durationMs, t) : (entry.days ?? MISSING_NUMBER)}
        </span>
      </EntryButton>
    </li>
  )
}

function MeTag() {
  const { t } = useI18n()
  return <Badge tone="accent">{t('drillUi.board.meTag')}</Badge>
}

/**
 * The outer class and the children come from the caller, so podium and row look different but
 * behave alike.
 */
interface EntryButtonProps extends EntriesProps {
  entry: BoardEntry
  className: string
  children: ReactNode
}

function EntryButton({ entry, className, period, plan, selectedId, ownId, onOpen, children }: EntryButtonProps) {
  const { t } = useI18n()
  const { rank, userId } = entry
  // An entry without an id is nobody's, so it must not count as the user even if `ownId` were
  // empty as well.
  const isMe = userId !== '' && userId === ownId
  // Computed once so that what a pointer shows and what a screen reader says cannot drift apart.
  const facts = factsOf(entry, period, plan, t)
  // An entry without an id is disabled and has no handler, so `onOpen` does not receive an empty
  // id. `aria-current` marks the user, `aria-pressed` the player shown beside the board; one entry
  // can be both.
  return (
    <Tooltip content={facts.join(SEPARATOR)} placement="bottom" delay={HOVER_DELAY_MS}>
      <button
        type="button"
        className={className}
        aria-description={labelOf(entry, isMe, period, facts, t)}
        aria-current={isMe || undefined}
        aria-pressed={userId === selectedId}
        data-board-item=""
        data-board-rank={rank}
        disabled={!userId}
        onClick={userId ? () => onOpen(userId) : undefined}
      >
        {children}
      </button>
    </Tooltip>
  )
}

/**
 * Collects what is known of an entry in reading order. Unknown facts become empty strings and are
 * filtered out at the end, so joining leaves no stray separators.
 */
function factsOf(entry: BoardEntry, period: BoardPeriod, plan: RewardPlan | null, t: Translate): string[] {
  const { stats, attemptNo, provisional, rankChange, rewardDays, honors } = entry
  const isDay = period === 'day'
  // The question number and the provisional hint belong to day boards alone. A rank change of 0 is
  // skipped like a missing one.
  return [
    isDay && attemptNo ? t('drillUi.board.questionSeq', { no: attemptNo }) : '',
    isDay && provisional ? t('drillUi.board.provisionalHint') : '',
    stats ? periodStatsText(stats, t) : '',
    rankChange ? rankChangeText(rankChange, t) : '',
    honors[0] ? honorTooltipTitle(honors[0], t) : '',
    rewardDays > 0 ? t('drillUi.user.rewardDays', { count: rewardDays }) : '',
    rewardEntryText(entry, plan, t),
  ].filter(Boolean)
}

/**
 * Builds the full sentence for a screen reader. On a week board, an entry with 3 days and a gain
 * of 2 places reads its rank, name and return, then the days, then facts such as the climb.
 */
function labelOf(entry: BoardEntry, isMe: boolean, period: BoardPeriod, facts: readonly string[], t: Translate) {
  const { rank, name, equityReturn, durationMs, days } = entry
  // A duration of 0 counts as unknown here, and the filter below then drops the empty text.
  const sub = period === 'day' ? (durationMs ? elapsedText(durationMs, t) : '') : daysText(days, t)
  return t('drillUi.board.rowAria', {
    rank,
    name: isMe ? t('drillUi.board.nameWithMe', { name }) : name,
    ret: formatTrainingPercent(equityReturn),
    extra: [sub, ...facts].filter(Boolean).join(SEPARATOR),
  })
}

/**
 * Gives an empty text for 0 as well as for null, which callers rely on to leave the part out.
 */
function daysText(days: number | null, t: Translate): string {
  return days ? t('drillUi.rank.days', { count: days }) : ''
}

/**
 * The small line under a podium result, chosen by the same rule as in the spoken description.
 */
function SubLine({ entry: { durationMs, days }, period }: { entry: BoardEntry; period: BoardPeriod }) {
  const { t } = useI18n()
  const text = period === 'day' ? (durationMs ? elapsedText(durationMs, t) : '') : daysText(days, t)
  // An empty text is returned as it is, and React draws nothing for it, not even an empty tag.
  return text && <small>{text}</small>
}

/** Against the period before. */
function RankChange({ change }: { change: number | null }) {
  const { t } = useI18n()
  // No change and no earlier place look the same: both show the placeholder and no arrow.
  if (!change) return <span className="rank-change">{MISSING_NUMBER}</span>
  // The arrow carries the sign, so the number is shown without it: -3 becomes a down arrow and 3.
  return (
    <span className="rank-change" title={rankChangeText(change, t)}>
      <Icon icon={change > 0 ? ArrowUp : ArrowDown} size="sm" aria-hidden />
      {Math.abs(change)}
    </span>
  )
}

/**
 * Expects a change other than 0, since 0 would read as a fall. Both users of this function test
 * for that first.
 */
function rankChangeText(change: number, t: Translate): string {
  return t(change > 0 ? 'drillUi.board.changeUp' : 'drillUi.board.changeDown', { count: Math.abs(change) })
}
