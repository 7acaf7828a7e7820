/*
 * Renders one line about the user's standing in the day's question, with the buttons that fit it.
 * OfficialStanding picks a view by the phase of the status, and each view gathers short facts,
 * drops the empty ones and hands headline, details and buttons to Line. The status and the
 * separately read day standing may disagree for a while, which beatText checks before it compares
 * the user with others. What a button does is mostly left to the callbacks in the props, while the
 * poster dialog is opened from here.
 */
import type { ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import { rechallengeOffer, withCurrentAttemptQuestion } from '#features/training/session/attempts.ts'
import { useDealing } from '#features/training/start/dealing.ts'
import { elapsedText, SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import { Rate } from '#features/training-hub/hub/Rate.tsx'
import type { DayStanding } from '#features/training-hub/model/dayStanding.ts'
import { countOf } from '#features/training-hub/model/fields.ts'
import { openDrillPosterDialog } from '#features/training-hub/useDrillHubStore.ts'
import { JoinAgainButton } from '#features/training-hub/profile/JoinAgainButton.tsx'
import type { OfficialDrillStatus } from './officialStatus.ts'
import {
  formatGapToNext,
  formatOfficialClose,
  formatOfficialQuestionLength,
  formatProgress,
  officialQuestionProgress,
} from './officialTexts.ts'
import { AttemptRechallengeButton } from './rechallenge.tsx'
import { useMinuteTick } from './useMinuteTick.ts'
import './official.css'

export interface OfficialStandingActions {
  /** Begins the day's question, or goes on with it. */
  onEnter: () => void
  /**
   * Called with the session that was scored, which need not be the latest one the user has played.
   */
  onReview: (sessionId: string) => void
  /** Shows the user's row on the day's board. Absent where that board is shown. */
  onBoard?: () => void
  onRechallengeAccepted?: () => void
}

interface StatusProps extends OfficialStandingActions {
  status: OfficialDrillStatus
  /**
   * Left out or null while there is no summary. The line then goes without what is drawn from it.
   */
  standing?: DayStanding | null
}

/** Where the user stands with the day's question, and what can be done about it. */
export function OfficialStanding(props: StatusProps) {
  // The phases none and open look the same to the user: there is a question to begin. For unknown
  // nothing is rendered, so no button is offered on a guess.
  switch (props.status.phase) {
    case 'none':
    case 'open':
      return <Open {...props} />
    case 'active':
      return <Active {...props} />
    case 'finished':
      return <Finished {...props} />
    case 'unknown':
      return null
  }
}

function Open({ status: { today, attempts }, onEnter }: StatusProps) {
  const { t } = useI18n()
  // Feeds the text about closing time, so that it moves on with the tick while the page stays
  // open.
  const nowMs = useMinuteTick()
  const joined = countOf(withCurrentAttemptQuestion(today)['participants'])
  // Parts that do not apply are empty texts. They are filtered out before joining, so no separator
  // is left dangling.
  const detail = [
    timeframeText(today, t),
    formatOfficialQuestionLength(today, t),
    joined > 0 ? t('drillUi.arena.joined', { count: joined }) : '',
    formatOfficialClose(nowMs, t),
  ]
  // The number is that of the attempt about to begin. Without nextSeq it is one more than those
  // used, so after 1 used attempt the button offers number 2.
  const start = attempts
    ? t('drillLobbyUi.official.startNo', { no: attempts.nextSeq ?? attempts.used + 1 })
    : t('drillLobbyUi.official.start')
  return (
    <Line headline={t('drillUi.arena.open')} detail={detail.filter(Boolean).join(SEPARATOR)}>
      <EnterButton variant="primary" onClick={onEnter}>
        {start}
      </EnterButton>
    </Line>
  )
}

function Active({ status: { today, challenging, equityReturn }, onEnter }: StatusProps) {
  const { t } = useI18n()
  const nowMs = useMinuteTick()
  // Without progress to tell, the headline falls back to a general text for a question under way.
  const progress = officialQuestionProgress(today)
  const detail = [
    timeframeText(today, t),
    challenging ? t('drillLobbyUi.official.challenging', { ret: formatTrainingPercent(equityReturn) }) : '',
    formatOfficialClose(nowMs, t),
  ]
  return (
    <Line
      headline={progress ? formatProgress(progress, t) : t('drillUi.arena.active')}
      detail={detail.filter(Boolean).join(SEPARATOR)}
    >
      <EnterButton variant="primary" onClick={onEnter}>
        {t('drillUi.arena.continue')}
      </EnterButton>
    </Line>
  )
}

function Finished({ status, standing = null, ...actions }: StatusProps) {
  const { t } = useI18n()
  const { attempts, practicing, joinBoard, effectiveSeq, equityReturn, durationMs, noTrade } = status
  // Conditions that fail leave false, null or an empty text here, and the filter below removes
  // them. A return of exactly 0 is still shown, because the test is against null and a Rate
  // element is truthy. A duration of 0 is left out. joinBoard hides the counted attempt only when
  // it is false, not when it is unknown.
  const facts: ReactNode[] = [
    attempts &&
      effectiveSeq !== null &&
      joinBoard !== false &&
      t('drillLobbyUi.official.rankedAs', { no: effectiveSeq }),
    !noTrade && equityReturn !== null && <Rate rate={equityReturn} />,
    durationMs && elapsedText(durationMs, t),
    beatText(status, standing, t),
    formatGapToNext(status, standing, t),
    practicing && t('drillUi.arena.practicing'),
  ]
  // The index is taken after filtering, so the first fact that remains has no separator before it,
  // whichever one that is. Somebody who has left the board gets a note and a button to join again,
  // ahead of the usual actions.
  return (
    <Line
      headline={headlineOf(status, t)}
      detail={facts.filter(Boolean).map((fact, index) => (
        <span key={index}>
          {index > 0 && SEPARATOR}
          {fact}
        </span>
      ))}
      note={joinBoard === false ? t('drillSessionUi.endBoardOff') : undefined}
    >
      {joinBoard === false && <JoinAgainButton />}
      <FinishedActions status={status} {...actions} />
    </Line>
  )
}

/** What can be made of the day's result. As long as it can be bettered, that comes before showing it around. */
export function FinishedActions({
  status: { attempts, practicing, scoredSessionId },
  onEnter,
  onReview,
  onBoard,
  onRechallengeAccepted,
}: StatusProps) {
  const { t } = useI18n()
  // Practice rules out a new attempt, so the two are never offered together. While practising, the
  // user sees continue and review. With an offer it is review and the new attempt, and otherwise
  // review, poster and board.
  const offer = practicing ? null : rechallengeOffer(attempts)
  // The poster and the board wait until nothing is left to improve. The poster needs a scored
  // session as well, and the board button needs onBoard.
  const isShown = !practicing && !offer
  return (
    <>
      {practicing && <EnterButton onClick={onEnter}>{t('drillUi.arena.practiceContinue')}</EnterButton>}
      {scoredSessionId && <Button onClick={() => onReview(scoredSessionId)}>{t('drillUi.arena.review')}</Button>}
      {offer && <AttemptRechallengeButton size="md" info={offer} onAccepted={onRechallengeAccepted} />}
      {isShown && scoredSessionId && (
        <Button onClick={() => openDrillPosterDialog(scoredSessionId)}>{t('drillUi.board.headline.poster')}</Button>
      )}
      {isShown && onBoard && <Button onClick={onBoard}>{t('drillSessionUi.viewBoard')}</Button>}
    </>
  )
}

/** Keeps the focus while the day is read, and while the user is asked whether they mean it. */
function EnterButton(props: ButtonProps) {
  // The flag comes from a shared store, so each mounted EnterButton shows loading at once. It is
  // set after the spread and therefore wins over a loading prop from the caller.
  const isAsking = useDealing((state) => state.isAsking)
  return <Button {...props} loading={isAsking} />
}

function timeframeText({ timeframe }: OfficialDrillStatus['today'], t: Translate): string {
  // The timeframe is checked because it may not be a text. An empty one is filtered out by the
  // callers.
  return typeof timeframe === 'string' ? translateTimeframeLabel(timeframe, t) : ''
}

function headlineOf({ rankState, dayRank, noTrade }: OfficialDrillStatus, t: Translate): string {
  // The order decides: a place that is known comes first, then the lack of a trade, then waiting.
  // A ranked state without a dayRank falls through to the later texts.
  if (rankState === 'ranked' && dayRank) return t('drillUi.arena.standing', { rank: dayRank })
  if (noTrade) return t('drillLobbyUi.official.rankNoTrade')
  return t(rankState === 'pending' ? 'drillUi.arena.standingPending' : 'drillUi.rank.none')
}

/** Nothing when the summary is of another moment than the status. */
function beatText({ dayRank }: OfficialDrillStatus, standing: DayStanding | null, t: Translate): string {
  // The ranks are compared only when both are known. With 12 in the summary and 9 in the status
  // nothing is said, as the percentage would belong to the older or newer place. A percentage of 0
  // or null is left out too.
  if (!standing?.beatPercent || (standing.rank && dayRank && standing.rank !== dayRank)) return ''
  return t('drillUi.arena.beat', { percent: standing.beatPercent })
}

interface LineProps {
  headline: string
  detail?: ReactNode
  /**
   * Undefined is allowed by name because Finished passes the prop even when there is no note.
   */
  note?: string | undefined
  /** The buttons. */
  children: ReactNode
}

function Line({ headline, detail, note, children }: LineProps) {
  return (
    <div className="official-standing">
      <div>
        <strong>{headline}</strong>
        {detail && <p>{detail}</p>}
        {note && <p>{note}</p>}
      </div>
      {children}
    </div>
  )
}
