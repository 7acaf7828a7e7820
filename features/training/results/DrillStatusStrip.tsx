/*
 * Shows a question's panel: the running return while it is played, then its result with the
 * buttons that follow from it. The strip picks an official or a personal layout from the kind in
 * drillViewStore and hands the same three values to the matching result component. Both result
 * components render DrillRevealCeremony and differ in the standing line and in the buttons they
 * put around ResultActions. What is known about the official question of the day comes from
 * useLobbyOfficial; the parts that read it check its phase, and some also compare session ids,
 * before they use it.
 */
import { useEffect, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { formatTrainingPercent, returnTone } from '#features/training/archive/trainingFormat.ts'
import { DrillAiEvalButton, DrillAiEvalPanel } from '#features/training/evaluation/DrillAiEvalPanel.tsx'
import { rechallengeOffer } from '#features/training/session/attempts.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { requestTrainingQuestion } from '#features/training/start/dealing.ts'
import { SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import { useDrillSummaryStanding } from '#features/training-hub/hub/useDrillSummaryStanding.ts'
import type { OfficialDrillStatus } from '#features/training-hub/official/officialStatus.ts'
import { formatGapToNext, formatOfficialRank } from '#features/training-hub/official/officialTexts.ts'
import { useLobbyOfficial } from '#features/training-hub/official/OfficialWatch.ts'
import { AttemptDots, AttemptRechallengeButton } from '#features/training-hub/official/rechallenge.tsx'
import { RulesButton } from '#features/training-hub/official/RulesButton.tsx'
import { promptBoardName } from '#features/training-hub/profile/boardNamePrompt.ts'
import { JoinAgainButton } from '#features/training-hub/profile/JoinAgainButton.tsx'
import { offerBoardNameOnce } from '#features/training-hub/profile/offerBoardNameOnce.ts'
import { openDrillReview } from '#features/training-hub/review/openDrillReview.ts'
import { openDrillHub, openDrillPosterDialog } from '#features/training-hub/useDrillHubStore.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { DrillRevealCeremony } from './DrillRevealCeremony.tsx'

interface DrillStatusStripProps {
  /** The question of the drill service. Null for one that the page plays by itself, which has no review. */
  sessionId: string | null
  finished: boolean
  /** Null when nothing was traded. */
  questionReturn: number | null
  roundCount: number
}

/** Where a question stands, and afterwards what can be made of it. */
export function DrillStatusStrip({ sessionId, finished, questionReturn, roundCount }: DrillStatusStripProps) {
  const { t } = useI18n()
  // A question without a session id gets the personal layout even if the store says 'official'.
  // The null check also lets TypeScript narrow sessionId to a string where ReturnToBeat takes it,
  // which works only while sessionId is not reassigned.
  const isOfficial = drillViewStore(({ kind }) => kind === 'official') && sessionId !== null
  const Result = isOfficial ? OfficialResult : PersonalResult
  // Joins the end and the id in one value, so the result and the AI panel cannot mount without an
  // id. A finished question with a null id therefore keeps its return line and gets no result.
  const endedId = finished ? sessionId : null
  return (
    <>
      <section>
        {isOfficial ? <OfficialHead isRunning={!finished} /> : <DayLine />}
        {!endedId && (
          <div className="training-row">
            <span>{t('drillSessionUi.liveReturn')}</span>
            <strong data-tone={returnTone(questionReturn)}>{formatTrainingPercent(questionReturn ?? 0)}</strong>
          </div>
        )}
        {!endedId && isOfficial && <ReturnToBeat sessionId={sessionId} />}
      </section>
      {endedId && (
        <>
          <Result sessionId={endedId} questionReturn={questionReturn} roundCount={roundCount} />
          <DrillAiEvalPanel sessionId={endedId} />
        </>
      )}
    </>
  )
}

/** Which of the day's questions this is, and its rules. One that has been played before is practice. */
function OfficialHead({ isRunning }: { isRunning: boolean }) {
  const { t } = useI18n()
  // Without an attempt the question is treated as practice: the badge, the rules and the missing
  // dots all hang on this one value.
  const attempt = drillViewStore(({ view }) => view?.attempt)
  // The 0 stands in while there is no view. It feeds only the rule that is listed beside an
  // attempt, and the attempt comes from the same view.
  const days = drillViewStore(({ view }) => view?.questionDays ?? 0)
  const text = (name: string, values?: Record<string, string | number>) => t(`drillSessionUi.attempt.${name}`, values)
  const length = t('drillLobbyUi.official.daysValue', { days })
  const rules = attempt ? [text('rules'), text('officialRule', { length })] : [text('practiceRule')]
  return (
    <div className="drill-status__head">
      <Badge>{attempt ? text('badge', { no: attempt.seq }) : t('drillSessionUi.practiceBadge')}</Badge>
      {attempt && isRunning && <AttemptDots used={attempt.no} max={attempt.max} />}
      <RulesButton
        size="sm"
        label={t('drillSessionUi.rulesButton')}
        title={t('drillSessionUi.rulesLabel')}
        rules={[...rules, text('officialLocked')]}
      />
    </div>
  )
}

/** What counts until this attempt ends. */
function ReturnToBeat({ sessionId }: { sessionId: string }) {
  const { t } = useI18n()
  const { state } = useLobbyOfficial()
  // The row needs a ready state with a challenge under way. If the scored session is this very
  // question, there is no other return to set against it, and the row stays away.
  const status = state.phase === 'ready' && state.status.challenging ? state.status : null
  if (!status || status.scoredSessionId === sessionId) return null
  return (
    <div className="training-row">
      <span>{t('drillSessionUi.attempt.challenging')}</span>
      <strong>{formatTrainingPercent(status.equityReturn)}</strong>
    </div>
  )
}

/** Beside a question of the user's own: where they stand with the day's, which is the same for everybody. */
function DayLine() {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const { state } = useLobbyOfficial()
  // Asked before the phase, so a guest reads the note whatever the official state is. Someone
  // signed in sees nothing here until that state is ready.
  if (!isSignedIn) return <p className="drill-status__note">{t('drillSessionUi.chipGuest')}</p>
  if (state.phase !== 'ready') return null
  const { phase, noTrade, equityReturn, dayRank: rank } = state.status
  const ret = formatTrainingPercent(equityReturn)
  // A day without a trade comes first, or it would be told as a plain return. With a rank, a
  // return of +2.00% and rank 4 read "+2.00%, #4"; without one, the return stands alone.
  const result = noTrade ? t('drillSessionUi.endNoTrade') : rank ? t('drillSessionUi.officialDone', { ret, rank }) : ret
  // Tells apart only the texts of the unfinished day. Starting and continuing send the same
  // request, and any phase but 'finished' and 'active' reads as not yet begun.
  const isActive = phase === 'active'
  return (
    <div className="training-row drill-status__day">
      {phase === 'finished' ? (
        <>
          <span>{t('drillUi.arena.label')}</span>
          {lacksBoardName(state.status) && <SetNameButton size="xs" variant="ghost" />}
          <Button size="xs" variant="ghost" onClick={() => openDrillHub({ tab: 'board', period: 'day' })}>
            {result}
          </Button>
        </>
      ) : (
        <>
          <span>{t(isActive ? 'drillUi.arena.label' : 'drillSessionUi.officialTodo')}</span>
          <Button size="xs" variant="ghost" onClick={() => void requestTrainingQuestion({ official: true })}>
            {t(isActive ? 'drillUi.arena.continue' : 'drillLobbyUi.official.start')}
          </Button>
        </>
      )}
    </div>
  )
}

/**
 * The strict comparison matters: a name that is merely unknown (undefined) must not count as
 * missing. A day without a trade never asks for a name, even when hasProfileName is false.
 */
function lacksBoardName({ hasProfileName, noTrade }: OfficialDrillStatus): boolean {
  return hasProfileName === false && !noTrade
}

function SetNameButton(button: Pick<ButtonProps, 'size' | 'variant'>) {
  const { t } = useI18n()
  return (
    <Button {...button} onClick={() => void promptBoardName()}>
      {t('drillSessionUi.endSetName')}
    </Button>
  )
}

interface ResultProps {
  sessionId: string
  questionReturn: number | null
  roundCount: number
}

/**
 * Passes no standing, so the ceremony falls back to its no-trade text or to the number of rounds.
 */
function PersonalResult({ sessionId, ...result }: ResultProps) {
  const { t } = useI18n()
  // It announces an honour that this question has earned.
  useDrillSummaryStanding(true, sessionId)
  return (
    <DrillRevealCeremony
      {...result}
      actions={
        <ResultActions sessionId={sessionId}>
          <Button onClick={() => openDrillHub({ tab: 'mine' })}>{t('drillSessionUi.viewMine')}</Button>
        </ResultActions>
      }
    />
  )
}

/** What the result is worth among all who have played the day's question. */
function OfficialResult({ sessionId, ...result }: ResultProps) {
  const { t } = useI18n()
  const { state } = useLobbyOfficial()
  // The page may still know the day as it was before this result.
  const status = state.phase === 'ready' && state.status.scoredSessionId === sessionId ? state.status : null
  // The flag is false until the official state names this session as the scored one. Until then
  // status is null, so the name, board and rechallenge parts below stay away as well, and the
  // ceremony shows its fallback standing.
  const { standing } = useDrillSummaryStanding(status !== null, state)
  const lacksName = status !== null && lacksBoardName(status)
  const hasLeftBoards = status?.joinBoard === false
  // After midnight, the present board is another one.
  const editionDay = drillViewStore(({ view }) => (view?.id === sessionId ? view?.editionDay : undefined))
  // Null while the state belongs to another session or is one of practice; the rechallenge button
  // is then left out.
  const offer = status && !status.practicing ? rechallengeOffer(status.attempts) : null
  // Depends on lacksName alone, because the state may arrive some renders after the result.
  // Further renders with the same value do not run the offer again.
  useEffect(() => {
    if (lacksName) void offerBoardNameOnce()
  }, [lacksName])
  // A missing name outranks having left the boards, and both outrank the rank itself. The filter
  // drops an absent rank or gap, so no separator is left dangling. If both are absent, the join
  // yields an empty text, which becomes undefined below; the ceremony's ?? would otherwise keep it
  // and show an empty line.
  const place = lacksName
    ? t('drillSessionUi.endNoName')
    : hasLeftBoards
      ? t('drillSessionUi.endBoardOff')
      : status && [formatOfficialRank(status, t), formatGapToNext(status, standing, t)].filter(Boolean).join(SEPARATOR)
  // Where the name button appears it is the primary one, and the rechallenge steps back to
  // secondary. The board request carries a periodKey only when the viewed question is this session
  // and has an edition day.
  return (
    <DrillRevealCeremony
      {...result}
      standing={place || undefined}
      actions={
        <>
          {lacksName && <SetNameButton variant="primary" />}
          {hasLeftBoards && <JoinAgainButton />}
          {offer && <AttemptRechallengeButton size="md" variant={lacksName ? 'secondary' : 'primary'} info={offer} />}
          <ResultActions sessionId={sessionId}>
            <Button
              onClick={() =>
                openDrillHub({
                  tab: 'board',
                  period: 'day',
                  focusMe: true,
                  ...(editionDay && { periodKey: editionDay }),
                })
              }
            >
              {t('drillSessionUi.viewBoard')}
            </Button>
          </ResultActions>
        </>
      }
    />
  )
}

/**
 * The children come after the three shared buttons, so the way to the board or to one's own list
 * ends the row. The evaluation button must get the same id as the DrillAiEvalPanel that the strip
 * renders below the ceremony.
 */
function ResultActions({ sessionId, children }: { sessionId: string; children: ReactNode }) {
  const { t } = useI18n()
  return (
    <>
      <Button onClick={() => void openDrillReview({ sessionId })}>{t('drillSessionUi.review')}</Button>
      <DrillAiEvalButton sessionId={sessionId} />
      <Button onClick={() => openDrillPosterDialog(sessionId)}>{t('drillSessionUi.reveal.poster')}</Button>
      {children}
    </>
  )
}
