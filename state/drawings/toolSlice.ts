/*
 * Builds the drawing bar's part of a store: the current tool and the preferences around it. State
 * is reached only through `get` and `set`; actions hand `set` a patch, and those that extend a
 * list or the group map first take the present one from `get` and build a new one. The reader for
 * stored preferences also supplies the initial ones, from an empty record, so both go through the
 * same defaults and limits.
 */
import { isPointerTool, MAGNET_MODES, type MagnetMode } from '#packages/core/drawings/DrawingRecord.ts'
import { overDefaults } from '#packages/core/records/overDefaults.ts'
import { asStringList, fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'

const MAX_RECENT_TOOLS = 5
const MAX_FAVORITE_TOOLS = 12

const DEFAULT_SWITCHES = {
  stayDrawingMode: false,
  lockDrawings: false,
  drawingsVisible: true,
  showDrawingGuide: true,
  showFavoriteToolbar: true,
}

/** What the drawing bar remembers on this device. */
type ToolPreferences = typeof DEFAULT_SWITCHES & {
  /** Both lists have the newest first. */
  recentTools: string[]
  favoriteTools: string[]
  lastToolByGroup: Readonly<Record<string, string>>
  magnetMode: MagnetMode
}

export interface DrawingToolSlice extends ToolPreferences {
  currentTool: string
  setCurrentTool: (tool: string) => void
  /** The user's own choice of a tool, which the bar remembers. */
  selectDrawingTool: (tool: string, options?: { groupId?: string | null }) => void
  addRecentTool: (tool: string) => void
  toggleFavoriteTool: (tool: string) => void
  setLastToolForGroup: (groupId: string, tool: string) => void
  setMagnetMode: (mode: MagnetMode) => void
  setStayDrawingMode: (isOn: boolean) => void
  setLockDrawings: (isOn: boolean) => void
  setDrawingsVisible: (isOn: boolean) => void
  setShowDrawingGuide: (isOn: boolean) => void
  setShowFavoriteToolbar: (isOn: boolean) => void
}

interface Access {
  get: () => DrawingToolSlice
  set: (patch: Partial<DrawingToolSlice>) => void
}

export function createDrawingToolSlice({ get, set }: Access): DrawingToolSlice {
  const withRecent = (tool: string) => putFirst(get().recentTools, tool, MAX_RECENT_TOOLS)
  const withLast = (groupId: string, tool: string) => ({ ...get().lastToolByGroup, [groupId]: tool })
  return {
    ...readToolPreferences({}),
    currentTool: 'cursor',
    setCurrentTool: (currentTool) => set({ currentTool }),
    // Puts everything into a single patch. A pointer tool becomes current without entering the
    // recent tools, and without a group id, or with 'cursor' as the group, the remembered tools of
    // the groups stay as they are. A condition that fails spreads nothing into the patch.
    selectDrawingTool(tool, { groupId } = {}) {
      set({
        currentTool: tool,
        ...(!isPointerTool(tool) && { recentTools: withRecent(tool) }),
        ...(groupId && groupId !== 'cursor' && { lastToolByGroup: withLast(groupId, tool) }),
      })
    },
    addRecentTool: (tool) => set({ recentTools: withRecent(tool) }),
    toggleFavoriteTool(tool) {
      const tools = get().favoriteTools
      const others = tools.filter((other) => other !== tool)
      // A new favorite goes to the front. When 12 are there already, the one at the end, added
      // longest ago, falls out.
      set({ favoriteTools: tools.includes(tool) ? others : putFirst(tools, tool, MAX_FAVORITE_TOOLS) })
    },
    setLastToolForGroup: (groupId, tool) => set({ lastToolByGroup: withLast(groupId, tool) }),
    setMagnetMode: (magnetMode) => set({ magnetMode }),
    setStayDrawingMode: (stayDrawingMode) => set({ stayDrawingMode }),
    setLockDrawings: (lockDrawings) => set({ lockDrawings }),
    setDrawingsVisible: (drawingsVisible) => set({ drawingsVisible }),
    setShowDrawingGuide: (showDrawingGuide) => set({ showDrawingGuide }),
    setShowFavoriteToolbar: (showFavoriteToolbar) => set({ showFavoriteToolbar }),
  }
}

export function readToolPreferences(stored: unknown): ToolPreferences {
  const { recentTools, favoriteTools, lastToolByGroup, magnetMode } = fieldsOf(stored)
  // Entries whose value is not a string are dropped here, which is what makes the cast below hold.
  const lastTools = Object.entries(fieldsOf(lastToolByGroup)).filter(([, tool]) => typeof tool === 'string')
  return {
    ...overDefaults(DEFAULT_SWITCHES, stored),
    recentTools: asStringList(recentTools).slice(0, MAX_RECENT_TOOLS),
    favoriteTools: asStringList(favoriteTools).slice(0, MAX_FAVORITE_TOOLS),
    lastToolByGroup: Object.fromEntries(lastTools) as Record<string, string>,
    magnetMode: isOneOf(magnetMode, MAGNET_MODES) ? magnetMode : 'off',
  }
}

/**
 * Moves a tool that is already listed instead of doubling it. With a limit of 5, putting c into
 * [a, b, c, d, e] gives [c, a, b, d, e], while a new f gives [f, a, b, c, d]. The list passed in
 * is not changed.
 */
function putFirst(tools: string[], tool: string, limit: number): string[] {
  return [tool, ...tools.filter((other) => other !== tool)].slice(0, limit)
}
