import type { CSSProperties, ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatTrainingPercent, returnTone } from '#features/training/archive/trainingFormat.ts'

interface DrillRevealCeremonyProps {
  /** Null when nothing was traded. */
  questionReturn: number | null
  roundCount: number
  /** The place among others, where there is one. */
  standing?: string | undefined
  actions: ReactNode
}

/** On a phone, the button that ends a question lies far below its result. */
const bringIntoView = (result: HTMLElement | null) => result?.scrollIntoView({ block: 'nearest' })

/** What a question was worth, once it has ended. Its parts come in one after the other. */
export function DrillRevealCeremony({
  questionReturn,
  roundCount,
  standing: place,
  actions,
}: DrillRevealCeremonyProps) {
  const { t } = useI18n()
  const step = (index: number) => ({ '--step': index }) as CSSProperties
  const standing =
    place ??
    (questionReturn === null
      ? t('drillSessionUi.endNoTrade')
      : t('miscUi.training.facts.sessionShort', { count: roundCount }))
  return (
    <section ref={bringIntoView} className="drill-reveal" aria-label={t('drillSessionUi.reveal.aria')}>
      <p style={step(0)}>{t('drillSessionUi.endTitle')}</p>
      <strong style={step(1)} data-tone={questionReturn === null ? 'none' : returnTone(questionReturn)}>
        {formatTrainingPercent(questionReturn ?? 0)}
      </strong>
      <p style={step(2)}>{standing}</p>
      <div style={step(3)} className="training-dock__actions">
        {actions}
      </div>
    </section>
  )
}
