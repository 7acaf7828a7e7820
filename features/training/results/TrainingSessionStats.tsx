/*
 * Shows the statistics of a question's rounds as a button with a short summary, which opens a grid
 * of figures and a line of notes. The report arrives fully computed; factsOf and countNotes only
 * choose what can be shown and turn it into text. Figures that are null are left out instead of
 * being shown as zero.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import { useId, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import {
  formatTrainingPercent,
  formatWholePercent,
  returnTone,
  trimDecimal,
} from '#features/training/archive/trainingFormat.ts'
import type { SideFigures, TrainingRoundStatistics } from '#packages/core/training/summarizeTrainingRounds.ts'
import { FACT_SEPARATOR, formatRMultiple } from './tradeTexts.ts'
import { TrainingFactsGrid, type TrainingFact } from './TrainingFactsGrid.tsx'

/** The figures of all rounds of a question. Opened, they grow upwards into the free room, so nothing moves. */
export function TrainingSessionStats({ report }: { report: TrainingRoundStatistics }) {
  const { t } = useI18n()
  const bodyId = useId()
  const [isOpen, setOpen] = useState(false)
  const { settledCount: count, winRate, averageR, lowSample } = report
  // Stands after the hooks, since React needs them to run in the same order on every render.
  // Without a settled round nothing appears, not even the notes on unfilled or abandoned ones.
  if (count === 0) return null
  const title = t('miscUi.training.facts.sessionTitle', { count })
  // The average R joins only when there is one, so the separator never precedes a gap.
  const short = [
    `${t('miscUi.training.dock.sessionWinRate')} ${formatWholePercent(winRate)}`,
    ...(averageR === null ? [] : [formatRMultiple(averageR)]),
  ]
  const notes = countNotes(report, t)
  // The body stands before the button in the markup and exists only while open, which is why
  // aria-controls names it only then.
  return (
    <section className="training-stats" aria-label={title}>
      {isOpen && (
        <div id={bodyId}>
          <TrainingFactsGrid rows={factsOf(report, t)} ariaLabel={title} />
          {notes && <p>{notes}</p>}
        </div>
      )}
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? bodyId : undefined}
        title={lowSample ? t('miscUi.training.stats.lowSample') : undefined}
        onClick={() => setOpen(!isOpen)}
      >
        <strong>{t('miscUi.training.facts.sessionShort', { count })}</strong>
        <span>{short.join(FACT_SEPARATOR)}</span>
        <Icon icon={isOpen ? ChevronDown : ChevronUp} />
      </button>
    </section>
  )
}

function factsOf(report: TrainingRoundStatistics, t: Translate): TrainingFact[] {
  const { winRate, averageReturnRate, averageR, payoffRatio, maxConsecutiveLosses, maxDrawdownR } = report
  const stats = (name: string) => t(`miscUi.training.stats.${name}`)
  // The order here is the order on screen. The longest run of losses is the one entry that is
  // there unconditionally.
  const facts: (TrainingFact | null)[] = [
    winRate === null
      ? null
      : { key: 'winRate', label: t('miscUi.training.dock.sessionWinRate'), value: formatWholePercent(winRate) },
    averageReturnRate === null
      ? null
      : {
          key: 'average',
          label: t('miscUi.training.dock.sessionAverage'),
          value: formatTrainingPercent(averageReturnRate),
          tone: returnTone(averageReturnRate),
        },
    averageR === null
      ? null
      : {
          key: 'expectancy',
          label: stats('expectancy'),
          title: stats('expectancyHint'),
          value: formatRMultiple(averageR),
          tone: returnTone(averageR),
        },
    payoffRatio === null
      ? null
      : { key: 'payoff', label: stats('payoff'), title: stats('payoffHint'), value: trimDecimal(payoffRatio) },
    {
      key: 'maxLosses',
      label: stats('maxLosses'),
      value: t('miscUi.training.archive.unitTrades', { n: maxConsecutiveLosses }),
    },
    maxDrawdownR === null
      ? null
      : {
          key: 'drawdownR',
          label: stats('drawdownR'),
          title: stats('drawdownHint'),
          value: formatRMultiple(maxDrawdownR, false),
        },
    sideFact('long', report.long, t),
    sideFact('short', report.short, t),
  ]
  const shown = facts.filter((fact) => fact !== null)
  // With few rounds, 'dim' replaces the up and down tones of all figures, so it has to be applied
  // after they are set.
  return report.lowSample ? shown.map((fact) => ({ ...fact, tone: 'dim' })) : shown
}

/**
 * A side that was not played gives null and drops out of the grid. Two long rounds with one win
 * read "2 · 50%".
 */
function sideFact(side: 'long' | 'short', { count, winRate }: SideFigures, t: Translate): TrainingFact | null {
  if (count === 0) return null
  const value = t('miscUi.training.facts.sideValue', { count, rate: formatWholePercent(winRate) })
  return { key: side, label: t(`miscUi.training.side.${side}`), value }
}

/**
 * The keys of counts double as the last part of the translation keys, so renaming one loses its
 * label. Their order is the order of the notes, and zero counts are skipped. If all are zero the
 * result is an empty text, and the caller leaves out the paragraph.
 */
function countNotes(report: TrainingRoundStatistics, t: Translate): string {
  const counts = {
    unfilled: report.unfilledCount,
    abandoned: report.abandonedCount,
    void: report.voidCount,
    practice: report.practiceCount,
  }
  return Object.entries(counts)
    .filter(([, count]) => count > 0)
    .map(([name, count]) => t('miscUi.training.stats.countItem', { label: t(`miscUi.training.stats.${name}`), count }))
    .join(FACT_SEPARATOR)
}
