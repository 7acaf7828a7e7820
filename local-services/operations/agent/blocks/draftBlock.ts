import type { AnswerBlock, AnswerBlockSource } from '#packages/core/agent/blocks/AnswerBlock.ts'
import type { AnswerBoundNumber } from '#packages/core/agent/blocks/answerData.ts'
import type { AnswerSurface, SurfaceComponent } from '#packages/core/agent/blocks/parseAnswerSurface.ts'
import { ANSWER_CATALOG_ID, ANSWER_SURFACE_VERSION } from '#packages/core/agent/contract.ts'
import { isDateText } from '#packages/core/agent/evidence/evidenceFields.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const { AnswerBlock: BLOCK, AnswerBlockSource: SOURCE } = AGENT_SCHEMA_LIMITS

/** A table or a chart before it gets its number in the answer. */
export type BlockDraft = Omit<AnswerBlock, 'id' | 'slot'>

/** A component before it gets its id. */
type ComponentContent = Pick<SurfaceComponent, 'component' | 'data'> & Record<string, unknown>

export interface BlockContent {
  type: AnswerBlock['blockType']
  title: string
  /** What it shows, by the evidence that its figures were read from. */
  sources: AnswerBlockSource[]
  /** One component, or several below one another. */
  components: ComponentContent[]
  data: AnswerSurface['dataModel']
  /** Says the same in markdown, for a page that can't draw it, and for whoever copies the answer. */
  text: string
  notes?: AnswerBlock['serverNotes']
  /** A sentence in the language of the answer, which always stands below. */
  remark?: string | undefined
  isExportable?: boolean
}

export function draftBlock(content: BlockContent): BlockDraft {
  const { type, title, sources, components, data, text, notes, remark, isExportable = true } = content
  const a2ui: AnswerSurface = {
    version: ANSWER_SURFACE_VERSION,
    catalogId: ANSWER_CATALOG_ID,
    components: arrange(components),
    dataModel: data,
  }
  return withoutUndefined({
    blockType: type,
    title: cutText(title, BLOCK.title.maxLength),
    sources,
    serverNotes: notes?.length ? notes : undefined,
    note: remark && cutText(remark, BLOCK.note.maxLength),
    exportable: isExportable,
    fallbackText: cutLines(text, BLOCK.fallbackText.maxLength),
    a2ui: { ...a2ui },
  })
}

/** Names a piece of evidence below a block, and the day of its data where it knows one. */
export function sourceOf(
  { id, source, asOf }: { id: string; source: string; asOf?: unknown },
  label: string,
  retrievedAt: string,
): AnswerBlockSource {
  return {
    evidenceId: id,
    label: cutText(label, SOURCE.label.maxLength),
    source: cutText(source, SOURCE.source.maxLength),
    retrievedAt,
    ...(isDateText(asOf) && { asOf }),
  }
}

/** Ties numbers to the fields of one piece of evidence. */
export function bindTo(evidenceId: string) {
  return (value: number | null | undefined, field: string): AnswerBoundNumber => ({
    value: value !== undefined && value !== null && Number.isFinite(value) ? value : null,
    evidenceId,
    field,
  })
}

/** The rows as a markdown table. */
export function tableText(header: readonly string[], rows: readonly (readonly string[])[]): string {
  const line = (cells: readonly string[]) => `| ${cells.map((cell) => cell.replaceAll(/[|\n[\]]/g, ' ')).join(' | ')} |`
  return [line(header), line(header.map(() => '---')), ...rows.map(line)].join('\n')
}

/**
 * "Average cross · Lanchuan Spirits", with the first of the subjects for which there is room. The instrument always stays: a
 * table that is copied or exported has nothing else to say whose figures it holds.
 */
export function titleOf(subjects: readonly string[], instrumentName: string): string {
  const titles = subjects.map((subject) => [subject, instrumentName].filter(Boolean).join(' · '))
  return titles.find((title) => title.length <= BLOCK.title.maxLength) ?? instrumentName
}

export function cutText(text: string, maxLength: number): string {
  const characters = Array.from(text)
  return characters.length <= maxLength ? text : `${characters.slice(0, maxLength - 1).join('')}…`
}

function arrange(parts: ComponentContent[]): SurfaceComponent[] {
  const [first] = parts
  if (parts.length === 1) return [{ ...first!, id: 'root' }]
  const children = parts.map((part, i) => ({ ...part, id: `part${i + 1}` }))
  return [
    { id: 'root', component: 'Column', children: children.map(({ id }) => id) },
    ...children,
  ] as SurfaceComponent[]
}

/** Cuts between two lines, so that a table keeps whole rows. */
function cutLines(text: string, maxLength: number): string {
  return text.length <= maxLength ? text : text.slice(0, text.lastIndexOf('\n', maxLength))
}
