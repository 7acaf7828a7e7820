import { changeInstance, findInstance, instanceOfLayer } from '#agent/indicators/indicatorInstances.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { indicatorViewOf, toPatch } from './builtinIndicators.ts'
import type { IndicatorStep } from './IndicatorStep.ts'
import { findScript, isScriptVisible, setScriptVisible } from './scriptIndicators.ts'

/** Takes one step back. Returns false when the user has changed the same thing since, so that it stays. */
export function undoIndicatorStep(step: IndicatorStep): boolean {
  switch (step.kind) {
    case 'remove_builtin': {
      const instance = instanceOfLayer(step.type, step.layerId)
      if (!instance) return true
      if (!isSameIndicator(instance.config, step.set)) return false
      changeInstance(instance.instanceId, null)
      if (instanceOfLayer(step.type, step.layerId)) throw new Error('undo incomplete')
      return true
    }
    case 'hide_builtin':
      if (findInstance(step.instanceId)) changeInstance(step.instanceId, { visible: false })
      return true
    case 'params_builtin':
      return changeBack(step, { params: step.params }, ({ params }) => params, step.params)
    case 'style_builtin':
      return changeBack(step, { style: step.style }, ({ style }) => style, step.style)
    case 'view_builtin': {
      const { visible, visibleTimeframes, source } = step
      return changeBack(step, toPatch(step), indicatorViewOf, { visible, visibleTimeframes, source })
    }
    case 'restore_builtin':
      restore(step)
      return true
    case 'script_visible': {
      const { id } = requireScript(step.indicatorId)
      if (isScriptVisible(id) !== step.visible) setScriptVisible(id, step.visible)
      return true
    }
    case 'deactivate_catalog': {
      const { id } = requireScript(step.indicatorId)
      if (StrategyCatalog.isActive(id)) StrategyCatalog.deactivate(id)
      return true
    }
    case 'activate_catalog':
      activate(requireScript(step.indicatorId).id, step.visible)
      return true
    case 'activate_script':
      activate(step.id, step.visible)
      if (!StrategyCatalog.isActive(step.id)) throw new Error('undo incomplete')
      return true
  }
}

/** Hiding an indicator doesn't make it the user's own; other parameters or colours do. */
function isSameIndicator(a: IndicatorConfig, b: IndicatorConfig): boolean {
  return isSameJson([a.params, a.style, a.source], [b.params, b.style, b.source])
}

/** An indicator that the user has removed has nothing left to change back. */
function changeBack<Part>(
  { instanceId, set }: { instanceId: string; set: Part },
  patch: Partial<IndicatorConfig>,
  partOf: (config: IndicatorConfig) => Part,
  before: Part,
): boolean {
  const instance = findInstance(instanceId)
  if (!instance || isSameJson(partOf(instance.config), before)) return true
  if (!isSameJson(partOf(instance.config), set)) return false
  changeInstance(instanceId, patch)
  return true
}

/** The user may have added the same indicator again, and then the chart has as many of its type as before. */
function restore({ config, instanceId, position, count }: Extract<IndicatorStep, { kind: 'restore_builtin' }>): void {
  const { indicators, setIndicators } = useAppStore.getState()
  const present = indicators.filter(({ type }) => type === config.type).length
  if (count === undefined ? findInstance(instanceId) : present >= count) return
  setIndicators(config.type, indicators.toSpliced(position, 0, config))
  if (!findInstance(instanceId)) throw new Error('undo incomplete')
}

/** An activated script shows, so one that was hidden has to be hidden again. */
function activate(catalogId: string, isVisible = true): void {
  if (StrategyCatalog.isActive(catalogId)) return
  StrategyCatalog.activate(catalogId)
  if (!isVisible) setScriptVisible(catalogId, false)
}

function requireScript(indicatorId: string) {
  const item = findScript(indicatorId)
  if (!item) throw new Error('undo target missing')
  return item
}
