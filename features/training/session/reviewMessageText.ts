import type { Translate } from '#app/i18n/i18n.ts'
import type { TrainingMessage } from '#packages/core/training/TrainingMessage.ts'

/** Words a message of the run model in the reader's language. Empty for none. */
export function reviewMessageText(message: TrainingMessage | null | undefined, t: Translate): string {
  if (!message) return ''
  const values = Object.entries(message.values ?? {}).map(([name, value]) => [
    name,
    typeof value === 'object' ? reviewMessageText(value, t) : value,
  ])
  return t(message.key, Object.fromEntries(values))
}
