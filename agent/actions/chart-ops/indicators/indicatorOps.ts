/*
 * Takes an indicator operation of the agent, checks it, and passes it on to the functions for
 * scripts or for the indicators of the catalogue. What comes back names the indicators concerned
 * and holds the steps that undo the change. Fields and line counts are checked before the first
 * write, since a throw gives the caller no steps. The steps stand in the order of the changes and
 * have to be undone from last to first. Clearing goes through many indicators, so it takes its own
 * steps back when one of them fails.
 */
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { chartIndicatorInstances } from '#agent/indicators/indicatorInstances.ts'
import { t } from '#app/i18n/i18n.ts'
import type { CLEAR_SCOPES, IndicatorOp, IndicatorStyleChange } from '#packages/core/agent/actions/ChartOp.ts'
import { tellIfUnseen } from '#features/indicators/indicatorScreens.ts'
import { fitsIndicatorLines, isValidIndicatorStyle } from '#packages/core/agent/actions/indicatorSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import {
  changeLook,
  checkIndicatorSource,
  closeBuiltinIndicator,
  configureBuiltinIndicator,
  findOpenInstance,
  openBuiltinIndicator,
  readTimeframes,
} from './builtinIndicators.ts'
import type { IndicatorChange, IndicatorStep } from './IndicatorStep.ts'
import { applyScriptIndicatorOp, isScriptIndicator, isScriptVisible } from './scriptIndicators.ts'
import { undoIndicatorStep } from './undoIndicatorStep.ts'

/**
 * Limits only the names that clearIndicators returns. Its undo steps still cover everything that
 * was removed.
 */
const MAX_NAMED = 16

/** Opens, closes or sets one indicator. Throws a `ChartOpError` with a text for the user. */
export function applyIndicatorOp(op: IndicatorOp, layerId: string, chartIndex: number): IndicatorChange {
  checkFields(op)
  if (isScriptIndicator(op.indicatorId)) return applyScriptIndicatorOp(op)
  if (op.op === 'open') {
    checkLines(op.indicatorId, op.style)
    // No instance is known yet, so there is no config to leave out. Left to changeLook alone, a
    // bad source would throw after the indicator had been added.
    if (op.source !== undefined) checkIndicatorSource(op.indicatorId, undefined, op.source)
    const [instanceId, undo] = openBuiltinIndicator(op, layerId, chartTimeframeOf(useAppStore.getState(), chartIndex))
    tellIfUnseen(op.indicatorId)
    return { instanceIds: [instanceId], undo: [...undo, ...changeLook(instanceId, op)] }
  }
  const instance = findOpenInstance(op.indicatorId)
  if (op.op === 'close') return closeBuiltinIndicator(instance)
  checkLines(instance.config.type, op.style)
  return configureBuiltinIndicator(instance, op)
}

function checkFields({ op, style, visible, visibleTimeframes, source }: IndicatorOp): void {
  if (style && (op === 'close' || !isValidIndicatorStyle(style))) throw styleFailure()
  const hasView = visibleTimeframes !== undefined || source !== undefined
  // `visible` goes with "configure" only, as opening shows the indicator anyway. Timeframes and
  // source go with "open" and "configure", and closing takes none of them.
  if ((visible !== undefined && op !== 'configure') || (hasView && op === 'close')) {
    throw new ChartOpError('invalid_params', t('chartAgent.chartOps.err.invalidParams'))
  }
  // Called only for its throw. The list is read again when it is applied.
  if (visibleTimeframes) readTimeframes(visibleTimeframes)
}

/** A style that names more lines than there are must fail before the first change, which would have no undo. */
function checkLines(type: string, style: IndicatorStyleChange | undefined): void {
  if (style && !fitsIndicatorLines(type, style)) throw styleFailure()
}

function styleFailure(): ChartOpError {
  return new ChartOpError('invalid_params', t('chartAgent.chartActions.styleInvalid'))
}

/** Takes everything off the charts that the scope covers. The volume is no indicator of the list, and stays. */
export function clearIndicators(scope: (typeof CLEAR_SCOPES)[number]): IndicatorChange {
  const instanceIds: string[] = []
  const undo: IndicatorStep[] = []
  const instances = scope === 'scripts' ? [] : chartIndicatorInstances().filter(({ config }) => config.type !== 'VOL')
  const scripts = scope === 'indicators' ? [] : StrategyCatalog.query({ lifecycle: 'active' })
  try {
    // From the end, so that the names of those still to go stay the same.
    for (const instance of instances.toReversed()) {
      const closed = closeBuiltinIndicator(instance)
      // Put in front because the loop runs backwards: A, B and C are closed as C, B, A, and the
      // names still come out as A, B, C. The steps keep the order of closing, so undo restores A
      // first and each recorded position fits again.
      instanceIds.unshift(...closed.instanceIds)
      undo.push(...closed.undo)
    }
    for (const { id } of scripts) {
      // Read before the script is turned off, so that undo can hide it again if it was hidden.
      const visible = isScriptVisible(id)
      StrategyCatalog.deactivate(id)
      if (StrategyCatalog.isActive(id)) {
        throw new ChartOpError('chart_unavailable', t('chartAgent.indicatorLogic.closeFailed'))
      }
      instanceIds.push(id)
      // This step holds the id of the catalogue, whereas `activate_catalog` holds the agent's name
      // for the script.
      undo.push({ kind: 'activate_script', id, visible })
    }
  } catch (failure) {
    // What has gone already is put back, last one first, before the error goes on to the caller.
    for (const step of undo.toReversed()) undoIndicatorStep(step)
    throw failure
  }
  if (undo.length === 0) throw new ChartOpError('view_no_change')
  return { instanceIds: instanceIds.slice(0, MAX_NAMED), undo }
}
