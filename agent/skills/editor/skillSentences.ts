import { t } from '#app/i18n/i18n.ts'
import { slotToken } from '#agent/skills/skillTexts.ts'

/** Ready-made questions, which the examples of the empty panel ask too. */
const GROUPS = {
  chart: ['analyze', 'levels', 'timeframes'],
  figures: ['volume', 'rsi', 'chips'],
  company: ['news', 'announcements'],
}

export function skillSentences() {
  return Object.entries(GROUPS).map(([group, ids]) => ({
    label: t(`agentCards.skills.blocks.${group}`),
    sentences: ids.map((id) => ({
      value: t(`chartAgent.empty.example.${id}`, { name: slotToken() }).trim(),
      label: t(`chartAgent.empty.label.${id}`),
    })),
  }))
}
