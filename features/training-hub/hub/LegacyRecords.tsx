/*
 * Shows the archived rounds behind a button that unfolds them, and renders nothing while the
 * archive is empty. Once open, factsOf turns the whole archive into summary figures, while the
 * rows below come from a sorted and capped copy. The figures and the count in the button can
 * therefore cover more rounds than the list shows.
 */
import { useMemo, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatListTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import {
  isStillHidden,
  summarizeTrainingArchive,
  TRAINING_ARCHIVE_LIMIT,
  trainingArchiveStreak,
  useTrainingArchive,
  type TrainingArchiveRecord,
} from '#features/training/archive/trainingArchiveStore.ts'
import {
  formatTrainingPercent,
  formatWholePercent,
  returnTone,
  trimDecimal,
} from '#features/training/archive/trainingFormat.ts'
import { FACT_SEPARATOR, formatRMultiple } from '#features/training/results/tradeTexts.ts'
import { TrainingFactsGrid, type TrainingFact } from '#features/training/results/TrainingFactsGrid.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { roundReturn } from '#packages/core/training/summarizeTrainingRounds.ts'
import { Rate } from './Rate.tsx'

/**
 * Applied after sorting, so with 130 records the 30 oldest get no row.
 */
const MAX_ROWS = 100

/** What ended a round, below `miscUi.training`. */
const EXIT_KEYS: Record<TrainingArchiveRecord['exitReason'], string> = {
  stop: 'kind.stop',
  target: 'kind.target',
  manual: 'outcome.manualCloseTitle',
  end: 'outcome.openEndTitle',
  window: 'outcome.windowTitle',
  void: 'stats.void',
  unfilled: 'stats.unfilled',
}

/** The rounds that this device has kept of questions without the service, and how they went altogether. */
export function LegacyRecords() {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  const { records } = useTrainingArchive()
  const [isOpen, setOpen] = useState(false)
  // Sorting waits until the list is open. toSorted copies the array, which matters because records
  // belongs to the archive store and must not be reordered here.
  const shown = useMemo(
    () => (isOpen ? records.toSorted((a, b) => b.finishedAt - a.finishedAt).slice(0, MAX_ROWS) : []),
    [isOpen, records],
  )
  // This return has to stay below the hooks, since React needs the same hooks to run on each
  // render, also when the archive goes from empty to filled.
  if (records.length === 0) return null
  const title = t('drillUi.legacy.title')
  return (
    <div className="legacy-records" role="region" aria-label={title}>
      <Button size="sm" variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {title} {t('drillUi.legacy.count', { n: records.length })}
      </Button>
      {isOpen && (
        <>
          <TrainingFactsGrid rows={factsOf(records, t)} columns={2} ariaLabel={title} />
          <ul>
            {shown.map((record) => (
              <li key={record.id}>
                <span>{isStillHidden(record) ? t('drillUi.legacy.running') : titleOf(record.symbol).title}</span>
                <Rate rate={roundReturn(record)} />
                <small>{describeRound(record, t)}</small>
              </li>
            ))}
          </ul>
          <p className="hub-note">{t('drillUi.legacy.note', { max: TRAINING_ARCHIVE_LIMIT })}</p>
        </>
      )}
    </div>
  )
}

/** When it ended, its side, what ended it, and the result in multiples of the risk. */
function describeRound({ finishedAt, side, exitReason, realizedR }: TrainingArchiveRecord, t: Translate): string {
  // Records that an earlier version has kept may name other reasons.
  const exitKey = EXIT_KEYS[exitReason] as string | undefined
  // Parts that are missing drop out before joining, so no stray separator remains. The R is tested
  // against null and not for truth, so a round that ended at exactly 0 still passes its number to
  // the formatter.
  return [
    formatListTime(finishedAt),
    side && t(`miscUi.training.side.${side}`),
    exitKey && t(`miscUi.training.${exitKey}`),
    realizedR !== null && formatRMultiple(realizedR),
  ]
    .filter(Boolean)
    .join(FACT_SEPARATOR)
}

/** Only what can be told from these rounds. */
function factsOf(records: readonly TrainingArchiveRecord[], t: Translate): TrainingFact[] {
  // A figure that comes back as null has no basis in these rounds and is left out instead of being
  // shown as zero. Counts work the same way: a losing run or day streak of 0 gives no entry.
  const { winRate, averageReturnRate, averageR, payoffRatio, maxConsecutiveLosses } = summarizeTrainingArchive(records)
  const { streakDays } = trainingArchiveStreak(records)
  // Prefixes the training texts only. The streak label lives under another key and calls t
  // directly.
  const label = (name: string) => t(`miscUi.training.${name}`)
  const facts: (TrainingFact | false)[] = [
    winRate !== null && { key: 'winRate', label: label('dock.sessionWinRate'), value: formatWholePercent(winRate) },
    averageReturnRate !== null && {
      key: 'average',
      label: label('dock.sessionAverage'),
      value: formatTrainingPercent(averageReturnRate),
      tone: returnTone(averageReturnRate),
    },
    averageR !== null && {
      key: 'expectancy',
      label: label('stats.expectancy'),
      title: label('stats.expectancyHint'),
      value: formatRMultiple(averageR),
      tone: returnTone(averageR),
    },
    payoffRatio !== null && {
      key: 'payoff',
      label: label('stats.payoff'),
      title: label('stats.payoffHint'),
      value: trimDecimal(payoffRatio),
    },
    maxConsecutiveLosses > 0 && {
      key: 'maxLosses',
      label: label('stats.maxLosses'),
      value: String(maxConsecutiveLosses),
    },
    streakDays > 0 && { key: 'streak', label: t('drillUi.arena.streakAria'), value: String(streakDays) },
  ]
  // Comparing with false, rather than filtering by Boolean, lets TypeScript narrow the result to
  // TrainingFact.
  return facts.filter((fact) => fact !== false)
}
