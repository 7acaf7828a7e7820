/*
 * Decides what the bar below a board tells the user, then draws it. buildMeBar reduces the page,
 * the state of today's question and the sign-in to one model, and BoardMeBar turns that model into
 * a text and the fitting buttons. The order of the tests matters, because several can hold at once
 * and the first one wins. TodayActions adds the step for today's question wherever a model carries
 * one.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { formatBoardRankLine } from '#features/training-hub/hub/hubTexts.ts'
import type { BoardPage } from '#features/training-hub/model/boardPage.ts'
import { FinishedActions } from '#features/training-hub/official/OfficialStanding.tsx'
import type { OfficialDrillStatus } from '#features/training-hub/official/officialStatus.ts'
import type { LobbyOfficialState } from '#features/training-hub/official/officialTexts.ts'
import { promptBoardName } from '#features/training-hub/profile/boardNamePrompt.ts'

/**
 * `kind` tells which other fields exist, so the switch below can read `today` or `rank` without
 * further checks.
 */
export type MeBarModel =
  | { kind: 'guest' | 'off' | 'join' | 'drawdown' }
  /** `today` only on the board of today, where the day's question can still be played. */
  | { kind: 'ranked'; rank: number; today: OfficialDrillStatus | null }
  | { kind: 'todo' | 'active'; today: OfficialDrillStatus }
  | { kind: 'unranked'; today: OfficialDrillStatus | null; isCurrent: boolean }

/** What the bar below the board says of the user. Null until it is known. */
export function buildMeBar(page: BoardPage, official: LobbyOfficialState, isSignedIn: boolean): MeBarModel | null {
  // Comes before the page is read, so a guest gets the hint even when the page holds nothing about
  // a user.
  if (!isSignedIn) return { kind: 'guest' }
  const { me, isCurrent } = page
  if (!me) return null
  // The current week or month is not enough; it has to be the current day board.
  const isToday = me.period === 'day' && isCurrent
  // Waits rather than saying something that the loaded status could overturn a moment later. Other
  // boards do not depend on that status and go on at once.
  if (isToday && official.phase === 'loading') return null
  // Null on any other board, and also when the status could not be had. The tests below then go by
  // the board's data alone.
  const today = isToday && official.phase === 'ready' ? official.status : null
  // Stands before the tests of today's question, so a user who is off the board is told so even
  // with a question still to play.
  if (me.reason === 'off') return { kind: 'off' }
  // An unplayed question outranks a place already held, because playing is the next step.
  if (today && (today.phase === 'none' || today.phase === 'open')) return { kind: 'todo', today }
  // Comes before the active attempt: someone ranked 5th with an attempt under way sees the place,
  // and `today` still brings the button to continue.
  if (me.rank) return { kind: 'ranked', rank: me.rank, today }
  // Reached without a rank, so the running attempt is all there is to tell.
  if (today?.phase === 'active') return { kind: 'active', today }
  // A name changes nothing on a board that has closed.
  if (me.reason === 'no_name' && isCurrent) return { kind: 'join' }
  if (me.reason === 'drawdown') return { kind: 'drawdown' }
  // A day whose attempts are all void has ended without a result that could still be placed.
  return { kind: 'unranked', today: today?.scoredSessionId ? today : null, isCurrent }
}

/**
 * What the buttons of the bar may trigger. BoardMeBar spreads the whole set into TodayActions,
 * which passes it on to FinishedActions.
 */
export interface MeBarActions {
  onLocate: () => void
  onEnter: () => void
  onReview: (sessionId: string) => void
  onSettings: () => void
  onRechallengeAccepted: () => void
}

interface BoardMeBarProps extends MeBarActions {
  model: MeBarModel
  page: BoardPage
}

/** The user's place, and the next step. */
export function BoardMeBar({ model, page, ...actions }: BoardMeBarProps) {
  const { t } = useI18n()
  const text = (name: string) => t(`drillUi.board.${name}`)
  // Serves the kinds that need one sentence and at most one button; without `button` the sentence
  // stands alone.
  const line = (said: string, button?: { label: string; onClick: () => void }) => (
    <>
      <p>{said}</p>
      {button && (
        <Button variant="primary" onClick={button.onClick}>
          {button.label}
        </Button>
      )}
    </>
  )
  const content = () => {
    switch (model.kind) {
      case 'guest':
        return line(text('guestHint'), {
          label: t('drillUi.mine.loginAction'),
          onClick: () => requestLogin('account', { thenBack: true }),
        })
      case 'off':
        return line(text('meBarOffHint'), { label: text('meBarOff'), onClick: actions.onSettings })
      case 'join':
        return line(text('meBarJoinHint'), { label: text('meBarJoin'), onClick: () => void promptBoardName() })
      case 'drawdown':
        return line(text('meBarDrawdown'))
      case 'todo':
      case 'active':
        return (
          <>
            <p>{text(`headline.${model.kind}`)}</p>
            <TodayActions today={model.today} {...actions} />
          </>
        )
      // Three texts are possible: no result, in a present or a past wording; a finished attempt
      // without a trade; or a result whose place is still pending.
      case 'unranked': {
        const { today, isCurrent } = model
        // `today` is tested first, since `noTrade` can be read just when there is a scored
        // session.
        const said = !today
          ? text(isCurrent ? 'meBarNone' : 'meBarNonePast')
          : today.noTrade
            ? t('drillLobbyUi.official.rankNoTrade')
            : text('headline.pending')
        return (
          <>
            <p>{said}</p>
            {today && <TodayActions today={today} {...actions} />}
          </>
        )
      }
      case 'ranked': {
        const { rank, today } = model
        // The assertion relies on buildMeBar, which gives 'ranked' only after finding `me`. Model
        // and page must therefore come from the same data. The model's rank is put over the one in
        // `me`, which may be null by its type.
        const { headline, parts } = formatBoardRankLine({ ...page.me!, rank }, !page.isCurrent, t)
        // The place itself is a button that leads to the user's row. Its parts serve as their own
        // keys, so they have to differ from one another.
        return (
          <>
            <button
              type="button"
              aria-description={t('drillUi.board.meBarLocateAria', { rank })}
              onClick={actions.onLocate}
            >
              <strong>{headline}</strong>
              {parts.map((part) => (
                <span key={part}> · {part}</span>
              ))}
            </button>
            {today && <TodayActions today={today} {...actions} />}
          </>
        )
      }
    }
  }
  return (
    <section className="board-me" aria-label={text('meBarAria')} data-kind={model.kind}>
      {content()}
    </section>
  )
}

function TodayActions({ today, ...actions }: MeBarActions & { today: OfficialDrillStatus }) {
  const { t } = useI18n()
  const { phase } = today
  // A finished question has its own set of actions. In any other phase there is one button with
  // the same handler, which says continue for an active attempt and start otherwise.
  if (phase === 'finished') return <FinishedActions status={today} {...actions} />
  return (
    <Button variant="primary" onClick={actions.onEnter}>
      {t(phase === 'active' ? 'drillUi.arena.continue' : 'drillLobbyUi.official.start')}
    </Button>
  )
}
