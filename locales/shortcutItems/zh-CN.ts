/**
 * Supplies the Simplified Chinese wording for the keyboard shortcut list, as label and description
 * pairs found by action key. Where the label already says everything, both fields hold the same
 * text and should be edited together, as with undo or the trend line. Longer descriptions add what
 * the label leaves out: the F10 entry says that the panel opens on the right, and the zoom entries
 * say whether fewer or more bars are shown. Alternative bindings are marked 备选, except for the
 * second delete entry, which names its Backspace key. Replay moves are worded as one step back or
 * forward.
 */
export default {
  SHOW_SHORTCUTS: {
    label: '快捷键帮助',
    description: '快捷键帮助',
  },
  SHOW_SHORTCUTS_ALT: {
    label: '快捷键帮助（备选）',
    description: '快捷键帮助（备选）',
  },
  QUICK_SH_INDEX: {
    label: '上证指数',
    description: '上证指数',
  },
  QUICK_SZ_INDEX: {
    label: '深证成指',
    description: '深证成指',
  },
  TOGGLE_INTRADAY_CANDLE: {
    label: '分时 / K线',
    description: '在分时图和日 K 线之间切换',
  },
  OPEN_WATCHLIST_F6: {
    label: '打开自选',
    description: '打开自选',
  },
  OPEN_STOCK_PICKER_F7: {
    label: '选股 / 搜索',
    description: '打开标的选择器',
  },
  CYCLE_TIMEFRAME_F8: {
    label: '切换周期',
    description: '循环切换常用图表周期',
  },
  OPEN_ORDERFLOW_F9: {
    label: '打开盘口',
    description: '打开盘口',
  },
  OPEN_FUNDAMENTALS_F10: {
    label: '个股资料',
    description: '打开右侧行情与个股资料面板',
  },
  CHART_TYPE_CANDLE: {
    label: '蜡烛图',
    description: '蜡烛图',
  },
  SCROLL_TO_LATEST: {
    label: '跳到最新',
    description: '跳到最新',
  },
  CHART_ZOOM_IN: {
    label: '放大 K 线',
    description: '放大 K 线（显示更少根数）',
  },
  CHART_ZOOM_OUT: {
    label: '缩小 K 线',
    description: '缩小 K 线（显示更多根数）',
  },
  CHART_PAN_LEFT: {
    label: '向左平移',
    description: '向左平移 K 线',
  },
  CHART_PAN_RIGHT: {
    label: '向右平移',
    description: '向右平移 K 线',
  },
  SCROLL_TO_EARLIEST: {
    label: '跳到最旧',
    description: '跳到最旧的 K 线',
  },
  TOGGLE_FULLSCREEN: {
    label: '全屏',
    description: '全屏',
  },
  HIDE_ALL_DRAWINGS: {
    label: '隐藏/显示所有绘图',
    description: '隐藏/显示所有绘图',
  },
  CURSOR: {
    label: '光标工具',
    description: '光标工具',
  },
  TREND_LINE: {
    label: '趋势线',
    description: '趋势线',
  },
  HORIZONTAL_LINE: {
    label: '水平线',
    description: '水平线',
  },
  FIB_RETRACEMENT: {
    label: '斐波那契回撤',
    description: '斐波那契回撤',
  },
  TEXT: {
    label: '文本',
    description: '文本',
  },
  UNDO: {
    label: '撤销',
    description: '撤销',
  },
  REDO: {
    label: '重做',
    description: '重做',
  },
  REDO_ALT: {
    label: '重做（备选）',
    description: '重做（备选）',
  },
  DELETE: {
    label: '删除选中',
    description: '删除选中',
  },
  DELETE_ALT: {
    label: '删除选中（Backspace）',
    description: '删除选中（Backspace）',
  },
  ESCAPE: {
    label: '取消当前操作',
    description: '取消当前操作',
  },
  TOGGLE_AI_PANEL: {
    label: 'AI 分析',
    description: 'AI 分析',
  },
  TRIGGER_AI_ANALYSIS: {
    label: '触发 AI 分析',
    description: '触发 AI 分析',
  },
  OPEN_INDICATOR_PICKER: {
    label: '指标选择器',
    description: '指标选择器',
  },
  OPEN_INDICATOR_PICKER_ALT: {
    label: '指标选择器（备选）',
    description: '指标选择器（备选）',
  },
  REPLAY_PLAY_PAUSE: {
    label: '播放/暂停',
    description: '播放/暂停',
  },
  REPLAY_STEP_BACKWARD: {
    label: '后退一步',
    description: '后退一步',
  },
  REPLAY_STEP_FORWARD: {
    label: '前进一步',
    description: '前进一步',
  },
  WATCHLIST_PREV: {
    label: '上一只自选',
    description: '上一只自选',
  },
  WATCHLIST_NEXT: {
    label: '下一只自选',
    description: '下一只自选',
  },
  WATCHLIST_ADD_CURRENT: {
    label: '添加到自选',
    description: '添加到自选',
  },
  RIGHT_PANEL_REVIEW: {
    label: '打开复盘工作台',
    description: '打开复盘工作台',
  },
  TOGGLE_EDITOR: {
    label: '脚本编辑器',
    description: '脚本编辑器',
  },
  SAVE_SCRIPT: {
    label: '保存脚本',
    description: '保存脚本',
  },
  RUN_SCRIPT: {
    label: '运行脚本',
    description: '运行脚本',
  },
}
