/*
 * Describes the trend indicators that get a panel of their own below or beside the candles' scale.
 * The rows pass through the section helper into the merged table, and their category puts them
 * among the sub types in indicatorMeta.ts. Rows that name no tier count as standard.
 */
import { EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'
import { param, section } from './IndicatorRow.ts'

/**
 * No row gives a step, so every period moves in whole bars from its minimum. Parameters and lines
 * need not match in number: DMA takes three periods but draws two lines, and DMI draws three from
 * one period. LINREGSLOPE starts at 2 because a regression line needs two points.
 */
export const SUB_TREND = section('sub', 'trend', {
  AROON: {
    name: 'Aroon 阿隆指标',
    params: { period: param('周期', 25, [1, 200]) },
    presets: { 经典: {}, 短周期: { period: 14 } },
    lineNames: ['上升线', '下降线'],
    colors: ['#2962ff', '#ee6570'],
  },
  DMI: {
    name: 'DMI 动向指标',
    tier: 'core',
    params: { period: param('周期', 14, [1, 100]) },
    presets: { 经典: {} },
    lineNames: ['+DI', '-DI', 'ADX'],
    colors: ['#2962ff', '#ee6570', '#ff9800'],
  },
  VORTEX: {
    name: 'Vortex 涡旋指标',
    params: { period: param('周期', 14, [1, 200]) },
    presets: { 经典: {}, 长周期: { period: 21 } },
    lineNames: ['VI+', 'VI-'],
    colors: ['#089981', '#ee6570'],
  },
  CHOPZONE: {
    name: 'Chop Zone 震荡区域',
    params: { period: param('回看周期', 30, [1, 200]), emaPeriod: param('EMA 周期', 34, [1, 200], { advanced: true }) },
    presets: { 经典: {} },
    lineNames: ['震荡区域'],
    colors: [EDITION_UP_COLOR],
  },
  TRENDSTRENGTH: {
    name: 'Trend Strength 趋势强度',
    params: { period: param('周期', 20, [1, 200]) },
    presets: { 经典: {}, 短周期: { period: 10 } },
    lineNames: ['趋势强度'],
    colors: ['#4db6ac'],
  },
  ADX: {
    name: 'ADX 平均方向指数',
    tier: 'core',
    params: { period: param('周期', 14, [1, 100]) },
    presets: { 经典: {}, 灵敏: { period: 7 } },
    lineNames: ['ADX'],
    colors: ['#5b5ef4'],
  },
  LINREGSLOPE: {
    name: 'Linear Regression Slope 回归斜率',
    params: { period: param('周期', 20, [2, 500]) },
    presets: { 经典: {}, 短周期: { period: 10 } },
    lineNames: ['Slope'],
    colors: [EDITION_UP_COLOR],
  },
  DMA: {
    name: 'DMA 平行线差',
    tier: 'standard',
    params: {
      fast: param('快线周期', 10, [1, 100]),
      slow: param('慢线周期', 50, [1, 200]),
      signal: param('信号线周期', 10, [1, 100]),
    },
    presets: { 经典: {} },
    lineNames: ['DMA', 'AMA'],
    colors: ['#5b5ef4', '#ff6d00'],
  },
  AROON_OSC: {
    name: 'Aroon OSC 阿隆振荡',
    tier: 'standard',
    params: { period: param('周期', 25, [1, 200]) },
    presets: { 经典: {}, 短周期: { period: 14 } },
    lineNames: ['AROON OSC'],
    colors: [EDITION_UP_COLOR],
  },
})
