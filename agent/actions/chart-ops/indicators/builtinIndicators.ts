// The indicators of the catalogue. Each change concerns one instance, also where the chart has several of its type.
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { applyAgentIndicatorParams } from '#agent/indicators/applyAgentIndicatorParams.ts'
import {
  changeInstance,
  chartIndicatorInstances,
  findInstance,
  instanceOfLayer,
  type IndicatorInstance,
} from '#agent/indicators/indicatorInstances.ts'
import { t } from '#app/i18n/i18n.ts'
import { timeframesWith } from '#chart/host/indicators/indicatorsOnChart.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { withLooksOfPeriods } from '#features/indicators/settings/style/lineStyles.ts'
import type { IndicatorOp } from '#packages/core/agent/actions/ChartOp.ts'
import { readIndicatorSource, readIndicatorTimeframes } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { IndicatorConfig, IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { deepClone } from '#packages/core/records/deepClone.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { IndicatorChange, IndicatorStep, IndicatorView } from './IndicatorStep.ts'
import { applyIndicatorStyle } from './indicatorStyle.ts'

/**
 * Kept as the getter and not as a state, so that each call reads the store as it is at that
 * moment. closeBuiltinIndicator depends on this when it looks at the list again after its own
 * change.
 */
const workspace = useAppStore.getState

/**
 * An indicator that the chart has already is shown and set; no second one of its type is added. One that shows only on
 * other timeframes than the chart's gets that one as well.
 */
export function openBuiltinIndicator(
  { indicatorId: type, params = {}, panel }: IndicatorOp,
  layerId: string,
  timeframe: string,
): [instanceId: string, steps: IndicatorStep[]] {
  const meta = getIndicatorMeta(type)
  if (!meta || meta.hidden) throw failure('unknown_indicator', 'indicatorLogic.unknownIndicator')
  const existing = chartIndicatorInstances().find(({ config }) => config.type === type)
  // The base is what the existing instance has now. The defaults of the catalogue are handed over
  // only where the chart has none of this type.
  const merged = applyAgentIndicatorParams(meta, existing?.config.params ?? meta.defaultParams, params)
  if (!existing) {
    const added = createIndicatorInstance(type, { params: merged, panelId: panel, origin: { layerId } })
    workspace().addIndicator(added)
    // The new instance is found again by the layer written into its origin. The undo step goes the
    // same way, which is why it holds the layer and no instance id.
    const instance = instanceOfLayer(type, layerId)
    if (!instance) throw failure('chart_unavailable', 'indicatorLogic.notOpen')
    // The copy is taken before applyIndicatorOp lays the style or view of the operation on top. It
    // therefore matches the chart only once those later steps are undone, so the steps have to run
    // from last to first.
    return [instance.instanceId, [{ kind: 'remove_builtin', type, layerId, set: deepClone(instance.config) }]]
  }
  const { config, instanceId } = existing
  const { patch, steps } = paramsChange(existing, merged)
  const visibleTimeframes = timeframesWith(config, timeframe)
  // Only for a hidden indicator whose timeframes stay as they are. Where timeframes change as
  // well, changeIndicatorView below shows it in the same write, and its step already remembers
  // that it was hidden.
  if (config.visible === false && !visibleTimeframes) {
    steps.push({ kind: 'hide_builtin', type, instanceId })
    patch.visible = true
  }
  if (steps.length > 0) changeInstance(instanceId, patch)
  // `config` was read before the patch above, but its view still holds: that patch touches
  // `visible` only when there are no timeframes to change here.
  const seen = visibleTimeframes && changeIndicatorView(config, instanceId, { visible: true, visibleTimeframes })
  if (seen) steps.push(seen)
  return [instanceId, steps]
}

export function closeBuiltinIndicator({ config, instanceId }: IndicatorInstance): IndicatorChange {
  const { indicators } = workspace()
  // Compared by identity, so the instance must come from the present list and not from a copy.
  // Position and count are read before the removal. With two of a type the count is 2: undo puts
  // the closed one back while one is left, and adds nothing if the user has made it two again.
  const position = indicators.indexOf(config)
  const count = indicators.filter(({ type }) => type === config.type).length
  changeInstance(instanceId, null)
  // The removal is confirmed against the fresh list, so that no undo step is returned for an
  // indicator that is still there.
  if (workspace().indicators.includes(config)) throw failure('chart_unavailable', 'indicatorLogic.closeFailed')
  return {
    instanceIds: [instanceId],
    undo: [{ kind: 'restore_builtin', config: deepClone(config), instanceId, position, count }],
  }
}

export function configureBuiltinIndicator(instance: IndicatorInstance, op: IndicatorOp): IndicatorChange {
  const { params = {}, style, visible, visibleTimeframes, source } = op
  const { config, instanceId } = instance
  const hasParams = Object.keys(params).length > 0
  // An operation that names nothing to set is refused, and an empty `params` object counts as
  // naming nothing.
  if (!hasParams && [style, visible, visibleTimeframes, source].every((field) => field === undefined)) {
    throw failure('invalid_params', 'indicatorLogic.noParams')
  }
  // Checked before the parameters are written. A throw from changeLook further down would come
  // after that write, and its undo steps would be lost.
  if (source !== undefined) checkIndicatorSource(config.type, config, source)
  const undo: IndicatorStep[] = []
  const meta = getIndicatorMeta(config.type)
  if (hasParams && meta) {
    const { patch, steps } = paramsChange(instance, applyAgentIndicatorParams(meta, config.params, params))
    if (steps.length > 0) changeInstance(instanceId, patch)
    undo.push(...steps)
  }
  // The look comes after the parameters, because new parameters may have rearranged the styles of
  // the lines, and the given style has to go on top of that.
  return { instanceIds: [instanceId], undo: [...undo, ...changeLook(instanceId, op)] }
}

/** A period that goes takes the look of its line along, and the others keep theirs. */
function paramsChange({ config, instanceId }: IndicatorInstance, set: IndicatorParams) {
  const { type, params, style } = config
  const patch: Partial<IndicatorConfig> = {}
  const steps: IndicatorStep[] = []
  // Nothing is written in this function. The caller applies the patch, and no steps means that
  // there is nothing to apply.
  if (isSameJson(set, params)) return { patch, steps }
  patch.params = set
  steps.push({ kind: 'params_builtin', type, instanceId, params, set })
  // The meta is certain to exist here, as both callers have looked it up for this type before.
  const left = withLooksOfPeriods(style, getIndicatorMeta(type)!, params, set)
  if (!isSameJson(left, style)) {
    patch.style = left
    // A step of its own, so that undo judges parameters and style apart: a colour that the user
    // has changed since stays, while the parameters can still go back.
    steps.push({ kind: 'style_builtin', type, instanceId, style, set: left })
  }
  return { patch, steps }
}

/** Style, visibility, timeframes and source, as far as the operation names them. */
export function changeLook(
  instanceId: string,
  {
    style,
    visible,
    visibleTimeframes,
    source,
  }: Pick<IndicatorOp, 'style' | 'visible' | 'visibleTimeframes' | 'source'>,
): IndicatorStep[] {
  const steps: (IndicatorStep | undefined)[] = []
  // Each part looks the instance up anew, since the write before it may have replaced the config,
  // and a merge with the old one would bring back outdated values.
  if (style) steps.push(applyIndicatorStyle(requireInstance(instanceId).config, instanceId, style))
  // An empty list of timeframes passes this test, as an array is truthy. That is how a restriction
  // to certain timeframes can be lifted.
  if (visible !== undefined || visibleTimeframes || source !== undefined) {
    const { config } = requireInstance(instanceId)
    steps.push(changeIndicatorView(config, instanceId, { visible, visibleTimeframes, source }))
  }
  // A part that already is as asked gives undefined and leaves no step.
  return steps.filter((step) => step !== undefined)
}

export function changeIndicatorView(
  config: IndicatorConfig,
  instanceId: string,
  change: Pick<IndicatorOp, 'visible' | 'visibleTimeframes' | 'source'>,
): IndicatorStep | undefined {
  const before = indicatorViewOf(config)
  const { type } = config
  const timeframes = change.visibleTimeframes && readTimeframes(change.visibleTimeframes)
  // A field that the change leaves out keeps its present value. A list that is read as empty
  // becomes null, and so does the source "close", which matches the form that indicatorViewOf
  // gives.
  const set: IndicatorView = {
    visible: change.visible ?? before.visible,
    visibleTimeframes: timeframes ? (timeframes.length > 0 ? timeframes : null) : before.visibleTimeframes,
    source: change.source === undefined ? before.source : (checkIndicatorSource(type, config, change.source) ?? null),
  }
  if (isSameJson(set, before)) return undefined
  changeInstance(instanceId, toPatch(set))
  // The old view is spread into the step itself and the new one is under `set`. Undo compares the
  // indicator with both: equal to the old means done, equal to the new means change back, and
  // otherwise it is the user's.
  return { kind: 'view_builtin', type, instanceId, ...before, set }
}

/**
 * Brings different spellings of the same view to one form, so that they compare as equal: a
 * missing `visible` is shown, an empty list is null, and "close" is the same as no source.
 */
export function indicatorViewOf({ visible, visibleTimeframes, source }: IndicatorConfig): IndicatorView {
  return {
    visible: visible !== false,
    visibleTimeframes: visibleTimeframes?.length ? visibleTimeframes : null,
    source: source && source !== 'close' ? source : null,
  }
}

/**
 * Null becomes an explicit undefined and the key stays in the patch. A patch without the key
 * couldn't tell "take the source away" from "leave it".
 */
export function toPatch({ visible, visibleTimeframes, source }: IndicatorView): Partial<IndicatorConfig> {
  return { visible, visibleTimeframes: visibleTimeframes ?? undefined, source: source ?? undefined }
}

/** Returns the source as it is stored, which is nothing for the close, or throws. */
export function checkIndicatorSource(
  type: string,
  config: IndicatorConfig | undefined,
  source: string,
): string | undefined {
  const input = readIndicatorSource(type, source)
  if (input && 'price' in input) return input.price === 'close' ? undefined : input.price
  // Another indicator can be the source only while it is on the chart and shown. The indicator
  // itself is left out by identity, so a second one of the same type still counts.
  const isShown = workspace().indicators.some(
    (other) => other !== config && other.type === input?.indicatorType && other.visible !== false,
  )
  if (!input || !isShown) throw failure('invalid_params', 'chartOps.err.invalidParams')
  return input.indicatorType
}

/** Returns the timeframes under their own names, each once, or throws for one that doesn't exist. */
export function readTimeframes(given: readonly string[]): string[] {
  const ids = readIndicatorTimeframes(given)
  if (!ids) throw failure('invalid_params', 'chartOps.err.invalidParams')
  return ids
}

/** Finds what "close" and "configure" are about, by its type or by its own name. */
export function findOpenInstance(indicatorId: string): IndicatorInstance {
  const ofType = chartIndicatorInstances().filter(({ config }) => config.type === indicatorId)
  // Several of one type: the bare type would mean any of them.
  if (ofType.length > 1) throw failure('unknown_indicator', 'indicatorLogic.openTwice')
  const instance = ofType[0] ?? findInstance(indicatorId)
  // An instance whose type the catalogue doesn't know is treated as not open, so callers can count
  // on its meta.
  if (!instance || !getIndicatorMeta(instance.config.type)) throw failure('unknown_indicator', 'indicatorLogic.notOpen')
  return instance
}

/**
 * For instances that were found earlier in the same operation. One that is gone by now is a
 * problem of the chart, hence another code than in findOpenInstance.
 */
function requireInstance(instanceId: string): IndicatorInstance {
  const instance = findInstance(instanceId)
  if (!instance) throw failure('chart_unavailable', 'indicatorLogic.notOpen')
  return instance
}

function failure(code: string, messageKey: string): ChartOpError {
  return new ChartOpError(code, t(`chartAgent.${messageKey}`))
}
