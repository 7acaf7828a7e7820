/*
 * Puts an edit into words for the card and its summary. Single edits give a line each, built from
 * the operation, the tool's label and the changes, while a bulk edit gives one sentence. The
 * summary goes through inspectUserDrawingEdit first, so a bulk line carries the count that
 * inspection settled on.
 */
import { withChartName } from '#agent/actions/chart-ops/actionChart.ts'
import { t } from '#app/i18n/i18n.ts'
import { drawingToolLabelKey } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import type { DrawingPatch, UserDrawingBulk, UserDrawingEdit } from '#packages/core/agent/actions/AgentAction.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { inspectUserDrawingEdit } from './userDrawingEdit.ts'

/** One line for each drawing, or one for all. */
export function describeDrawingEdit({ ops = [], bulk }: UserDrawingEdit): string[] {
  if (bulk) return [bulkText(bulk)]
  return ops.map(({ op, type, patch }) => {
    const change = t(`chartAgent.memberActions.drawing.${op}`, { type: t(drawingToolLabelKey(type)) })
    // A removal without a patch gives an empty text, which is dropped together with its separator.
    return [change, patchText(patch)].filter(Boolean).join(' · ')
  })
}

/** Equal changes are told once, with their number. */
export function drawingEditSummary(turn: ActionTurn): string {
  const { payload: edit } = inspectUserDrawingEdit(turn)
  if (!edit) return ''
  const lines = describeDrawingEdit(edit)
  // Three equal removals give the count 3 and one line. For a single line this is `false` and is
  // filtered out.
  const count = lines.length > 1 && t('chartAgent.memberActions.drawing.summary', { count: lines.length })
  return withChartName([count, ...new Set(lines)].filter(Boolean).join(' · '), edit.chartId)
}

function bulkText({ op, scope, count, drawingType, exceptTypes = [], patch }: UserDrawingBulk): string {
  // A removal with scope `all` and an exception for `trendLine` gives `removeOthers`, and without
  // exceptions `removeAll`.
  const key = `${op}${scope === 'type' ? 'Type' : exceptTypes.length > 0 ? 'Others' : 'All'}`
  const type = (drawingType ? [drawingType] : exceptTypes)
    .map((one) => t(drawingToolLabelKey(one)))
    .join(t('chartAgent.common.listSeparator'))
  return t(`chartAgent.memberManage.drawing.bulk.${key}`, { count, type, changes: patchText(patch) })
}

function patchText(patch: DrawingPatch = {}): string {
  const changes = Object.entries(patch).map(([name, value]) => {
    // Flags have a text for each state, so `visible: false` reads `patch.visible.off`. Other
    // values are filled into the text.
    const isFlag = typeof value === 'boolean'
    const key = `chartAgent.memberActions.drawing.patch.${name}`
    return t(isFlag ? `${key}.${value ? 'on' : 'off'}` : key, { value: String(value) })
  })
  return changes.join(t('chartAgent.common.listSeparator'))
}
