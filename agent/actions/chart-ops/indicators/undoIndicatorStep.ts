import { changeInstance, findInstance, instanceOfLayer } from '#agent/indicators/indicatorInstances.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { indicatorViewOf, toPatch } from './builtinIndicators.ts'
import type { IndicatorStep } from './IndicatorStep.ts'
import { findScript, isScriptVisible, setScriptVisible } from './scriptIndicators.ts'

/** Takes one step back, unless the user has changed the same thing since. Throws when that isn't possible. */
export function undoIndicatorStep(step: IndicatorStep): void {
  switch (step.kind) {
    case 'remove_builtin': {
      const instance = instanceOfLayer(step.type, step.layerId)
      if (!instance || !isSameIndicator(instance.config, step.set)) return
      changeInstance(instance.instanceId, null)
      if (instanceOfLayer(step.type, step.layerId)) throw new Error('undo incomplete')
      return
    }
    case 'hide_builtin':
      if (findInstance(step.instanceId)) changeInstance(step.instanceId, { visible: false })
      return
    case 'params_builtin':
      return changeBack(step.instanceId, { params: step.params }, ({ params }) => isSameJson(params, step.set))
    case 'style_builtin':
      return changeBack(step.instanceId, { style: step.style }, ({ style }) => isSameJson(style, step.set))
    case 'view_builtin':
      return changeBack(step.instanceId, toPatch(step), (config) => isSameJson(indicatorViewOf(config), step.set))
    case 'restore_builtin':
      return restore(step)
    case 'script_visible': {
      const { id } = requireScript(step.indicatorId)
      if (isScriptVisible(id) !== step.visible) setScriptVisible(id, step.visible)
      return
    }
    case 'deactivate_catalog': {
      const { id } = requireScript(step.indicatorId)
      if (StrategyCatalog.isActive(id)) StrategyCatalog.deactivate(id)
      return
    }
    case 'activate_catalog': {
      const { id } = requireScript(step.indicatorId)
      if (!StrategyCatalog.isActive(id)) StrategyCatalog.activate(id)
      return
    }
    case 'activate_script':
      if (!StrategyCatalog.isActive(step.id)) StrategyCatalog.activate(step.id)
      if (!StrategyCatalog.isActive(step.id)) throw new Error('undo incomplete')
  }
}

/** Hiding an indicator doesn't make it the user's own; other parameters or colours do. */
function isSameIndicator(a: IndicatorConfig, b: IndicatorConfig): boolean {
  return isSameJson([a.params, a.style, a.source], [b.params, b.style, b.source])
}

/** An indicator that the user has removed has nothing left to change back. */
function changeBack(
  instanceId: string,
  patch: Partial<IndicatorConfig>,
  isAsLeft: (config: IndicatorConfig) => boolean,
): void {
  const instance = findInstance(instanceId)
  if (instance && isAsLeft(instance.config)) changeInstance(instanceId, patch)
}

function restore({ config, instanceId, position }: Extract<IndicatorStep, { kind: 'restore_builtin' }>): void {
  if (findInstance(instanceId)) return
  const { indicators, setIndicators } = useAppStore.getState()
  setIndicators(config.type, indicators.toSpliced(position, 0, config))
  if (!findInstance(instanceId)) throw new Error('undo incomplete')
}

function requireScript(indicatorId: string) {
  const item = findScript(indicatorId)
  if (!item) throw new Error('undo target missing')
  return item
}
