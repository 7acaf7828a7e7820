/*
 * Draws each view of an answer as a block, marked with its slot for the styles. All blocks share
 * one set of actions, through which a click on an instrument opens the stock.
 */
import { useMemo } from 'react'
import type { AnswerBlockActions } from '#agent/answers/blocks/AnswerBlockActions.ts'
import { AnswerBlockView } from '#agent/answers/blocks/AnswerBlockView.tsx'
import { useInstrumentDisabledReason } from '#agent/answers/useInstrumentDisabledReason.ts'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { ReviewRunView } from '#packages/core/canvas/ReviewCanvas.ts'

/** The tables and charts of an answer. */
export function AnswerViews({ views }: { views: readonly ReviewRunView[] }) {
  const reason = useInstrumentDisabledReason()
  // The object keeps its identity until the reason changes, so a render alone doesn't hand the
  // blocks new actions. A block names an instrument by its id, and the lookup is left to
  // `resolveAndOpenStock`.
  const actions = useMemo(
    (): AnswerBlockActions => ({
      instrumentDisabledReason: () => reason,
      openInstrument: (instrumentId) => resolveAndOpenStock({ displaySymbol: '', market: '', instrumentId }),
    }),
    [reason],
  )
  return views.map(({ slot, block }) => (
    <div key={block.id} className="canvas-answer__view" data-slot={slot}>
      <AnswerBlockView block={block} actions={actions} />
    </div>
  ))
}
