/*
 * Translates the entries of the built-in indicator catalogue into the definitions that a registry
 * holds. Registration walks the catalogue, converts the entries whose type is still free and
 * returns two lookups, by type and by name. The conversion derives plots from the colours and
 * inputs from the parameters, then builds the defaults from those same two lists, so their ids
 * agree.
 */
import {
  AVAILABLE_INDICATORS,
  INDICATOR_META_MAP,
  type IndicatorMeta,
} from '#packages/core/indicators/indicatorMeta.ts'
import type {
  DefinitionInput,
  IndicatorDefinition,
  IndicatorDefinitionRegistry,
} from './IndicatorDefinitionRegistry.ts'

interface BuiltinIndicatorLookups {
  metaByType: ReadonlyMap<string, IndicatorMeta>
  typeByName: ReadonlyMap<string, string>
}

/** Completes the registry from the catalogue. A script definition of the same identifier keeps its place. */
export function registerBuiltinIndicatorDefinitions(registry: IndicatorDefinitionRegistry): BuiltinIndicatorLookups {
  for (const entry of AVAILABLE_INDICATORS) {
    if (!registry.get(entry.type)) registry.register(builtinIndicatorToScriptInfo(entry))
  }
  // The names include those of types that a script already held. If two entries shared a name, the
  // later one would win.
  return {
    metaByType: INDICATOR_META_MAP,
    typeByName: new Map(AVAILABLE_INDICATORS.map(({ name, type }) => [name, type])),
  }
}

export function builtinIndicatorToScriptInfo(entry: IndicatorMeta): IndicatorDefinition {
  const inputs = toInputs(entry)
  const plots = entry.defaultColors.map((color, index) => ({
    id: `plot_${index}`,
    type: 'line',
    title: `Line ${index + 1}`,
    color,
    width: 1,
  }))
  return {
    id: entry.type,
    name: entry.name,
    nameEn: entry.type,
    category: entry.group,
    description: entry.name,
    overlay: entry.category === 'overlay',
    plots,
    inputs,
    defaults: {
      styles: Object.fromEntries(plots.map(({ id, color, width }) => [id, { color, width }])),
      inputs: Object.fromEntries(inputs.map(({ id, defval }) => [id, defval])),
    },
  }
}

function toInputs({ paramsMeta, defaultParams }: IndicatorMeta): DefinitionInput[] {
  return paramsMeta.map(({ key, label, type, min, max, step, description }) => {
    // A parameter without a default counts as 0. The periods [5, 10, 20, 60] of MA become the text
    // "5,10,20,60" below.
    const value = defaultParams[key] ?? 0
    return {
      id: key,
      name: label,
      // Fractional parameters are "integer" too: their step carries the granularity.
      type: type === 'multi-period' ? 'select' : 'integer',
      defval: Array.isArray(value) ? value.join(',') : value,
      min,
      max,
      step,
      tooltip: description,
    }
  })
}
