import { useMemo } from 'react'
import { useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { modelsOf } from './agentPreferences.ts'

/** Names the language model that has written an answer. The built-in rules leave none. */
export function AnsweringModel({ turn }: { turn: Turn }) {
  const { t } = useI18n()
  const models = useAgentPolicy(({ policy }) => policy?.models)
  const id = trimmedText(turn.usage['model'])
  // A model that is no longer offered keeps its id.
  const name = useMemo(
    () => modelsOf(models && { models }).find((model) => model.id === id)?.displayName ?? id,
    [models, id],
  )
  return name && <small title={t('chartAgent.model.single', { name })}>{name}</small>
}
