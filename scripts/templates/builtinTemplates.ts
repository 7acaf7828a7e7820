/*
 * Joins three sources that share the same ids, namely the rows below, the Chinese texts and the
 * code builders, into the list of built-in script templates. Each code builder takes a function
 * that picks between a Chinese and an English text, so one template yields its script in either
 * language. The list is built once in Chinese when the module loads, and English code is produced
 * on request. The lookups go the other way, from a script's text back to its template, by
 * comparing it with both language versions.
 */
import chineseTexts from '#locales/template/zh-CN.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { readScriptDeclarationTitle, replaceScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import type { TemplateCode, TemplateCodeLanguage } from '#pine/templates/templateCode.ts'
import { TEMPLATE_CODES } from '#pine/templates/templateCodes.ts'

export interface BuiltinScriptTemplate {
  id: string
  title: string
  description: string
  /**
   * Follows from the end of the id: "pine-rsi-strategy" gives a strategy, "pine-stochastic" an
   * indicator. A new strategy's id therefore has to end in "-strategy".
   */
  kind: ScriptKind
  language: 'pine'
  /**
   * Either true or absent, never false, as the key is left out for rows that don't set it.
   */
  featured?: true
  tags: string[]
  /** The label of the timeframes that the template suits. */
  timeframe?: string
  code: string
}

interface Row {
  timeframe: string
  /**
   * Separated by single spaces, since the text is split at each one and a double space would
   * produce an empty tag. "Pine Script" is put in front of them.
   */
  tags: string
  featured?: true
  /** The built-in indicator that shows the line on which a strategy trades, where the script doesn't draw it. */
  companion?: string
}

// oxfmt-ignore
const ROWS: Record<keyof typeof TEMPLATE_CODES, Row> = {
  'pine-click-anchored-vwap': { timeframe: '1分钟+', tags: 'VWAP 主图 点锚 交互', featured: true },
  'pine-stochastic': { timeframe: '通用', tags: '振荡器 经典' },
  'pine-pivot-points': { timeframe: '通用', tags: '支撑阻力 日内' },
  'pine-chandelier-exit': { timeframe: '通用', tags: '止损 趋势 跟踪止损 主图 波动率', featured: true },
  'pine-ma-crossover-strategy': { timeframe: '日线+', tags: '趋势 入门 精选 单指标', featured: true },
  'pine-rsi-strategy': { timeframe: '日线', tags: '反转 振荡器 入门 单指标', featured: true, companion: 'RSI' },
  'pine-stochastic-strategy': { timeframe: '日线', tags: 'Stochastic 振荡器 反转 入门 单指标' },
  'pine-macd-strategy': { timeframe: '日线+', tags: '动量 经典 入门 单指标', featured: true, companion: 'MACD' },
  'pine-supertrend-strategy': { timeframe: '日线+', tags: '趋势 精选 入门 单指标', companion: 'SUPERTREND' },
  'pine-kdj-strategy': { timeframe: '日线', tags: '振荡器 反转 入门 单指标', companion: 'KDJ' },
  'pine-cci-strategy': { timeframe: '日线', tags: '振荡器 反转 入门 单指标', companion: 'CCI' },
  'pine-wr-strategy': { timeframe: '日线', tags: '振荡器 反转 入门 单指标', companion: 'WILLR' },
  'pine-obv-strategy': { timeframe: '日线', tags: '量价 趋势 入门 单指标', companion: 'OBV' },
  'pine-roc-strategy': { timeframe: '日线', tags: '动量 趋势 入门 单指标', companion: 'ROC' },
  'pine-trix-strategy': { timeframe: '日线+', tags: '动量 趋势 入门 单指标', companion: 'TRIX' },
  'pine-sar-strategy': { timeframe: '日线', tags: '趋势 入门 单指标', companion: 'SAR' },
  'pine-bias-strategy': { timeframe: '日线', tags: '反转 均值回归 入门 单指标', companion: 'BIAS' },
  'pine-psy-strategy': { timeframe: '日线', tags: '振荡器 情绪 入门 单指标', companion: 'PSY' },
  'pine-emv-strategy': { timeframe: '日线', tags: '量价 趋势 入门 单指标', companion: 'EMV' },
}

/**
 * Keyed by plain strings, so that an id which belongs to no template can be looked up and gives
 * undefined.
 */
const CODE_BY_ID = new Map<string, TemplateCode>(Object.entries(TEMPLATE_CODES))

/** In Chinese. Screens read `localizedBuiltinTemplates`. */
export const BUILTIN_TEMPLATES: readonly BuiltinScriptTemplate[] = Object.entries(ROWS).map(([id, row]) => ({
  id,
  ...chineseTexts[id as keyof typeof ROWS],
  kind: id.endsWith('-strategy') ? 'strategy' : 'indicator',
  language: 'pine',
  ...(row.featured && { featured: true }),
  tags: ['Pine Script', ...row.tags.split(' ')],
  timeframe: row.timeframe,
  code: TEMPLATE_CODES[id as keyof typeof ROWS]((zh) => zh),
}))

/** Returns undefined for Chinese, whose code is the template's own. */
export function templateCodeForLanguage(id: string, language: TemplateCodeLanguage): string | undefined {
  return language === 'en' ? CODE_BY_ID.get(id)?.((_, en) => en) : undefined
}

/** The companion of the template that has this code, in either language and under any name. A changed script has none. */
export function companionIndicatorTypesOf(code: string): string[] {
  // The title is evened out on both sides, so a renamed copy still matches. The rest must be
  // identical, down to the last space.
  const id = findTemplate((text) => withoutTitle(text) === withoutTitle(code))
  const companion = id && ROWS[id].companion
  return companion ? [companion] : []
}

/** Whether the title is that of a template, in either language. */
export function declaresTemplateTitle(code: string): boolean {
  // A script without a readable title must stop here, because its null would otherwise equal the
  // null of a template whose title can't be read.
  const title = readScriptDeclarationTitle(code)
  return title !== null && findTemplate((text) => readScriptDeclarationTitle(text) === title) !== undefined
}

/**
 * Builds each template in both languages until one matches, and the first in the order of the rows
 * wins. Undefined when none does.
 */
function findTemplate(matches: (code: string) => boolean): keyof typeof ROWS | undefined {
  const ids = Object.keys(ROWS) as (keyof typeof ROWS)[]
  return ids.find((id) => matches(TEMPLATE_CODES[id]((zh) => zh)) || matches(TEMPLATE_CODES[id]((_, en) => en)))
}

function withoutTitle(code: string): string {
  // The placeholder itself doesn't matter, as long as both compared texts receive the same one.
  return replaceScriptDeclarationTitle(code, '-')
}
