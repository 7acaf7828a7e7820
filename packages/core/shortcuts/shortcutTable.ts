import type { Edition } from '#packages/core/markets/parseEdition.ts'

/** The categories in display order. */
export const SHORTCUT_CATEGORIES = [
  'navigation',
  'chart',
  'drawing',
  'analysis',
  'replay',
  'watchlist',
  'panels',
  'editor',
] as const
export type ShortcutCategory = (typeof SHORTCUT_CATEGORIES)[number]

/** "chart" acts on the active chart, and "editor" only inside the script editor. */
type ShortcutScope = 'global' | 'chart' | 'editor'

interface Details {
  description?: string
  /** The action exists only in these editions. */
  editions?: readonly Edition[]
  platforms?: readonly ('web' | 'desktop')[]
  /** A page with a single chart has neither the action nor what it acts on. */
  needsWorkbench?: true
}

const WORKBENCH = { needsWorkbench: true } as const

type Row = readonly [binding: string, ShortcutCategory, ShortcutScope, label: string, Details?]

/**
 * No two actions share a default, and none is a bare letter or digit, which belong to symbol search. An id that ends
 * in "_ALT" is the second binding of the action without that ending. Screens show the texts of "shortcutItems.<id>".
 */
const ROWS = {
  SHOW_SHORTCUTS: ['Shift+?', 'navigation', 'global', '快捷键帮助'],
  SHOW_SHORTCUTS_ALT: ['Ctrl+/', 'navigation', 'global', '快捷键帮助（备选）'],
  QUICK_SH_INDEX: ['F3', 'navigation', 'global', '上证指数', { editions: ['cn'] }],
  QUICK_SZ_INDEX: ['F4', 'navigation', 'global', '深证成指', { editions: ['cn'] }],
  TOGGLE_INTRADAY_CANDLE: ['F5', 'chart', 'chart', '分时 / K线', { description: '在分时图和日 K 线之间切换' }],
  OPEN_WATCHLIST_F6: ['F6', 'watchlist', 'global', '打开自选', WORKBENCH],
  OPEN_STOCK_PICKER_F7: ['F7', 'navigation', 'global', '选股 / 搜索', { description: '打开标的选择器' }],
  CYCLE_TIMEFRAME_F8: ['F8', 'chart', 'chart', '切换周期', { description: '循环切换常用图表周期' }],
  OPEN_ORDERFLOW_F9: ['F9', 'panels', 'global', '打开盘口', WORKBENCH],
  OPEN_FUNDAMENTALS_F10: [
    'F10',
    'panels',
    'global',
    '个股资料',
    { description: '打开右侧行情与个股资料面板', ...WORKBENCH },
  ],
  CHART_TYPE_CANDLE: ['Alt+K', 'chart', 'chart', '蜡烛图'],
  SCROLL_TO_LATEST: ['End', 'chart', 'chart', '跳到最新'],
  CHART_ZOOM_IN: ['ArrowUp', 'chart', 'chart', '放大 K 线', { description: '放大 K 线（显示更少根数）' }],
  CHART_ZOOM_OUT: ['ArrowDown', 'chart', 'chart', '缩小 K 线', { description: '缩小 K 线（显示更多根数）' }],
  CHART_PAN_LEFT: ['ArrowLeft', 'chart', 'chart', '向左平移', { description: '向左平移 K 线' }],
  CHART_PAN_RIGHT: ['ArrowRight', 'chart', 'chart', '向右平移', { description: '向右平移 K 线' }],
  SCROLL_TO_EARLIEST: ['Home', 'chart', 'chart', '跳到最旧', { description: '跳到最旧的 K 线' }],
  TOGGLE_FULLSCREEN: ['Shift+F', 'chart', 'global', '全屏', { platforms: ['web'], ...WORKBENCH }],
  HIDE_ALL_DRAWINGS: ['Alt+Shift+H', 'drawing', 'chart', '隐藏/显示所有绘图'],
  CURSOR: ['Alt+C', 'drawing', 'chart', '光标工具'],
  TREND_LINE: ['Alt+T', 'drawing', 'chart', '趋势线'],
  HORIZONTAL_LINE: ['Alt+H', 'drawing', 'chart', '水平线'],
  FIB_RETRACEMENT: ['Alt+R', 'drawing', 'chart', '斐波那契回撤'],
  TEXT: ['Alt+X', 'drawing', 'chart', '文本'],
  UNDO: ['Ctrl+Z', 'drawing', 'chart', '撤销'],
  REDO: ['Ctrl+Y', 'drawing', 'chart', '重做'],
  REDO_ALT: ['Ctrl+Shift+Z', 'drawing', 'chart', '重做（备选）'],
  DELETE: ['Delete', 'drawing', 'chart', '删除选中'],
  DELETE_ALT: ['Backspace', 'drawing', 'chart', '删除选中（Backspace）'],
  ESCAPE: ['Escape', 'drawing', 'global', '取消当前操作'],
  TOGGLE_AI_PANEL: ['Alt+A', 'analysis', 'global', 'AI 分析', WORKBENCH],
  TRIGGER_AI_ANALYSIS: ['Alt+Shift+A', 'analysis', 'global', '触发 AI 分析', WORKBENCH],
  OPEN_INDICATOR_PICKER: ['/', 'analysis', 'chart', '指标选择器'],
  OPEN_INDICATOR_PICKER_ALT: ['Alt+I', 'analysis', 'chart', '指标选择器（备选）'],
  REPLAY_PLAY_PAUSE: ['Space', 'replay', 'chart', '播放/暂停', WORKBENCH],
  REPLAY_STEP_BACKWARD: ['Shift+ArrowLeft', 'replay', 'chart', '后退一步', WORKBENCH],
  REPLAY_STEP_FORWARD: ['Shift+ArrowRight', 'replay', 'chart', '前进一步', WORKBENCH],
  WATCHLIST_PREV: ['PageUp', 'watchlist', 'global', '上一只自选'],
  WATCHLIST_NEXT: ['PageDown', 'watchlist', 'global', '下一只自选'],
  WATCHLIST_ADD_CURRENT: ['Alt+W', 'watchlist', 'global', '添加到自选'],
  RIGHT_PANEL_REVIEW: ['Alt+V', 'panels', 'global', '打开复盘工作台', WORKBENCH],
  TOGGLE_EDITOR: ['Alt+P', 'editor', 'global', '脚本编辑器', WORKBENCH],
  SAVE_SCRIPT: ['Ctrl+S', 'editor', 'editor', '保存脚本', WORKBENCH],
  RUN_SCRIPT: ['Ctrl+Enter', 'editor', 'editor', '运行脚本', WORKBENCH],
} as const satisfies Record<string, Row>

export type ShortcutId = keyof typeof ROWS

export interface ShortcutAction extends Details {
  id: ShortcutId
  label: string
  description: string
  category: ShortcutCategory
  scope: ShortcutScope
}

const ENTRIES = Object.entries<Row>(ROWS) as [ShortcutId, Row][]

export const DEFAULT_SHORTCUTS: readonly ShortcutAction[] = ENTRIES.map(
  ([id, [, category, scope, label, details]]) => ({
    id,
    label,
    description: label,
    category,
    scope,
    ...details,
  }),
)

/** The other edition's actions take no key from these. */
export function shortcutsOfEdition(edition: Edition): readonly ShortcutAction[] {
  return DEFAULT_SHORTCUTS.filter(({ editions }) => editions?.includes(edition) ?? true)
}

export const DEFAULT_SHORTCUT_BINDINGS = Object.fromEntries(
  ENTRIES.map(([id, [binding]]) => [id, binding]),
) as Readonly<Record<ShortcutId, string>>

/** Returns the action of which this one is the second binding, or else the id itself. */
export function primaryShortcutId(id: ShortcutId): ShortcutId {
  return id.replace(/_ALT$/, '') as ShortcutId
}
