/*
 * Shows one instrument's price with its change, the state of its session, further figures and the
 * time they are from. The texts arrive formatted, and the name becomes a button only if there is
 * an action to open it.
 */
import type { AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { listTexts } from '#app/i18n/joinTexts.ts'
import { AnswerMetricGridView, type AnswerMetric } from './AnswerMetricGridView.tsx'
import { InstrumentOpenButton, type InstrumentOpenAction } from './InstrumentOpenButton.tsx'

export interface AnswerQuoteCardViewProps {
  name: string
  code: string
  last: AnswerCell
  change: AnswerCell
  changePct: AnswerCell
  priceLabels: { last: string; change: string; changePct: string }
  stats: readonly AnswerMetric[]
  asOfText: string
  sessionLabel: string
  delayedLabel?: string | undefined
  open?: InstrumentOpenAction | undefined
}

export function AnswerQuoteCardView(props: AnswerQuoteCardViewProps) {
  const { name, code, last, change, changePct, priceLabels, stats, asOfText, sessionLabel, delayedLabel, open } = props
  // One tone colours the price and the change together. The absolute change decides only if the
  // percentage has no tone at all; "flat" counts as one.
  const tone = changePct.tone ?? change.tone
  // The visible text is two bare figures with a dot between them, so the label adds the name of
  // each.
  const changeLabel = listTexts([`${priceLabels.change} ${change.text}`, `${priceLabels.changePct} ${changePct.text}`])
  return (
    <div className="answer-quote">
      <div className="answer-quote__head">
        <span className="answer-quote__title">
          <InstrumentOpenButton open={open}>
            <b>{name}</b>
          </InstrumentOpenButton>{' '}
          <span>{code}</span>
        </span>
        <span className="answer-quote__session">{[sessionLabel, delayedLabel].filter(Boolean).join(' · ')}</span>
      </div>
      <p className="answer-quote__price" data-tone={tone}>
        <span role="img" aria-label={`${priceLabels.last} ${last.text}`} className="answer-quote__last">
          {last.text}
        </span>
        <span role="img" aria-label={changeLabel}>{`${change.text} · ${changePct.text}`}</span>
      </p>
      <AnswerMetricGridView items={stats} />
      <p className="answer-caption">{asOfText}</p>
    </div>
  )
}
