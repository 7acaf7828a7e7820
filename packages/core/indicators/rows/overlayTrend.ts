/*
 * Describes the trend indicators that are drawn over the candles, as plain data without any
 * calculation. The section helper stamps every row with its category and group, and param fills in
 * the type and a step of 1 where none is given. The catalogue then picks the rows up by key, and
 * toEntry splits each parameter into a default value and its settings. The two edition colours are
 * read once, when the module loads, so the nine-turn row has fixed default colours from then on.
 */
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'
import { param, section } from './IndicatorRow.ts'

/**
 * Names and colours pair up by position: SUPERTREND draws 上升 in #089981. Reordering one list means
 * reordering the other, and styles address lines by that position. Changing a default colour also
 * affects mapDefaultIndicatorColors, which translates only lists equal to the current default.
 * Presets are completed from the defaults: 灵敏 of NADARAYA holds only bandwidth 4 and becomes
 * bandwidth 4, multiplier 3, while an empty preset is the defaults themselves. Changing a default
 * therefore changes every preset that omits it. NINE_TURN keeps up and down out of the price range
 * although SHOWN_SERIES displays both, because they are counts.
 */
export const OVERLAY_TREND = section('overlay', 'trend', {
  SAR: {
    name: 'SAR 抛物线转向',
    tier: 'core',
    params: {
      step: param('步长', 0.02, [0.001, 0.1], { step: 0.001, decimals: 3 }),
      max: param('最大值', 0.2, [0.01, 1], { step: 0.01, decimals: 2 }),
    },
    presets: { 经典: {}, 灵敏: { step: 0.03, max: 0.3 } },
    lineNames: ['SAR'],
    colors: ['#ff5722'],
  },
  SUPERTREND: {
    name: 'Supertrend 超级趋势',
    tier: 'core',
    params: {
      period: param('周期', 10, [1, 100]),
      multiplier: param('ATR倍数', 3, [0.5, 10], { step: 0.1, decimals: 1 }),
    },
    presets: { 经典: {}, 灵敏: { period: 7, multiplier: 2 } },
    lineNames: ['上升', '下降'],
    colors: ['#089981', '#ee6570'],
    nonPriceOutputKeys: ['direction'],
  },
  ICHIMOKU: {
    name: 'ICHIMOKU 一目均衡图',
    tier: 'core',
    supportsSource: false,
    params: {
      tenkan: param('转换线', 9, [1, 100], { description: '转换线周期' }),
      kijun: param('基准线', 26, [1, 200], { description: '基准线周期' }),
      senkou: param('先行带', 52, [1, 300], { description: '先行带B周期' }),
      displacement: param('位移', 26, [1, 300], { description: '先行云带向前、迟行线向后位移的周期数' }),
    },
    presets: { 经典: {}, 加密货币: { tenkan: 20, kijun: 60, senkou: 120, displacement: 30 } },
    lineNames: ['转换线', '基准线', '先行A', '先行B', '延迟线'],
    colors: ['#2962ff', '#ee6570', '#089981', '#ff9800', '#9c27b0'],
    nonPriceOutputKeys: ['displacement'],
  },
  ALLIGATOR: {
    name: 'Alligator 鳄鱼线',
    params: {
      jawPeriod: param('颚部周期', 13, [1, 100], { description: '鳄鱼颚部(蓝线)' }),
      teethPeriod: param('牙齿周期', 8, [1, 50], { description: '鳄鱼牙齿(红线)' }),
      lipsPeriod: param('嘴唇周期', 5, [1, 30], { description: '鳄鱼嘴唇(绿线)' }),
    },
    presets: { 经典: {} },
    lineNames: ['颚线', '齿线', '唇线'],
    colors: ['#2962ff', '#ee6570', '#089981'],
  },
  ZIGZAG: {
    name: 'ZigZag 之字转向',
    tier: 'standard',
    params: {
      deviation: param('偏差%', 5, [0.5, 30], {
        step: 0.1,
        decimals: 1,
        unit: '%',
        description: '价格反向运动该百分比才确认拐点（末端拐点会随新数据重画）',
      }),
    },
    presets: { 短线波段: { deviation: 3 }, 经典: {}, 中线波段: { deviation: 10 }, 主升浪: { deviation: 15 } },
    lineNames: ['ZigZag'],
    colors: ['#ff9800'],
  },
  LINEARREG: {
    name: 'Linear Regression 线性回归通道',
    params: {
      period: param('周期', 20, [2, 500]),
      stdDev: param('标准差倍数', 2, [0.5, 5], { step: 0.1, decimals: 1 }),
    },
    presets: { 经典: {}, 长周期: { period: 100 } },
    lineNames: ['上轨', '中线', '下轨'],
    colors: ['#2196f3', '#ff9800', '#2196f3'],
  },
  MAC: {
    name: 'MA Channel 移动平均通道',
    params: {
      period: param('周期', 20, [1, 500]),
      offset: param('通道宽度', 2, [0.1, 20], {
        step: 0.1,
        decimals: 1,
        unit: '%',
        description: '上下轨偏离均线的百分比',
      }),
    },
    presets: { 经典: {}, 长线: { period: 60, offset: 5 } },
    lineNames: ['上轨', '中线', '下轨'],
    colors: ['#2196f3', '#ff9800', '#2196f3'],
  },
  NADARAYA: {
    name: 'Nadaraya-Watson Envelope 核回归包络',
    tier: 'advanced',
    params: {
      bandwidth: param('带宽', 8, [1, 100], { description: '越大越平滑（近期数值会随新数据重画）' }),
      multiplier: param('包络倍数', 3, [0.5, 10], {
        step: 0.5,
        decimals: 1,
        description: '上下轨与中线相距多少倍 ATR',
      }),
    },
    presets: { 经典: {}, 平滑: { bandwidth: 16, multiplier: 2 }, 灵敏: { bandwidth: 4 } },
    lineNames: ['NW 中线', '上轨', '下轨'],
    colors: ['#7c4dff', '#7c4dff80', '#7c4dff80'],
  },
  RENKO_IND: {
    name: 'Renko 砖形图叠加',
    tier: 'advanced',
    params: {
      brickSize: param('砖块大小', 0, [0, 1000], {
        step: 0.01,
        decimals: 2,
        description: '0=按 ATR 倍数 × ATR 自动确定，大于 0 为固定砖块大小',
      }),
      atrPeriod: param('ATR 周期', 14, [5, 100], { description: '砖块大小为 0 时使用的 ATR 周期' }),
      atrMultiplier: param('ATR 倍数', 1, [0.5, 5], {
        step: 0.1,
        decimals: 1,
        description: '砖块大小为 0 时，每块砖等于多少倍 ATR',
      }),
    },
    presets: { 自适应: {}, 固定1元: { brickSize: 1 } },
    lineNames: ['上升砖', '下降砖'],
    colors: ['#089981', '#ee6570'],
  },
  AUTOFIB: {
    name: 'Auto Fib 自动斐波那契',
    tier: 'core',
    params: { lookback: param('回看周期', 100, [2, 500], { description: '在最近 N 根K线中寻找波段高低点' }) },
    presets: { 经典: {}, 短线: { lookback: 50 }, 长线: { lookback: 250 } },
    lineNames: ['0%', '23.6%', '38.2%', '50%', '61.8%', '78.6%', '100%'],
    colors: ['#795548', '#f44336', '#ff9800', '#4caf50', '#00bcd4', '#2196f3', '#9c27b0'],
  },
  UTBOT: {
    name: 'UT Bot ATR 跟踪止损',
    tier: 'core',
    params: {
      keyValue: param('敏感度', 1, [0.5, 10], {
        step: 0.1,
        decimals: 1,
        description: '止损线与收盘价相距多少倍 ATR，越小越灵敏',
      }),
      atrPeriod: param('ATR 周期', 10, [1, 100]),
    },
    presets: { 经典: {}, 保守: { keyValue: 2, atrPeriod: 14 }, 激进: { keyValue: 0.5, atrPeriod: 7 } },
    lineNames: ['止损线', '方向'],
    colors: ['#ff9800', '#2962ff'],
    nonPriceOutputKeys: ['direction'],
  },
  VOLSTOP: {
    name: 'Volatility Stop 波动率止损',
    params: {
      atrPeriod: param('ATR 周期', 20, [1, 100]),
      multiplier: param('ATR 倍数', 2, [0.5, 10], { step: 0.1, decimals: 1 }),
    },
    presets: { 经典: {}, 灵敏: { atrPeriod: 10, multiplier: 1.5 } },
    lineNames: ['止损线', '方向'],
    colors: ['#ff5722', '#2962ff'],
    nonPriceOutputKeys: ['direction'],
  },
  HEIKIN_ASHI: {
    name: 'HA 平均K线',
    tier: 'standard',
    presets: { 默认: {} },
    lineNames: ['HA Open', 'HA High', 'HA Low', 'HA Close'],
    colors: ['#089981', '#ee6570', '#ffffff', '#ffffff'],
  },
  HALFTREND: {
    name: '半趋势通道',
    tier: 'standard',
    params: {
      atrPeriod: param('ATR 周期', 100, [1, 500]),
      amplitude: param('反转幅度', 2, [1, 20], { description: '突破之前 N 根K线的最高价或最低价即转向' }),
      channelDeviation: param('通道偏移', 2, [0, 10], {
        step: 0.5,
        decimals: 1,
        description: '通道的总宽度为多少倍 ATR',
      }),
    },
    presets: {
      经典: {},
      灵敏: { atrPeriod: 50, amplitude: 1, channelDeviation: 1 },
      稳健: { atrPeriod: 200, amplitude: 4, channelDeviation: 3 },
    },
    lineNames: ['上升', '下降', 'ATR 上轨', 'ATR 下轨'],
    colors: ['#089981', '#ee6570', 'rgba(38,166,154,0.2)', 'rgba(239,83,80,0.2)'],
  },
  RANGEFILTER: {
    name: '自适应范围过滤',
    tier: 'standard',
    params: {
      period: param('采样周期', 100, [1, 500]),
      multiplier: param('范围倍数', 3, [0.1, 10], { step: 0.1, decimals: 1 }),
    },
    presets: { 经典: {}, 灵敏: { period: 50, multiplier: 2 } },
    lineNames: ['滤波线', '上轨', '下轨'],
    colors: ['#2962ff', '#00bcd4', '#e91e63'],
  },
  NINE_TURN: {
    name: '神奇九转',
    tier: 'standard',
    supportsSource: false,
    params: {
      lookback: param('比较间隔', 4, [1, 20], { unit: '根', description: '每根收盘价与之前第 N 根的收盘价比较' }),
      count: param('计数长度', 9, [2, 20], { unit: '根', description: '连续计数到该数字为止' }),
      showFrom: param('起标数字', 1, [1, 20], { description: '从该数字开始标注' }),
    },
    presets: { 经典: {}, 简洁: { showFrom: 6 } },
    lineNames: ['上涨计数', '下跌计数'],
    colors: [EDITION_UP_COLOR, EDITION_DOWN_COLOR],
    nonPriceOutputKeys: ['up', 'down'],
  },
})
