// The record of a saved set of indicators, and the rules that the store shares with the screens.
import { DEFAULT_CHANLUN_PARAMS } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { deepClone } from '#packages/core/records/deepClone.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { normalizeIndicatorList } from '#state/workspace/charts/indicatorLists.ts'

/** The limit applies to the names of templates and presets. */
export const INDICATOR_TEMPLATE_NAME_MAX = 40
export const INDICATOR_TEMPLATE_VERSION = 1

export interface AdvancedParams {
  chanLun?: AppState['chanLunParams']
  dowTheory?: AppState['dowTheoryParams']
}

export interface ResonanceSnapshot {
  enabled: boolean
  threshold: number
  enabledIndicatorTypes: string[]
}

export interface IndicatorTemplateContent {
  indicators: IndicatorConfig[]
  scriptCatalogIds: string[]
  advancedParams?: AdvancedParams
  resonanceSnapshot?: ResonanceSnapshot
}

export interface IndicatorTemplate extends IndicatorTemplateContent {
  id: string
  name: string
  createdAt: number
  updatedAt: number
  version: number
}

/** The caller must trim `name` first. */
export function isValidTemplateName(name: string): boolean {
  return name !== '' && name.length <= INDICATOR_TEMPLATE_NAME_MAX
}

/** Returns a copy in the form in which a template stores it. Whatever is not of that form is left out. */
export function normalizeTemplateContent(content: unknown): IndicatorTemplateContent {
  const { indicators, scriptCatalogIds, advancedParams, resonanceSnapshot } = fieldsOf(content)
  return deepClone({
    indicators: normalizeIndicatorList(listOf(indicators)),
    scriptCatalogIds: textsOf(scriptCatalogIds),
    ...(isPlainRecord(advancedParams) && { advancedParams: readAdvancedParams(advancedParams) }),
    ...readResonance(fieldsOf(resonanceSnapshot)),
  })
}

/**
 * The order of the indicators counts, since it is the order of their panels. That of the scripts does not. A template
 * that holds no Resonance leaves it as it is, so it doesn't differ in that.
 */
export function isSameIndicatorTemplateContent(
  current: IndicatorTemplateContent,
  template: IndicatorTemplateContent,
): boolean {
  const comparable = (content: IndicatorTemplateContent) => {
    const { resonanceSnapshot, ...normalized } = normalizeTemplateContent(content)
    return {
      ...normalized,
      ...(template.resonanceSnapshot && { resonanceSnapshot }),
      scriptCatalogIds: normalized.scriptCatalogIds.toSorted(),
    }
  }
  return isSameStoredValue(comparable(current), comparable(template))
}

/** A damaged entry is dropped alone, so that the next save does not cost the user all the others. */
export function readIndicatorTemplates(list: unknown): IndicatorTemplate[] {
  const byId = new Map<string, IndicatorTemplate>()
  for (const stored of listOf(list).map(fieldsOf)) {
    const { id, createdAt, updatedAt, version } = stored
    const name = trimmedText(stored['name'])
    if (typeof id !== 'string' || !id || !name || byId.has(id)) continue
    byId.set(id, {
      id,
      name,
      createdAt: isFiniteNumber(createdAt) ? createdAt : Date.now(),
      updatedAt: isFiniteNumber(updatedAt) ? updatedAt : Date.now(),
      ...normalizeTemplateContent(stored),
      version: isFiniteNumber(version) ? version : INDICATOR_TEMPLATE_VERSION,
    })
  }
  return [...byId.values()]
}

/** Where ChanLun's settings lack a field, its default is meant, whatever the chart has at the moment. */
function readAdvancedParams(stored: Record<string, unknown>): AdvancedParams {
  const params: AdvancedParams = Object.fromEntries(Object.entries(stored).filter(([, value]) => isPlainRecord(value)))
  return { ...params, ...(params.chanLun && { chanLun: { ...DEFAULT_CHANLUN_PARAMS, ...params.chanLun } }) }
}

function readResonance({ enabled, threshold, enabledIndicatorTypes }: Record<string, unknown>) {
  if (typeof enabled !== 'boolean' || !isFiniteNumber(threshold)) return undefined
  return { resonanceSnapshot: { enabled, threshold, enabledIndicatorTypes: textsOf(enabledIndicatorTypes) } }
}

function textsOf(list: unknown): string[] {
  return listOf(list).filter((entry) => typeof entry === 'string')
}
