/*
 * Describes the bands and channels that are drawn over the candles and grouped under volatility.
 * Each row gives the parameters with their limits, the presets as differences from the defaults,
 * and the lines with their colours. The section helper adds the placement, and the catalogue
 * decides where each row is listed.
 */
import { param, section } from './IndicatorRow.ts'

/**
 * The order of the lines differs from row to row: BOLL and STDERRBANDS start with the middle line,
 * KELTNER, DONCHIAN and STARC with the upper one. Don't unify it here alone, since names, colours
 * and stored styles go by position. Defaults must fit the step: STARC needs 0.01 because 1.33 is
 * 0.5 + 83 × 0.01 and would miss a grid of 0.1.
 */
export const OVERLAY_VOLATILITY = section('overlay', 'volatility', {
  BOLL: {
    name: 'BOLL 布林带',
    tier: 'core',
    params: {
      period: param('周期', 20, [2, 500]),
      stdDev: param('标准差倍数', 2, [0.5, 5], { step: 0.1, decimals: 1 }),
    },
    presets: { 经典: {}, 窄带: { stdDev: 1.5 }, 宽带: { stdDev: 2.5 } },
    lineNames: ['中轨', '上轨', '下轨'],
    colors: ['#2962ff', '#e91e63', '#e91e63'],
  },
  KELTNER: {
    name: 'Keltner 肯特纳通道',
    params: {
      period: param('周期', 20, [2, 500]),
      multiplier: param('ATR倍数', 1.5, [0.5, 5], { step: 0.1, decimals: 1 }),
    },
    presets: {
      '经典 (紧凑)': {},
      'Brindlecove 默认': { multiplier: 2 },
      '宽松 (波段)': { multiplier: 2.5 },
      '激进 (短线)': { period: 10, multiplier: 1 },
    },
    lineNames: ['上轨', '中轨', '下轨'],
    colors: ['#5b5ef4', '#94a3b8', '#5b5ef4'],
  },
  DONCHIAN: {
    name: 'Donchian 唐奇安通道',
    params: { period: param('周期', 20, [1, 500]) },
    presets: { 经典: {}, 海龟: { period: 55 } },
    lineNames: ['上轨', '中轨', '下轨'],
    colors: ['#2962ff', '#787b86', '#2962ff'],
  },
  ENVELOPE: {
    name: 'Envelope 包络线',
    params: {
      period: param('周期', 20, [1, 500]),
      percent: param('百分比', 2.5, [0.1, 20], { step: 0.1, decimals: 1, unit: '%' }),
    },
    presets: { 经典: {} },
    lineNames: ['上轨', '下轨'],
    colors: ['#ff9800', '#ff9800'],
  },
  STARC: {
    name: 'STARC Bands',
    params: {
      period: param('周期', 15, [2, 200]),
      multiplier: param('ATR倍数', 1.33, [0.5, 5], { step: 0.01, decimals: 2 }),
    },
    presets: { 经典: {} },
    lineNames: ['上轨', '中线', '下轨'],
    colors: ['#0097a7', '#5c6bc0', '#0097a7'],
  },
  STDERRBANDS: {
    name: 'Standard Error Bands 标准误差带',
    params: {
      period: param('周期', 20, [2, 500]),
      multiplier: param('标准误差倍数', 2, [0.5, 5], { step: 0.1, decimals: 1 }),
    },
    presets: { 经典: {} },
    lineNames: ['中线', '上轨', '下轨'],
    colors: ['#ff9800', '#5c6bc0', '#5c6bc0'],
  },
  OPENRANGE: {
    name: 'Opening Range 开盘区间',
    params: {
      minutes: param('区间分钟', 30, [5, 120], {
        step: 5,
        unit: 'min',
        description: '取每次开盘后该分钟数内的最高价和最低价',
      }),
    },
    presets: { '30分钟': {}, '15分钟': { minutes: 15 }, '1小时': { minutes: 60 } },
    lineNames: ['区间高', '区间低'],
    colors: ['#ffa726', '#ffa72640'],
  },
})
