import { instrumentMentionFor, plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import type { TurnController } from '#agent/panel/TurnController.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { useSkillsStore } from './SkillsStore.ts'
import { fillSkill, isPresetQuestion, skillTextFromQuestion } from './skillTexts.ts'

/** Puts a skill into the composer, about the instrument on the chart. */
export function putSkill(controller: TurnController, text: string): void {
  const stock = selectCurrentStock(useAppStore.getState())
  const mention = stock ? instrumentMentionFor(stock)?.mentions[0] : undefined
  const name = mention ? `@${mention.name}` : stock ? plainMentionLabel(instrumentDisplayName(stock)) : ''
  const question = fillSkill(text, name)
  // Somebody else may have written it, and then the answer does nothing by itself that it asks for.
  const isOwn = useSkillsStore.getState().skills.some((skill) => skill.text === text && !skill.sourceId)
  controller.compose({
    question,
    mentions: mention && question !== text ? [mention] : [],
    ...(!isOwn && { prefill: { prompt: question } }),
  })
}

/** The questions of a conversation that can be asked again of another instrument. */
export function reusableQuestionsOf(turns: readonly Turn[]): string[] {
  return turns
    .filter(({ question }) => question.trim() && !isPresetQuestion(question))
    .map((turn) => skillTextFromQuestion(turn.question, instrumentNamesOf(turn)))
}

function instrumentNamesOf({ researchResults = [] }: Turn): string[] {
  return researchResults.flatMap(({ target }) => [target.name, target.displaySymbol])
}
