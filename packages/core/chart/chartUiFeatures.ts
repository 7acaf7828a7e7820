/**
 * Lists the chart features that can be switched off and answers whether one of them is on. Each
 * row of `CHART_UI_FEATURES` has its own default and may name a parent row, which the small
 * builder functions fill in. `isChartFeatureOn` starts at the asked row and climbs to the parent,
 * so turning off the default of 'header.widget' turns off all header rows without a change to
 * them.
 */
export interface ChartUiFeature {
  default: boolean
  /** The key of the larger widget that this one is part of. */
  parent?: 'header.widget' | 'context_menu.enabled'
  description: string
}

const on = (description: string): ChartUiFeature => ({ default: true, description })
const inHeader = (description: string): ChartUiFeature => ({ ...on(description), parent: 'header.widget' })
const inMenus = (description: string): ChartUiFeature => ({ ...on(description), parent: 'context_menu.enabled' })

/** The parts of the chart surfaces that can be switched off. */
export const CHART_UI_FEATURES = {
  'header.widget': on('图表顶部工具栏'),
  'header.symbol_search': inHeader('标的搜索按钮'),
  'header.resolutions': inHeader('周期按钮'),
  'header.chart_type': inHeader('图表类型切换'),
  'header.indicators': inHeader('指标按钮'),
  'header.replay': inHeader('K 线回放按钮'),
  'header.screenshot': inHeader('截图按钮'),
  'header.settings': inHeader('设置按钮'),
  'header.undo_redo': inHeader('撤销与重做按钮'),
  'header.fullscreen': inHeader('全屏按钮'),
  'header.saveload': inHeader('保存与加载布局按钮'),
  'sidebar.drawings': on('绘图工具栏'),
  'context_menu.enabled': on('全部右键菜单'),
  'context_menu.legend': inMenus('图例右键菜单'),
  'context_menu.pane': inMenus('图表区域右键菜单'),
  'context_menu.scale': inMenus('坐标轴右键菜单'),
  'crosshair.enabled': on('十字光标'),
  'volume.default': on('默认显示成交量'),
  'drawing.templates': on('绘图组合'),
  'drawing.favorites': on('收藏的绘图工具'),
  'indicator.templates': on('指标组合'),
  'indicator.on_indicator': on('基于其他指标计算的指标'),
  'timeframe.intraday': on('15 分钟以下的周期（分时、1 分、5 分）'),
  'timeframe.seconds': { default: false, description: '秒级周期' },
  'timeframe.custom': on('自定义周期'),
  'advanced.volume_profile': on('成交量分布'),
  'advanced.chanlun': on('缠论分析'),
  'advanced.smc': on('聪明钱概念'),
  'advanced.main_force': on('主力行为识别'),
  'advanced.resonance': on('共振面板（多指标投票）'),
  'advanced.divergence_panel': on('背离面板（多个指标的常规背离与隐藏背离，标注在主图上）'),
  'advanced.dow_theory': on('道氏趋势（1-2-3 反转、2B 假突破、成交量确认）'),
  'advanced.patterns': on('形态识别（结构形态与 K 线形态；实时由服务识别，回放与训练时在本机按已揭示的 K 线识别）'),
  'advanced.wyckoff': on('威科夫结构（交易区间、事件、阶段；由服务识别）'),
  'advanced.backtest': on('策略回测'),
  'advanced.pine_script': on('Pine 脚本'),
  'advanced.multi_monitor': on('多显示器布局'),
} satisfies Record<string, ChartUiFeature>

/**
 * `satisfies` keeps the literal keys of the table, so a misspelt feature name fails to compile.
 */
export type ChartFeatureKey = keyof typeof CHART_UI_FEATURES

/** A feature is on when its default and its parent are. A row that names no feature is always on. */
export function isChartFeatureOn(key: ChartFeatureKey | undefined): boolean {
  // This also ends the recursion: a row without a parent passes undefined, and its own default
  // decides.
  if (!key) return true
  // Widened because the row of 'timeframe.seconds' is a plain literal without a `parent` to read.
  const feature: ChartUiFeature = CHART_UI_FEATURES[key]
  // 'header.replay' is on by default, then 'header.widget' is, then the missing parent gives true.
  // 'timeframe.seconds' stops at its own false.
  return feature.default && isChartFeatureOn(feature.parent)
}
