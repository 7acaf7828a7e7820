import { readText, type PageText } from '#app/i18n/i18n.ts'

export type ScriptLogCategory = 'lifecycle' | 'syntax' | 'data' | 'market' | 'engine' | 'outcome' | 'diagnosis'

/** The first row with a keyword in the message decides. */
const KEYWORDS: [ScriptLogCategory, string[]][] = [
  ['syntax', ['语法', '解析', 'parse', 'runtime', '错误', 'Error', '异常']],
  ['data', ['数据', 'K线', '历史', '快照', '尾 K', '尾K', '加载', '分页', 'countBack']],
  ['market', ['市场', 'T+', '涨跌停', '做空', '一手', '交易方向', '最小交易单位', '规则']],
  ['diagnosis', ['回测未产生交易', '0 成交', '未产生任何交易', '拒单', 'entry', '入场']],
  ['outcome', ['回测完成', '交易', '收益', '胜率', '最大回撤']],
  ['engine', ['撮合', '佣金', '滑点', 'processOrdersOnClose', 'strategy.position_size']],
]

/** The keywords fit Chinese messages only, so whoever writes a translated line gives its `category`. */
export function classifyScriptLogCategory(entry: {
  message: PageText
  category?: ScriptLogCategory
}): ScriptLogCategory {
  const isMentioned = (keyword: string) => readText(entry.message).includes(keyword)
  return entry.category ?? KEYWORDS.find(([, keywords]) => keywords.some(isMentioned))?.[0] ?? 'lifecycle'
}
