import { t } from '#app/i18n/i18n.ts'
import { modeOfScript } from '#packages/core/agent/pineDraft.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { EntryData, PineFix, ScriptError } from '#packages/core/agent/TurnRequest.ts'
import { recordOf, optionalOf, isText, isSafeInteger } from '#packages/core/records/guards.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const { maxItems } = AGENT_SCHEMA_LIMITS.TurnRequest.pineFix.properties.errors

const isScriptError = recordOf({
  line: optionalOf(isSafeInteger),
  column: optionalOf(isSafeInteger),
  message: isText,
})

/** What it takes to repair the script that came with a question, or undefined when there is nothing to repair. */
export function pineFixFromEntry(
  data: EntryData | undefined,
): { mode: 'pine_indicator' | 'pine_strategy'; pineFix: PineFix } | undefined {
  const { source, kind } = fieldsOf(data?.['script'])
  const errors = errorsOf(data)
  if (data?.kind !== 'script' || !source || errors.length === 0) return undefined
  return { mode: modeOfScript(kind === 'strategy' ? kind : 'indicator'), pineFix: { entryScript: true, errors } }
}

/** Tells the script's faults in the question itself, for a service that takes no data with it. */
export function writeFixRequest(question: string, data: EntryData | undefined, maxCharacters: number): string {
  const faults = errorsOf(data).map(({ line, message }) =>
    line === undefined ? message : t('chartAgent.entry.fixLine', { line, message }),
  )
  return Array.from([question, ...faults].join('\n'))
    .slice(0, maxCharacters)
    .join('')
}

function errorsOf(data: EntryData | undefined): ScriptError[] {
  return listOf(data?.['errors'])
    .filter(isScriptError)
    .slice(0, maxItems)
    .map(({ line, column, message }) => withoutUndefined({ line, column, message }))
}
