export interface ResonanceParam {
  key: string
  label: string
  description?: string
  min: number
  max: number
  step: number
  /** It applies while the parameter has no override. */
  default: number
}

interface Row {
  category: 'trend' | 'oscillator' | 'strength' | 'volume'
  label: string
  description: string
  overridableParams?: ResonanceParam[]
}

/** The indicators that can vote, in their canonical order. */
const ROWS = {
  MA: {
    category: 'trend',
    label: 'MA 均线共振',
    description: '快线高于慢线看多，低于看空。默认取挂载的最短/最长周期。',
    overridableParams: [
      param('fastPeriod', '快线周期', [2, 120, 1, 5]),
      param('slowPeriod', '慢线周期', [5, 250, 1, 20]),
    ],
  },
  MACD: {
    category: 'trend',
    label: 'MACD 共振',
    description: 'DIF 上穿 DEA 且红柱看多，下穿且绿柱看空；可要求连续 N 根确认。',
    overridableParams: [param('confirmBars', '连续确认根数', [1, 5, 1, 1], '要求连续 N 根 K 线方向一致才算信号')],
  },
  BOLL: {
    category: 'trend',
    label: 'BOLL 中轨共振',
    description: '收盘相对中轨偏离超过阈值才判定方向，默认阈值 0（仅需越过中轨）。',
    overridableParams: [
      param('minDeviation', '最小偏离比例', [0, 0.05, 0.001, 0], '相对中轨的最小偏离，0 表示只要越过中轨'),
    ],
  },
  SAR: {
    category: 'trend',
    label: 'SAR 抛物线共振',
    description: '收盘价在 SAR 点之上看多，跌破 SAR 看空；翻转极其干脆，适合趋势尾部。',
  },
  SUPERTREND: {
    category: 'trend',
    label: 'SUPERTREND 共振',
    description: 'SUPERTREND 方向为多头（+1）则看多，方向为空头（-1）则看空。',
  },
  ICHIMOKU: {
    category: 'trend',
    label: '一目均衡表 TK 共振',
    description: '转换线（Tenkan）高于基准线（Kijun）看多，反之看空；云图/迟行线未纳入。',
  },
  VWAP: {
    category: 'trend',
    label: 'VWAP 成本锚共振',
    description: '收盘价高于当日 VWAP 看多，低于 VWAP 看空；可设置最小偏离过滤贴线噪声。',
    overridableParams: [
      param('minDeviation', '最小偏离比例', [0, 0.05, 0.001, 0], '相对 VWAP 的最小偏离，0 表示只要越过 VWAP'),
    ],
  },
  VWMA: {
    category: 'trend',
    label: 'VWMA 量价均线共振',
    description: '收盘价高于成交量加权均线看多，低于看空；比普通均线更贴近成交集中区。',
    overridableParams: [
      param('minDeviation', '最小偏离比例', [0, 0.05, 0.001, 0], '相对 VWMA 的最小偏离，0 表示只要越过 VWMA'),
    ],
  },
  RSI: {
    category: 'oscillator',
    label: 'RSI 共振',
    description: 'RSI 高于多头阈值看多，低于空头阈值看空。默认 50 / 50 分水岭。',
    overridableParams: [
      param('longThreshold', '多头阈值', [30, 90, 1, 50]),
      param('shortThreshold', '空头阈值', [10, 70, 1, 50]),
    ],
  },
  KDJ: {
    category: 'oscillator',
    label: 'KDJ 共振',
    description: 'K > D 且 J > D 看多，反之看空；否则视为中性。',
  },
  CCI: {
    category: 'oscillator',
    label: 'CCI 共振',
    description: 'CCI 上穿阈值看多，下穿反向阈值看空。默认 +100 / -100。',
    overridableParams: [
      param('overboughtLevel', '上方阈值', [50, 250, 10, 100]),
      param('oversoldLevel', '下方阈值', [-250, -50, 10, -100]),
    ],
  },
  BIAS: {
    category: 'oscillator',
    label: 'BIAS 乖离共振',
    description: '乖离率高于多头阈值看多，低于空头阈值看空。',
    overridableParams: [
      param('longThreshold', '多头阈值(%)', [0, 20, 0.5, 1]),
      param('shortThreshold', '空头阈值(%)', [-20, 0, 0.5, -1]),
    ],
  },
  TRIX: {
    category: 'oscillator',
    label: 'TRIX 平滑动量共振',
    description: 'TRIX 高于多头阈值看多，低于空头阈值看空；默认以 0 轴判定趋势动量。',
    overridableParams: [
      param('longThreshold', '多头阈值', [-5, 5, 0.1, 0]),
      param('shortThreshold', '空头阈值', [-5, 5, 0.1, 0]),
    ],
  },
  SROC: {
    category: 'oscillator',
    label: 'SROC 平滑变动率共振',
    description: 'SROC 高于多头阈值看多，低于空头阈值看空；比 ROC 更平滑。',
    overridableParams: [
      param('longThreshold', '多头阈值', [-20, 20, 0.5, 0]),
      param('shortThreshold', '空头阈值', [-20, 20, 0.5, 0]),
    ],
  },
  DMI: {
    category: 'strength',
    label: 'DMI 共振',
    description: '+DI > -DI 且 ADX 过阈值看多；-DI 反超且 ADX 过阈值看空。',
    overridableParams: [param('adxThreshold', 'ADX 阈值', [10, 50, 1, 20], '趋势强度阈值；低于此值视为震荡')],
  },
  AROON: {
    category: 'strength',
    label: 'AROON 阿隆共振',
    description: 'AroonUp 领先 AroonDown 看多，反之看空；可设最小差值过滤弱信号。',
    overridableParams: [
      param('minDelta', '最小差值', [0, 100, 5, 0], 'AroonUp - AroonDown 差值的绝对值阈值；0 表示任意差都算'),
    ],
  },
  OBV: {
    category: 'volume',
    label: 'OBV 量能共振',
    description: 'OBV 相对 N 根 K 线前上升看多，下降看空。',
    overridableParams: [param('lookback', '回看根数', [1, 50, 1, 5], '比较当前 OBV 与 N 根之前')],
  },
  MFI: {
    category: 'volume',
    label: 'MFI 资金流共振',
    description: '资金流量指数高于多头阈值看多，低于空头阈值看空；结合价格与成交量。',
    overridableParams: [
      param('longThreshold', '多头阈值', [30, 90, 1, 55]),
      param('shortThreshold', '空头阈值', [10, 70, 1, 45]),
    ],
  },
  CMF: {
    category: 'volume',
    label: 'CMF 蔡金资金流共振',
    description: 'CMF 高于多头阈值看多，低于空头阈值看空；默认 0 轴判定资金流入/流出。',
    overridableParams: [
      param('longThreshold', '多头阈值', [-0.5, 0.5, 0.01, 0]),
      param('shortThreshold', '空头阈值', [-0.5, 0.5, 0.01, 0]),
    ],
  },
} satisfies Record<string, Row>

export type ResonanceIndicatorType = keyof typeof ROWS

export interface ResonanceIndicatorDefinition extends Row {
  type: ResonanceIndicatorType
}

export const RESONANCE_INDICATOR_DEFINITIONS: readonly ResonanceIndicatorDefinition[] = listResonanceRuleTypes().map(
  (type) => ({ type, ...ROWS[type] }),
)

export function listResonanceRuleTypes(): ResonanceIndicatorType[] {
  return Object.keys(ROWS) as ResonanceIndicatorType[]
}

export function isResonanceIndicatorType(type: unknown): type is ResonanceIndicatorType {
  return typeof type === 'string' && Object.hasOwn(ROWS, type)
}

export function resonanceParamOf(type: ResonanceIndicatorType, key: string): ResonanceParam {
  const row: Row = ROWS[type]
  const found = row.overridableParams?.find((candidate) => candidate.key === key)
  if (!found) throw new Error(`The vote of ${type} has no parameter ${key}`)
  return found
}

function param(
  key: string,
  label: string,
  [min, max, step, initial]: [min: number, max: number, step: number, initial: number],
  description?: string,
): ResonanceParam {
  return { key, label, ...(description && { description }), min, max, step, default: initial }
}
