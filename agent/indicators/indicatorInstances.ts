import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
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

/** The first one of a type is also found under the number 1. */
export function findInstance(instanceId: string): IndicatorInstance | undefined {
  const name = instanceId.replace(/\.1(?=#|$)/, '')
  return chartIndicatorInstances().find((instance) => instance.instanceId === name)
}

/** The name that leaves no doubt: the bare type would mean any indicator of that type. */
export function unmistakableIdOf({ config, instanceId }: IndicatorInstance, all: readonly IndicatorInstance[]): string {
  const { type } = config
  const hasTwins = all.filter((other) => other.config.type === type).length > 1
  return hasTwins && instanceId === type ? `${type}.1` : instanceId
}

export function instanceOfLayer(type: string, layerId: string): IndicatorInstance | undefined {
  return chartIndicatorInstances().find(({ config }) => config.type === type && config.origin?.layerId === layerId)
}

/** Null removes it. A field that the patch holds without a value is taken out. */
export function changeInstance(instanceId: string, patch: Partial<IndicatorConfig> | null): void {
  const instance = findInstance(instanceId)
  if (!instance) return
  const { config } = instance
  const { indicators, setIndicators } = useAppStore.getState()
  const next = patch && withoutUndefined({ ...config, ...patch })
  setIndicators(
    config.type,
    indicators.flatMap((other) => (other === config ? (next ?? []) : other)),
  )
}
