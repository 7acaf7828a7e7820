/*
 * Describes the overlays based on volume or average price, from a plain VWAP line to volume
 * profiles. Rows are data only: the section helper places them, and toEntry derives defaults,
 * settings and complete presets from them. VWAP has neither parameters nor presets, so its entry
 * gets empty defaults and no presets field at all.
 */
import { param, section } from './IndicatorRow.ts'

/**
 * A minimum of 0 often switches the mode, so it must stay legal: TWAP accumulates from the first
 * bar at period 0, and AVWAP anchors to an extreme at lookback 0. Presets carry the advanced
 * parameters too: 20日量峰 仅1σ becomes lookback 20, stdDevBands 1, anchorBars 0. Presets appear in
 * the order written, which holds only while no name is a bare whole number, as JavaScript moves
 * such keys to the front. Preset values must also fit the step: 250 for VPVR is 20 + 23 × 10.
 */
export const OVERLAY_VOLUME = section('overlay', 'volume', {
  VWAP: {
    name: 'VWAP 成交量加权均价',
    tier: 'core',
    lineNames: ['VWAP'],
    colors: ['#e040fb'],
  },
  AVWAP: {
    name: 'Anchored VWAP 锚定VWAP',
    params: {
      lookback: param('量峰回看', 60, [0, 500], {
        step: 5,
        unit: '根',
        description: '锚定在最近 N 根K线中成交量最大的一根；0=改为锚定最高点或最低点',
      }),
      stdDevBands: param('标准差通道', 2, [0, 2], { description: '0=仅 VWAP，1=加 ±1σ，2=加 ±1σ 和 ±2σ' }),
      anchorBars: param('手动锚点偏移', 0, [0, 500], {
        advanced: true,
        description: '大于 0 时优先锚定在最后一根K线之前第 N 根（锚点随新K线移动）',
      }),
    },
    presets: {
      '60日量峰 1σ/2σ': {},
      '120日量峰 1σ/2σ': { lookback: 120 },
      '20日量峰 仅1σ': { lookback: 20, stdDevBands: 1 },
      量峰无通道: { stdDevBands: 0 },
    },
    lineNames: ['AVWAP', '+1σ', '-1σ', '+2σ', '-2σ'],
    colors: ['#ff6d00', '#ff6d00aa', '#ff6d00aa', '#ff6d0055', '#ff6d0055'],
  },
  TPO: {
    name: 'TPO 市场概况',
    tier: 'advanced',
    params: {
      sessionBars: param('统计周期', 48, [10, 240], { description: '滚动统计的K线根数' }),
      tickSize: param('价格刻度', 0.01, [0.001, 10], { step: 0.001, decimals: 3, description: '相邻两个价位的间距' }),
      valueAreaPct: param('价值区间%', 70, [50, 90], { step: 5, description: '价值区间包含的 TPO 比例' }),
    },
    presets: { 日内: {}, 周线: { sessionBars: 240, tickSize: 0.05 } },
    lineNames: ['POC', 'VAH', 'VAL'],
    colors: ['#ff9800', '#089981', '#ee6570'],
  },
  CHIPDIST: {
    name: '筹码分布 Chip Distribution',
    tier: 'core',
    params: {
      decayFactor: param('衰减因子', 0.15, [0.01, 1], {
        step: 0.01,
        decimals: 2,
        advanced: true,
        description: '越大旧筹码消退越快',
      }),
      bins: param('价格分桶', 80, [20, 300], { step: 10, advanced: true, description: '价格范围等分的份数' }),
      lookback: param('回看窗口', 100, [20, 1000], { step: 10, description: '估算换手所用均量的K线根数' }),
    },
    presets: {
      短线: { decayFactor: 0.3, bins: 60, lookback: 60 },
      经典: {},
      长线: { decayFactor: 0.05, bins: 120, lookback: 250 },
    },
    lineNames: ['POC 价格', '成本中心', '平均成本'],
    colors: ['#ff9800', '#2196f3', '#9c27b0'],
  },
  VPVR: {
    name: 'VPVR 可见范围成交量分布',
    tier: 'core',
    params: {
      lookback: param('统计窗口', 100, [20, 1000], { step: 10, description: '参与统计的K线根数' }),
      bins: param('价格分桶', 50, [10, 200], { step: 5, description: '价格范围等分的份数' }),
    },
    presets: { 短线: { lookback: 50, bins: 30 }, 经典: {}, 长线: { lookback: 250, bins: 80 } },
    lineNames: ['POC', 'VAH', 'VAL'],
    colors: ['#ff9800', '#089981', '#ee6570'],
  },
  TWAP: {
    name: 'TWAP 时间加权均价',
    params: {
      period: param('滚动窗口', 20, [0, 500], { description: '0=从第一根K线起累计，大于 0 为滚动窗口的K线根数' }),
    },
    presets: { 短线: { period: 10 }, 经典: {}, 累计: { period: 0 } },
    lineNames: ['TWAP'],
    colors: ['#e040fb'],
  },
})
