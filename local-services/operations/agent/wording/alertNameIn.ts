import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { StoredRule } from '#local-services/operations/alerts/storedAlerts.ts'
import { LANGUAGES } from '#local-services/operations/api/languages.ts'
import { nameIn } from './figures.ts'

/**
 * An alert that the agent has set bears the name of its instrument, in the language of that day. Unless the user has
 * renamed it, it is called so in the present language.
 */
export function alertNameIn(
  { instrumentId, content: { name } }: Pick<StoredRule, 'instrumentId' | 'content'>,
  { markets, language }: Reading,
): string {
  const instrument = markets.catalogue.find(instrumentId)
  const isUntouched = instrument && LANGUAGES.some((other) => nameIn(instrument, other) === name)
  return isUntouched ? nameIn(instrument, language) : name
}
