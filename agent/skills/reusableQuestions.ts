import { instrumentCodeOf, instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import { directTurnLabel } from '#agent/answers/turns/ClickEventLine.tsx'
import { analysisEvidenceOf } from '#agent/registry/chartAgentRegistry.ts'
import { collectEvidenceInstruments } from '#packages/core/agent/checkKeyLevelSources.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { isPresetQuestion, skillTextFromQuestion } from './skillTexts.ts'

/** The questions of a conversation that can be asked again of another instrument. */
export function reusableQuestionsOf(turns: readonly Turn[]): string[] {
  return turns.map(reusableQuestionOf).filter(Boolean)
}

/** Empty for a turn that a button has started. */
export function reusableQuestionOf(turn: Turn): string {
  const { question } = turn
  if (directTurnLabel(turn) || isPresetQuestion(question)) return ''
  return skillTextFromQuestion(question, instrumentNamesOf(turn))
}

/** Whatever the question may call the instruments that its answer is about. */
function instrumentNamesOf(turn: Turn): string[] {
  const { context, researchResults = [] } = turn
  const compared = analysisEvidenceOf(turn).flatMap((item) => (item.kind === 'symbol_comparison' ? item.symbols : []))
  const ids = new Set([
    context?.instrumentId,
    ...collectEvidenceInstruments(turn).values(),
    ...compared.map(({ instrumentId }) => instrumentId),
  ])
  const known = [...ids].flatMap((id) => (id ? [instrumentNameOf(id), instrumentCodeOf(id)] : []))
  return [...known, ...researchResults.flatMap(({ target }) => [target.name, target.displaySymbol])]
}
