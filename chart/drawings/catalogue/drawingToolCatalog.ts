// The tools as the user finds them: in nine groups, some with titled sections. It loads none of the tools' code.
import { t } from '#app/i18n/i18n.ts'
import { BUILTIN_DRAWING_TYPES as TYPES, type DrawingType } from './drawingTypes.ts'

const KEY_FAMILY = 'configUi.drawingTools'

export type DrawingToolId = DrawingType | 'cursor' | 'crosshair'

export type DrawingToolGroupId = keyof typeof GROUPS

export interface DrawingToolEntry {
  type: DrawingToolId
  labelKey: string
  /** The label is in the current language. */
  readonly label: string
}

export interface DrawingToolGroup {
  id: DrawingToolGroupId
  labelKey: string
  tools: DrawingToolEntry[]
  subGroups: { titleKey: string; tools: DrawingToolEntry[] }[]
}

const typesOf = (names: Partial<Record<DrawingType, string>>) => Object.keys(names) as DrawingToolId[]

/** A group is a list of tools, or a table of sections. */
const GROUPS = {
  cursor: ['cursor', 'crosshair'],
  trendLines: { trendLines: typesOf(TYPES.trend) },
  channels: { channels: typesOf(TYPES.channel) },
  fibonacci: {
    fibonacci: typesOf(TYPES.fibonacci),
    pitchfork: typesOf(TYPES.pitchfork),
    gann: ['gannBox', 'gannSquareFixed', 'gannSquare', 'gannFan'],
  },
  patterns: { patterns: typesOf(TYPES.pattern), elliott: typesOf(TYPES.elliott), cycles: typesOf(TYPES.cycle) },
  brushes: { brushes: typesOf(TYPES.brush), arrows: typesOf(TYPES.arrow) },
  text: typesOf(TYPES.text),
  shapes: { shapes: typesOf(TYPES.shape) },
  measurement: typesOf(TYPES.measure),
} satisfies Record<string, DrawingToolId[] | Record<string, DrawingToolId[]>>

export const DRAWING_TOOL_GROUPS: readonly DrawingToolGroup[] = Object.entries(GROUPS).map(([id, content]) => ({
  id: id as DrawingToolGroupId,
  labelKey: `${KEY_FAMILY}.groups.${id}`,
  tools: Array.isArray(content) ? content.map(entryOf) : [],
  subGroups: Object.entries<DrawingToolId[]>(Array.isArray(content) ? {} : content).map(([name, types]) => ({
    titleKey: `${KEY_FAMILY}.subGroups.${name}`,
    tools: types.map(entryOf),
  })),
}))

export function listDrawingTools(): DrawingToolEntry[] {
  return DRAWING_TOOL_GROUPS.flatMap(({ id }) => drawingToolsOfGroup(id))
}

export function findDrawingTool(type: string): DrawingToolEntry | undefined {
  return listDrawingTools().find((tool) => tool.type === type)
}

/** The tools of a stored list, each once. A list may hold tools that no longer exist, and the pointer is no drawing. */
export function uniqueDrawingTools(types: readonly string[]): DrawingToolEntry[] {
  return [...new Set(types)].flatMap((type) => (type === 'cursor' ? [] : (findDrawingTool(type) ?? [])))
}

export function drawingToolLabelKey(type: string): string {
  return `${KEY_FAMILY}.tools.${type}`
}

export function drawingToolGroupOf(type: string): DrawingToolGroupId | null {
  return DRAWING_TOOL_GROUPS.find(({ id }) => drawingToolsOfGroup(id).some((tool) => tool.type === type))?.id ?? null
}

export function drawingToolsOfGroup(groupId: string): DrawingToolEntry[] {
  const group = DRAWING_TOOL_GROUPS.find(({ id }) => id === groupId)
  return group ? [...group.tools, ...group.subGroups.flatMap(({ tools }) => tools)] : []
}

function entryOf(type: DrawingToolId): DrawingToolEntry {
  const labelKey = drawingToolLabelKey(type)
  return {
    type,
    labelKey,
    get label() {
      return t(labelKey)
    },
  }
}
