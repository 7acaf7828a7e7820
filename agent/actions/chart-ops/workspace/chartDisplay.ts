// How all charts are drawn.
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import type { DisplayOp } from '#packages/core/agent/actions/ChartOp.ts'
import { isValidChartParams } from '#packages/core/agent/actions/chartParams.ts'
import { DISPLAY_SWITCHES } from '#packages/core/agent/workspaceState.ts'
import { CHART_TYPES, type ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { MAGNET_MODES, type MagnetMode } from '#packages/core/drawings/DrawingRecord.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'

type Settings = Record<string, unknown>

/** The settings that have changed. The magnet belongs to the drawing tools, and all others to the charts. */
export interface DisplaySnapshot {
  field: 'chartType' | 'scaleType' | 'showVolume' | 'switches' | 'chartParams' | 'magnet'
  previous: Settings
  set: Settings
}

const SCALES = ['linear', 'log', 'percent']

const workspace = useAppStore.getState

export function applyDisplayOp(chartIndex: number, op: DisplayOp): DisplaySnapshot {
  switch (op.op) {
    case 'set_chart_type': {
      demand(isOneOf(op.chartType, CHART_TYPES))
      // This is the one case that looks at the given chart, although the type is then set for all
      // charts.
      if (chartTimeframeOf(workspace(), chartIndex) === 'call_auction') throw new ChartOpError('chart_type_unavailable')
      // A type that doesn't take is reported with this code instead of the general
      // chart_unavailable.
      return change('chartType', { chartType: op.chartType }, 'chart_type_unavailable')
    }
    case 'set_scale':
      demand(SCALES.includes(op.scale))
      return change('scaleType', { scaleType: op.scale })
    case 'set_volume_pane':
      demand(typeof op.volumePane === 'boolean')
      return change('showVolume', { showVolume: op.volumePane })
    case 'set_display':
      return applyDisplaySwitches(op.display)
    case 'set_chart_params':
      return applyChartParams(op.chartParams)
    case 'set_magnet':
      demand(isOneOf(op.magnet, MAGNET_MODES))
      return change('magnet', { magnet: op.magnet })
  }
}

export function applyDisplaySwitches(display: Settings): DisplaySnapshot {
  // Anything that isn't a plain record becomes an empty list, and is refused below like an empty
  // record.
  const entries = isPlainRecord(display) ? Object.entries(display) : []
  const isSwitch = ([name, value]: [string, unknown]) => isOneOf(name, DISPLAY_SWITCHES) && typeof value === 'boolean'
  // The length has to be checked, since every() is true for an empty list. One unknown name or one
  // value that isn't a boolean refuses all the switches, before any is written.
  demand(entries.length > 0 && entries.every(isSwitch))
  return change('switches', display)
}

export function applyChartParams(chartParams: Settings): DisplaySnapshot {
  demand(isPlainRecord(chartParams) && isValidChartParams(chartParams))
  return change('chartParams', chartParams)
}

export function undoDisplayOp({ field, previous, set }: DisplaySnapshot): void {
  // Reads only the settings that the operation changed, so later changes to others don't stand in
  // the way.
  const current = read(field, set)
  if (isSameJson(current, previous)) return
  // Settings are undone together or not at all. If two switches were set and the user has flipped
  // one of them since, the values match neither side, and the other switch stays too.
  if (!isSameJson(current, set)) throw new ChartOpError('chart_changed')
  write(field, previous)
}

/** Writes only what differs, and puts it back when it doesn't take. */
function change(field: DisplaySnapshot['field'], wanted: Settings, failureCode = 'chart_unavailable'): DisplaySnapshot {
  const current = read(field, wanted)
  // With { a: 1, b: 2 } wanted and { a: 1, b: 5 } current, set is { b: 2 } and previous becomes {
  // b: 5 }. An undo thus never touches a.
  const set = Object.fromEntries(Object.entries(wanted).filter(([name, value]) => value !== current[name]))
  if (Object.keys(set).length === 0) throw new ChartOpError('view_no_change')
  // Has to be read before the write, as the store doesn't keep the former values for an undo.
  const previous = read(field, set)
  write(field, set)
  // Reads back what the store has now, since a write that it ignores or alters would otherwise be
  // reported as done.
  if (isSameJson(read(field, set), set)) return { field, previous, set }
  // Comes before the throw, because the caller gets no snapshot with which to undo a failed
  // change.
  write(field, previous)
  throw new ChartOpError(failureCode)
}

function read(field: DisplaySnapshot['field'], names: Settings): Settings {
  // The magnet is a single value, so the names don't matter here.
  if (field === 'magnet') return { magnet: useDrawingsStore.getState().magnetMode }
  const settings = workspace().chartSettings as unknown as Settings
  // A name that the settings don't have is read as undefined, and so differs from any wanted
  // value.
  return Object.fromEntries(Object.keys(names).map((name) => [name, settings[name]]))
}

function write(field: DisplaySnapshot['field'], settings: Settings): void {
  if (field === 'magnet') useDrawingsStore.getState().setMagnetMode(settings['magnet'] as MagnetMode)
  else workspace().updateChartSettings(settings as Partial<ChartSettings>)
}

function demand(isValid: boolean): void {
  if (!isValid) throw new ChartOpError('invalid_params')
}
