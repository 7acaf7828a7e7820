import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** One indicator of the workspace, under the name by which the agent addresses it. */
export interface IndicatorInstance {
  config: IndicatorConfig
  /** The type; from the second one of a type on with its number, and with the agent's layer where one has added it. */
  instanceId: string
}

/** The built-in indicators in display order. */
export function chartIndicatorInstances(indicators = useAppStore.getState().indicators): IndicatorInstance[] {
  const counts = new Map<string, number>()
  return indicators.map((config) => {
    const { type, origin } = config
    const layer = origin ? `#${origin.layerId}` : ''
    const count = (counts.get(type + layer) ?? 0) + 1
    counts.set(type + layer, count)
    return { config, instanceId: `${type}${count > 1 ? `.${count}` : ''}${layer}` }
  })
}
