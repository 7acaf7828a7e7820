/*
 * Draws one question as a row that is a single button. A running question continues on click and a
 * finished one opens, so status decides the handler, the accessible description and what stands at
 * the end. The line of facts below is put together by factsOf from the same record.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import type { DrillProgress } from '#features/training/session/drillViewStore.ts'
import { formatProgress } from '#features/training-hub/official/officialTexts.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { SessionListItem } from '#features/training-hub/model/hubModel.ts'
import { elapsedText, SEPARATOR } from './hubTexts.ts'
import { Rate } from './Rate.tsx'

/**
 * A running row without onContinue is disabled, which is how another player's running question
 * shows but can't be entered.
 */
interface SessionRecordRowProps {
  record: SessionListItem
  /** The player doesn't show instruments. */
  hideSymbol?: boolean
  /** How far a running question is. */
  progress?: DrillProgress | null | undefined
  onOpen: () => void
  onContinue?: (() => void) | undefined
}

/** One question: its instrument, or its number while that is not to be known, and what it was worth. */
export function SessionRecordRow({ record, hideSymbol = false, progress, onOpen, onContinue }: SessionRecordRowProps) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  const { titleOf } = useInstrumentNames()
  const { status, questionNo, accountReturn } = record
  const isActive = status === 'active'
  // While a question runs its symbol stays out even if the record carries one, as the name would
  // give away the answer. The same null covers players who hide their instruments, and the row
  // falls back to the question number.
  const symbol = isActive || hideSymbol ? null : record.symbol
  const { title: name, subtitle } = symbol
    ? titleOf(symbol)
    : { title: t('drillUi.records.question', { n: questionNo }), subtitle: '' }
  return (
    <li>
      <button
        type="button"
        className="session-record"
        disabled={isActive && !onContinue}
        aria-description={t(isActive ? 'drillUi.records.continueAria' : 'drillUi.records.openAria', { name })}
        onClick={isActive ? onContinue : onOpen}
      >
        <span className="session-record__name">
          {name}
          {subtitle && <small> {subtitle}</small>}
        </span>
        <span className="session-record__end">
          {isActive ? (
            t('drillUi.records.continue')
          ) : accountReturn === null ? (
            <small>{t('drillUi.records.unfilled')}</small>
          ) : (
            <Rate rate={accountReturn} />
          )}
        </span>
        <small className="session-record__facts">{factsOf(record, progress, timeframeLabel, t)}</small>
      </button>
    </li>
  )
}

function factsOf(
  { official, attemptNo, attemptState, timeframe, status, trades, startedAt, finishedAt }: SessionListItem,
  progress: DrillProgress | null | undefined,
  timeframeLabel: (timeframe: string) => string,
  t: Translate,
): string {
  const text = (name: string, values?: Record<string, string | number>) => t(`drillUi.records.${name}`, values)
  // A void attempt loses its number, so an official one reads as the official kind followed by the
  // void text.
  const isVoid = attemptState === 'void'
  const attempt = official && attemptNo !== null && !isVoid ? t('drillUi.sessions.attemptNo', { no: attemptNo }) : ''
  const isActive = status === 'active'
  // A question without an end counts as 0, which the check below drops. From 1,000 to 61,000 gives
  // 60,000 ms.
  const durationMs = finishedAt === null ? 0 : finishedAt - startedAt
  // An official second attempt that is finished with 3 trades shows the attempt number, the trade
  // count and the elapsed time. A running question shows its timeframe and progress instead, or a
  // plain active text while no progress is known.
  return [
    official ? attempt || text('kindOfficial') : text('kindPersonal'),
    isVoid ? t('drillUi.sessions.attemptVoid') : '',
    isActive && timeframe ? timeframeLabel(timeframe) : '',
    isActive ? (progress ? formatProgress(progress, t) : text('active')) : text('trades', { count: trades }),
    official && !isActive && durationMs > 0 ? elapsedText(durationMs, t) : '',
  ]
    .filter(Boolean)
    .join(SEPARATOR)
}
