/*
 * Narrows the built-in templates to strategies and looks one up by id, with undefined when none
 * matches.
 */
import { localizedBuiltinTemplates } from '#scripts/templates/localizeScriptTemplate.ts'

export const STRATEGY_TEMPLATES = localizedBuiltinTemplates.filter(({ kind }) => kind === 'strategy')

export function findStrategyTemplate(id: string | undefined) {
  return STRATEGY_TEMPLATES.find((template) => template.id === id)
}
