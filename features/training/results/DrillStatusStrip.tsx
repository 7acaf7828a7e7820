import { useEffect, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { formatTrainingPercent, returnTone } from '#features/training/archive/trainingFormat.ts'
import { DrillAiEvalButton, DrillAiEvalPanel } from '#features/training/evaluation/DrillAiEvalPanel.tsx'
import { rechallengeOffer } from '#features/training/session/attempts.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { formatOfficialRank } from '#features/training-hub/official/officialTexts.ts'
import { useLobbyOfficial } from '#features/training-hub/official/OfficialWatch.ts'
import { AttemptRechallengeButton } from '#features/training-hub/official/rechallenge.tsx'
import { promptBoardName } from '#features/training-hub/profile/boardNamePrompt.ts'
import { offerBoardNameOnce } from '#features/training-hub/profile/offerBoardNameOnce.ts'
import { openDrillReview } from '#features/training-hub/review/openDrillReview.ts'
import { openDrillHub, openDrillPoster } from '#features/training-hub/useDrillHubStore.ts'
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
  const isOfficial = drillViewStore(({ kind }) => kind === 'official') && sessionId !== null
  if (finished && sessionId) {
    const Result = isOfficial ? OfficialResult : PersonalResult
    return (
      <>
        <Result sessionId={sessionId} questionReturn={questionReturn} roundCount={roundCount} />
        <DrillAiEvalPanel sessionId={sessionId} />
      </>
    )
  }
  return (
    <section>
      {isOfficial && <OfficialHead />}
      <div className="training-row">
        <span>{t('drillSessionUi.liveReturn')}</span>
        <strong data-tone={returnTone(questionReturn)}>{formatTrainingPercent(questionReturn ?? 0)}</strong>
      </div>
      <div className="training-row">
        <span>{t('drillSessionUi.rounds')}</span>
        <strong>{roundCount}</strong>
      </div>
    </section>
  )
}

/** Which of the day's questions this is. One that has been played before is practice. */
function OfficialHead() {
  const { t } = useI18n()
  const seq = drillViewStore(({ view }) => view?.attempt?.seq)
  return (
    <Badge tone={seq ? 'accent' : 'neutral'}>
      {seq ? t('drillSessionUi.attempt.badge', { no: seq }) : t('drillSessionUi.practiceBadge')}
    </Badge>
  )
}

interface ResultProps {
  sessionId: string
  questionReturn: number | null
  roundCount: number
}

function PersonalResult({ sessionId, ...result }: ResultProps) {
  const { t } = useI18n()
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
  const { state, reload } = useLobbyOfficial()
  // The page may still know the day as it was before this result.
  const status = state.phase === 'ready' && state.status.scoredSessionId === sessionId ? state.status : null
  const lacksName = status?.hasProfileName === false && !status.noTrade
  const offer = status && !status.practicing ? rechallengeOffer(status.attempts) : null
  useEffect(() => {
    if (lacksName) void offerBoardNameOnce().then((isNamed) => isNamed && reload())
  }, [lacksName, reload])
  const setName = async () => {
    if (await promptBoardName()) reload()
  }
  const place = lacksName
    ? t('drillSessionUi.endNoName')
    : status?.joinBoard === false
      ? t('drillSessionUi.endBoardOff')
      : status && formatOfficialRank(status, t)
  return (
    <DrillRevealCeremony
      {...result}
      standing={place || undefined}
      actions={
        <>
          {lacksName && (
            <Button variant="primary" onClick={() => void setName()}>
              {t('drillSessionUi.endSetName')}
            </Button>
          )}
          {offer && <AttemptRechallengeButton size="md" variant={lacksName ? 'secondary' : 'primary'} info={offer} />}
          <ResultActions sessionId={sessionId}>
            <Button onClick={() => openDrillHub({ tab: 'board', period: 'day', focusMe: true })}>
              {t('drillSessionUi.viewBoard')}
            </Button>
          </ResultActions>
        </>
      }
    />
  )
}

function ResultActions({ sessionId, children }: { sessionId: string; children: ReactNode }) {
  const { t } = useI18n()
  return (
    <>
      <Button onClick={() => void openDrillReview({ sessionId })}>{t('drillSessionUi.review')}</Button>
      <DrillAiEvalButton sessionId={sessionId} />
      <Button onClick={() => openDrillPoster(sessionId)}>{t('drillSessionUi.reveal.poster')}</Button>
      {children}
    </>
  )
}
