// What an answer can do to the user's saved sets: indicator templates, and drawings that are kept together.
import { z } from 'zod'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { DrawingCompositionChange, TemplateManage } from '#packages/core/agent/actions/memberActions.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { quoteArg } from './chartTools.ts'

/**
 * Both kinds of set share this limit, since nameArg stands in both schemas.
 */
const MAX_NAME_LENGTH = 40
/**
 * The text is trimmed before its length is checked, so a name of blanks alone fails the schema. It
 * is optional because one schema serves every op, and requireNewName asks for it where it is
 * needed.
 */
const nameArg = z.string().trim().min(1).max(MAX_NAME_LENGTH).optional().describe('For "save" and "rename".')

const templateArgs = z.object({
  quote: quoteArg,
  op: z.enum(['save', 'update', 'rename', 'delete']).describe('"save" and "update" take the indicators on the charts.'),
  templateId: z.string().max(60).optional().describe('For all but "save".'),
  name: nameArg,
})

/**
 * The result is a proposal. Nothing is stored here, and the indicators themselves are not part of
 * the payload.
 */
export const manageTemplate = defineTool({
  purpose: "Saves the chart's indicators as a template, or renames, replaces or deletes one of the user's templates.",
  args: templateArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, op, templateId, name }: z.output<typeof templateArgs>, { request }) {
    const { templates = [] } = request.indicators ?? {}
    // A templateId that comes with "save" is ignored, so a save cannot turn into a change of an
    // existing template. For the other ops the id has to match a template of the request.
    const template = op === 'save' ? undefined : templates.find(({ id }) => id === templateId)
    if (op !== 'save' && !template) throw new ToolRefusal('unknown_template', 'The user has no such template.')
    // For a rename the list still holds the template itself, so its present name is refused as a
    // duplicate too.
    if (op === 'save' || op === 'rename') requireNewName(name, templates, 'template_name_duplicate')
    // The id and the name are taken from the template that was found, not from the arguments. A
    // name that was sent with "update" or "delete" is dropped.
    const templateManage = withoutUndefined<TemplateManage>({
      op,
      templateId: template?.id,
      templateName: template?.name,
      name: op === 'save' || op === 'rename' ? name : undefined,
    })
    return {
      data: { proposed: templateManage },
      proposal: { type: 'template_manage', payload: { templateManage }, quote },
    }
  },
})

const compositionArgs = z.object({
  quote: quoteArg,
  op: z.enum(['save', 'apply', 'rename', 'delete']).describe('"apply" adds copies of the drawings to the chart.'),
  compositionId: z.string().max(80).optional().describe('For all but "save".'),
  drawingIds: z.array(z.string()).min(1).optional().describe('For "save". Without them: all drawings of the chart.'),
  name: nameArg,
})

export const manageDrawingComposition = defineTool({
  purpose: "Keeps the chart's drawings as a named set, or applies, renames or deletes such a set, after a click.",
  args: compositionArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, op, compositionId, drawingIds, name }: z.output<typeof compositionArgs>, { request }) {
    const { context, userDrawings, drawingCompositions = [] } = request
    // Renaming and deleting concern the set alone, so they work for a question that came without a
    // chart.
    const needsChart = op === 'save' || op === 'apply'
    if (needsChart && !context) throw new ToolRefusal('chart_unavailable', 'The question came without a chart.')
    const composition = op === 'save' ? undefined : drawingCompositions.find(({ id }) => id === compositionId)
    if (op !== 'save' && !composition) throw new ToolRefusal('composition_missing', 'The user has no such set.')
    if (op === 'save' || op === 'rename') requireNewName(name, drawingCompositions, 'composition_name_duplicate')
    const { drawings = [], total = 0 } = userDrawings ?? {}
    // Without drawingIds the test falls back to true and every drawing counts. With them, an id
    // that matches no drawing is left out silently, and a save is refused when nothing remains.
    const meant = drawings.filter(({ id }) => drawingIds?.includes(id) ?? true)
    // Only some of many drawings travel with a question. The page then takes all that there are.
    const isAll = !drawingIds && total > drawings.length
    if (op === 'save' && meant.length === 0) throw new ToolRefusal('drawing_missing', 'There is no such drawing.')
    // The two assertions rest on the checks above: a save or an apply without context has thrown,
    // and so has any other op without a composition. With 60 drawings here of a total of 80 and no
    // drawingIds, isAll holds, so the ids are left out and the count is 80. With 60 of 60, all 60
    // ids are listed.
    const drawingComposition = withoutUndefined<DrawingCompositionChange>({
      op,
      ...(needsChart && { chartId: context!.chartId, instrumentId: context!.instrumentId }),
      compositionId: composition?.id,
      compositionName: composition?.name,
      name: op === 'save' || op === 'rename' ? name : undefined,
      drawingIds: op === 'save' && !isAll ? meant.map(({ id }) => id) : undefined,
      drawingCount: op !== 'save' ? composition!.count : isAll ? total : meant.length,
    })
    return {
      data: { proposed: drawingComposition },
      proposal: { type: 'drawing_composition', payload: { drawingComposition }, quote },
    }
  },
})

/**
 * Throws or returns nothing, so it has to run before the payload is built. The caller gives the
 * code of the duplicate, which differs between templates and drawings.
 */
function requireNewName(name: string | undefined, others: readonly { name: string }[], code: string): void {
  if (!name) throw new ToolRefusal('invalid_arguments', '"name" is missing.')
  // The comparison is exact: "Trend" and "trend" may stand side by side, unlike the titles of
  // scripts.
  if (others.some((other) => other.name === name)) throw new ToolRefusal(code, 'There is one of this name already.')
}
