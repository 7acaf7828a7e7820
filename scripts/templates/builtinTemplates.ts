import chineseTexts from '#locales/template/zh-CN.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import * as crossover from './crossoverStrategyCodes.ts'
import * as indicator from './indicatorCodes.ts'
import * as level from './levelStrategyCodes.ts'
import type { TemplateCode, TemplateCodeLanguage } from './templateCode.ts'

export interface BuiltinScriptTemplate {
  id: string
  title: string
  description: string
  kind: ScriptKind
  language: 'pine'
  featured?: true
  tags: string[]
  /** The label of the timeframes that the template suits. */
  timeframe?: string
  code: string
}

interface Row {
  code: TemplateCode
  timeframe: string
  tags: string
  featured?: true
  /** The built-in indicator that shows the line on which a strategy trades, where the script doesn't draw it. */
  companion?: string
}

// oxfmt-ignore
const ROWS: Record<keyof typeof chineseTexts, Row> = {
  'pine-click-anchored-vwap': { code: indicator.anchoredVwap, timeframe: '1分钟+', tags: 'VWAP 主图 点锚 交互', featured: true },
  'pine-stochastic': { code: indicator.stochastic, timeframe: '通用', tags: '振荡器 经典' },
  'pine-pivot-points': { code: indicator.pivotPoints, timeframe: '通用', tags: '支撑阻力 日内' },
  'pine-chandelier-exit': { code: indicator.trailingStop, timeframe: '通用', tags: '止损 趋势 跟踪止损 主图 波动率', featured: true },
  'pine-ma-crossover-strategy': { code: crossover.maCrossover, timeframe: '日线+', tags: '趋势 入门 精选 单指标', featured: true },
  'pine-rsi-strategy': { code: level.rsi, timeframe: '日线', tags: '反转 振荡器 入门 单指标', featured: true, companion: 'RSI' },
  'pine-stochastic-strategy': { code: crossover.stochasticCrossover, timeframe: '日线', tags: 'Stochastic 振荡器 反转 入门 单指标' },
  'pine-macd-strategy': { code: crossover.macd, timeframe: '日线+', tags: '动量 经典 入门 单指标', featured: true, companion: 'MACD' },
  'pine-supertrend-strategy': { code: crossover.superTrend, timeframe: '日线+', tags: '趋势 精选 入门 单指标', companion: 'SUPERTREND' },
  'pine-kdj-strategy': { code: crossover.kdj, timeframe: '日线', tags: '振荡器 反转 入门 单指标', companion: 'KDJ' },
  'pine-cci-strategy': { code: level.cci, timeframe: '日线', tags: '振荡器 反转 入门 单指标', companion: 'CCI' },
  'pine-wr-strategy': { code: level.williamsR, timeframe: '日线', tags: '振荡器 反转 入门 单指标', companion: 'WILLR' },
  'pine-obv-strategy': { code: crossover.obv, timeframe: '日线', tags: '量价 趋势 入门 单指标', companion: 'OBV' },
  'pine-roc-strategy': { code: level.roc, timeframe: '日线', tags: '动量 趋势 入门 单指标', companion: 'ROC' },
  'pine-trix-strategy': { code: crossover.trix, timeframe: '日线+', tags: '动量 趋势 入门 单指标', companion: 'TRIX' },
  'pine-sar-strategy': { code: crossover.sar, timeframe: '日线', tags: '趋势 入门 单指标', companion: 'SAR' },
  'pine-bias-strategy': { code: level.bias, timeframe: '日线', tags: '反转 均值回归 入门 单指标', companion: 'BIAS' },
  'pine-psy-strategy': { code: level.psy, timeframe: '日线', tags: '振荡器 情绪 入门 单指标', companion: 'PSY' },
  'pine-emv-strategy': { code: level.emv, timeframe: '日线', tags: '量价 趋势 入门 单指标', companion: 'EMV' },
}

const ROW_BY_ID = new Map(Object.entries(ROWS))

/** In Chinese. Screens read `localizedBuiltinTemplates`. */
export const BUILTIN_TEMPLATES: readonly BuiltinScriptTemplate[] = Object.entries(ROWS).map(([id, row]) => ({
  id,
  ...chineseTexts[id as keyof typeof ROWS],
  kind: id.endsWith('-strategy') ? 'strategy' : 'indicator',
  language: 'pine',
  ...(row.featured && { featured: true }),
  tags: ['Pine Script', ...row.tags.split(' ')],
  timeframe: row.timeframe,
  code: row.code((zh) => zh),
}))

/** Returns undefined for Chinese, whose code is the template's own. */
export function templateCodeForLanguage(id: string, language: TemplateCodeLanguage): string | undefined {
  return language === 'en' ? ROW_BY_ID.get(id)?.code((_, en) => en) : undefined
}

/** The companion of the template that has this code, in either language. A changed script has none. */
export function companionIndicatorTypesOf(code: string): string[] {
  const row = Object.values(ROWS).find((row) => row.code((zh) => zh) === code || row.code((_, en) => en) === code)
  return row?.companion ? [row.companion] : []
}
