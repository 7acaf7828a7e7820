// The scripts that the user has installed, as far as they draw on the chart.
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { agentScriptId } from '#agent/indicators/indicatorInventory.ts'
import { t } from '#app/i18n/i18n.ts'
import type { IndicatorOp } from '#packages/core/agent/actions/ChartOp.ts'
import { activationIdFromCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog, useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { IndicatorChange, IndicatorStep } from './IndicatorStep.ts'

/**
 * Taken from agentScriptId itself, so that this test and the names compared in findScript come
 * from the same function.
 */
const PREFIX = agentScriptId('')

/**
 * Looks at the form of the name only. Whether such a script is installed is for findScript to
 * tell.
 */
export function isScriptIndicator(indicatorId: string): boolean {
  return indicatorId.startsWith(PREFIX)
}

export function applyScriptIndicatorOp(op: IndicatorOp): IndicatorChange {
  const { indicatorId, visible } = op
  const item = findScript(indicatorId)
  if (!item) throw failure('unknown_indicator', 'scriptNotFound')
  // For a script, "configure" can change nothing but visibility, so it has to name it. "open" and
  // "close" need no further field.
  const onlyShows = op.op !== 'configure' || visible !== undefined
  // Even an empty `params` object is refused here, unlike for the indicators of the catalogue,
  // where it counts as not given.
  if (!onlyShows || [op.params, op.style, op.visibleTimeframes, op.source].some((field) => field !== undefined)) {
    throw failure('invalid_params', 'scriptParams')
  }
  const undo = changeScript(item, indicatorId, op)
  // No step means that the script already was as asked, which is a success with nothing to undo.
  return { instanceIds: [indicatorId], undo: undo ? [undo] : [] }
}

function changeScript(item: StrategyCatalogItem, indicatorId: string, op: IndicatorOp): IndicatorStep | undefined {
  const isActive = item.lifecycle === 'active'
  if (op.op === 'open' && !isActive) {
    StrategyCatalog.activate(item.id)
    // The catalogue is asked again after the activation, so that a script that didn't start is
    // reported and gets no undo step.
    if (!StrategyCatalog.isActive(item.id)) throw failure('chart_unavailable', 'scriptOpenFailed')
    return { kind: 'deactivate_catalog', indicatorId }
  }
  if (!isActive) throw failure('unknown_indicator', 'scriptNotOpen')
  if (op.op === 'close') {
    // Must be read before the script is turned off. An activated script shows, so undo needs this
    // to hide it again.
    const visible = isScriptVisible(item.id)
    StrategyCatalog.deactivate(item.id)
    return { kind: 'activate_catalog', indicatorId, visible }
  }
  // Reached by "configure" and by "open" on an active script. The latter carries no `visible`, so
  // a hidden script is shown.
  const [isShown, willShow] = [isScriptVisible(item.id), op.visible ?? true]
  if (isShown === willShow) return undefined
  setScriptVisible(item.id, willShow)
  return { kind: 'script_visible', indicatorId, visible: isShown }
}

/**
 * The id of the catalogue is turned into the activation id first, as the agent's names are built
 * from that one. Items of another kind than indicator are never found.
 */
export function findScript(indicatorId: string): StrategyCatalogItem | undefined {
  return useStrategyCatalog
    .getState()
    .items.find(({ id, kind }) => kind === 'indicator' && agentScriptId(activationIdFromCatalogId(id)) === indicatorId)
}

/**
 * A script without an entry counts as shown; only an explicit false hides it.
 */
export function isScriptVisible(catalogId: string): boolean {
  return useScriptStore.getState().scriptVisibilityById[activationIdFromCatalogId(catalogId)] !== false
}

/**
 * Expects the id of the catalogue, like isScriptVisible, and converts it to the key that the store
 * uses.
 */
export function setScriptVisible(catalogId: string, isVisible: boolean): void {
  useScriptStore.getState().setScriptVisible(activationIdFromCatalogId(catalogId), isVisible)
}

function failure(code: string, reason: string): ChartOpError {
  return new ChartOpError(code, t(`chartAgent.indicatorLogic.${reason}`))
}
