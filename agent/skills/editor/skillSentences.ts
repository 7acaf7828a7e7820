/*
 * Builds the groups of ready-made questions that can be toggled in a skill, with the slot token
 * where an instrument's name would stand.
 */
import { t } from '#app/i18n/i18n.ts'
import { exampleQuestion } from '#agent/panel/examplePrompts.ts'
import { slotToken } from '#agent/skills/skillTexts.ts'

/** Ready-made questions, which the examples of the empty panel ask too. */
const GROUPS = {
  chart: ['analyze', 'levels', 'multiTimeframe'],
  figures: ['volume', 'rsi', 'chips'],
  company: ['news', 'financials', 'announcements'],
}

/**
 * The values are trimmed because `hasSentence` compares them with trimmed steps.
 */
export function skillSentences() {
  return Object.entries(GROUPS).map(([group, ids]) => ({
    label: t(`agentCards.skills.blocks.${group}`),
    sentences: ids.map((id) => ({
      value: exampleQuestion(id, { name: slotToken() }).trim(),
      label: t(`chartAgent.empty.label.${id}`),
    })),
  }))
}
