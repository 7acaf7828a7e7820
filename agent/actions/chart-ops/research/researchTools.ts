import { assertShown, ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { indicatorLimitOf } from '#chart/host/viewLimits.ts'
import { showLamp } from '#features/analyses/analysisScreens.ts'
import type { ResearchToolOp } from '#packages/core/agent/actions/ChartOp.ts'
import { isValidResearchParams } from '#packages/core/agent/actions/researchParams.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { isAnalysisShown } from '#state/analyses/analysisEntries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { setAdvancedIndicatorVisible } from '#state/workspace/charts/indicatorSlice.ts'
import { researchToolSettings } from './researchSettings.ts'

type Tool = ResearchToolOp['tool']

/** How the chart had an analysis before. */
export interface ToolSnapshot {
  tool: Tool
  /** The list of indicators has an entry for it. */
  existed: boolean
  visible: boolean
}

export interface ResearchConfigUndo {
  tool: Tool
  previous: Record<string, unknown>
  set: Record<string, unknown>
}

/** Only the phone's list offers it, and nobody who asks the agent would find it again. */
const HIDDEN_TOOLS: readonly Tool[] = ['MAIN_FORCE']

const workspace = useAppStore.getState

/** Returns nothing when there was nothing to close. What the chart's view doesn't draw is not opened on it. */
export function openOrCloseResearchTool(
  { op, tool }: Pick<ResearchToolOp, 'op' | 'tool'>,
  chartIndex: number,
): ToolSnapshot | undefined {
  const before = snapshotOf(tool)
  if (op === 'close') {
    if (!before.visible) return undefined
    switchTool(tool, false)
    return before
  }
  if (HIDDEN_TOOLS.includes(tool)) throw new ChartOpError('research_tool_unavailable')
  assertShown(indicatorLimitOf(tool, workspace(), chartIndex))
  if (before.visible) throw new ChartOpError('research_tool_already_open')
  switchTool(tool, true)
  if (tool === 'RESONANCE') void showLamp()
  return before
}

/** Changes nothing when the user has switched the analysis since. */
export function restoreResearchTool({ tool, existed, visible }: ToolSnapshot): void {
  if (isAnalysisShown(tool) === visible) return
  if (!existed) return workspace().removeIndicator(tool)
  // The user has taken the hidden entry away.
  if (snapshotOf(tool).existed) switchTool(tool, visible)
}

export async function configureResearchTool(
  tool: Tool,
  params: Readonly<Record<string, unknown>>,
): Promise<ResearchConfigUndo> {
  const settings = researchToolSettings(tool)
  if (!settings || !isValidResearchParams(tool, params)) throw new ChartOpError('invalid_params')
  if (!isAnalysisShown(tool)) throw new ChartOpError('research_tool_hidden')
  await settings.ready?.()
  const before = settings.read()
  const names = Object.keys(params).filter((name) => !isSameJson(params[name], before[name]))
  if (names.length === 0) throw new ChartOpError('view_no_change')
  const [previous, set] = [pick(before, names), pick(params, names)]
  settings.write(set)
  if (!isSameJson(pick(settings.read(), names), set)) {
    settings.write(previous)
    throw new ChartOpError('chart_unavailable')
  }
  return { tool, previous, set }
}

/** A setting that the user has changed since stays as it is. Returns how many these are. */
export async function restoreResearchConfig({ tool, previous, set }: ResearchConfigUndo): Promise<number> {
  const settings = researchToolSettings(tool)
  if (!settings) return 0
  await settings.ready?.()
  const current = settings.read()
  const names = Object.keys(set).filter((name) => isSameJson(current[name], set[name]))
  if (names.length > 0) settings.write(pick(previous, names))
  const isBack = (name: string) => isSameJson(current[name], previous[name])
  return Object.keys(set).filter((name) => !names.includes(name) && !isBack(name)).length
}

function snapshotOf(tool: Tool): ToolSnapshot {
  const existed = workspace().indicators.some(({ type }) => type === tool)
  return { tool, existed, visible: isAnalysisShown(tool) }
}

function switchTool(tool: Tool, isOn: boolean): void {
  setAdvancedIndicatorVisible(workspace(), tool, isOn)
  if (isAnalysisShown(tool) !== isOn) throw new ChartOpError('chart_unavailable')
}

function pick(record: Readonly<Record<string, unknown>>, names: readonly string[]): Record<string, unknown> {
  return Object.fromEntries(names.map((name) => [name, record[name]]))
}
