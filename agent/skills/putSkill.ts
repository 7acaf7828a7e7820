import { instrumentMentionFor, plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import type { TurnController } from '#agent/panel/TurnController.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { useSkillsStore } from './SkillsStore.ts'
import { fillSkill } from './skillTexts.ts'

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
