/*
 * Holds the ready-made searches that a user can start from, each with its conditions and its texts
 * in five languages. The conditions name no market, so one entry can serve several; `templatesOf`
 * picks the entries that a market allows and joins the market to their conditions, which gives a
 * spec that can be run as it is. The list is constant, and its order is the order in which
 * templates are returned.
 */
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { ScreenMarket, ScreenNode, ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'

/**
 * `Required` makes both members certain, so whoever gets a template need not fall back to a
 * default market.
 */
type TemplateSpec = Required<Pick<ScreenSpec, 'market' | 'where'>>

/**
 * In `words`, a vertical bar separates phrases that mean the same, such as two spellings with and
 * without spaces around a number. A new template needs both texts in every language.
 */
interface ScreenTemplate {
  id: string
  label: Texts
  /** A question with one of them asks for this. */
  words: Texts
  /**
   * Either one condition or a group. The right side of a condition is a number in `value`, another
   * field in `ref`, or a rank in `pctRank`: `<=` with 15 within the industry keeps the lowest 15
   * percent of each industry, `>=` with 85 within the market the highest 15. The order in a group
   * matters too, since results are ranked by their first condition.
   */
  where: ScreenNode
  /**
   * Left out when the template suits every market. It must be given when a field exists only in
   * some, as `limitUpDays` is refused for US.
   */
  markets?: readonly ScreenMarket[]
}

/** Each finds a few stocks on most days, so that a newcomer's first press shows something. */
export const SCREEN_TEMPLATES: readonly ScreenTemplate[] = [
  {
    id: 'volumeHigh',
    label: {
      'zh-CN': '放量接近新高',
      'zh-TW': '放量接近新高',
      en: 'Near a new high on heavy volume',
      ja: '出来高を伴い高値圏',
      ko: '거래량 늘며 신고가 근접',
    },
    words: {
      'zh-CN': '接近新高',
      'zh-TW': '接近新高',
      en: 'near a new high',
      ja: '出来高を伴い高値圏',
      ko: '신고가 근접',
    },
    where: {
      all: [
        { field: 'fromHigh', op: '>=', value: -8 },
        { field: 'volumeRatio', op: '>=', value: 1.1 },
      ],
    },
  },
  {
    id: 'aboveAverage',
    label: {
      'zh-CN': '站上 20 日线，换手活跃',
      'zh-TW': '站上 20 日線，換手活躍',
      en: 'Above the 20-day average, widely traded',
      ja: '20日線の上で活発に売買',
      ko: '20일선 위, 활발한 거래',
    },
    words: {
      'zh-CN': '站上 20 日线|站上20日线',
      'zh-TW': '站上 20 日線|站上20日線',
      en: 'above the 20-day average, widely traded',
      ja: '20日線の上で活発に売買',
      ko: '20일선 위, 활발한 거래',
    },
    where: {
      all: [
        { field: 'price', op: '>', ref: 'ma20' },
        { field: 'turnoverRate', op: '>=', pctRank: { within: 'market', value: 85 } },
      ],
    },
  },
  {
    id: 'oversold',
    label: {
      'zh-CN': 'RSI 超卖',
      'zh-TW': 'RSI 超賣',
      en: 'Oversold by RSI',
      ja: 'RSIで売られ過ぎ',
      ko: 'RSI 과매도',
    },
    words: {
      'zh-CN': '哪些超卖|RSI 超卖',
      'zh-TW': '哪些超賣|RSI 超賣',
      en: 'oversold stocks|oversold by RSI',
      ja: 'RSIで売られ過ぎ',
      ko: 'RSI 과매도',
    },
    where: { field: 'rsi', op: '<=', value: 32 },
  },
  {
    id: 'macdTurn',
    label: {
      'zh-CN': 'MACD 刚转强',
      'zh-TW': 'MACD 剛轉強',
      en: 'MACD has just turned up',
      ja: 'MACDが上向きに転換',
      ko: 'MACD 상승 전환',
    },
    words: {
      'zh-CN': 'MACD 刚转强',
      'zh-TW': 'MACD 剛轉強',
      en: 'MACD has just turned up',
      ja: 'MACDが上向きに転換',
      ko: 'MACD 상승 전환',
    },
    where: {
      all: [
        { field: 'macdDif', op: '>', ref: 'macdDea' },
        { field: 'macdDif', op: '<', value: 0 },
        { field: 'pctChg', op: '>=', value: 1.5 },
      ],
    },
  },
  {
    id: 'value',
    label: {
      'zh-CN': '行业内低估值',
      'zh-TW': '產業內低估值',
      en: 'Cheap within their industry',
      ja: '業種内で割安',
      ko: '업종 내 저평가',
    },
    words: {
      'zh-CN': '低估值的股票|便宜的股票|便宜股票|行业内低估值',
      'zh-TW': '低估值的股票|產業內低估值',
      en: 'cheap stocks|cheap within their industry',
      ja: '業種内で割安',
      ko: '업종 내 저평가',
    },
    where: {
      all: [
        { field: 'pe', op: '<=', pctRank: { within: 'industry', value: 15 } },
        { field: 'pb', op: '<=', pctRank: { within: 'industry', value: 40 } },
      ],
    },
  },
  {
    id: 'smallRisers',
    label: {
      'zh-CN': '小市值放量上涨',
      'zh-TW': '小市值放量上漲',
      en: 'Small companies rising on heavy volume',
      ja: '小型株が出来高を伴い上昇',
      ko: '거래량 늘며 오르는 소형주',
    },
    words: {
      'zh-CN': '小市值|小盘股|小市值股票放量上涨',
      'zh-TW': '小市值|小型股|小市值股票放量上漲',
      en: 'small companies|small caps|small companies rose on heavy volume',
      ja: '小型株|小型株で出来高を伴って上昇したのは',
      ko: '소형주|거래량이 늘며 오른 소형주',
    },
    where: {
      all: [
        { field: 'marketValue', op: '<=', pctRank: { within: 'market', value: 30 } },
        { field: 'pctChg', op: '>=', value: 1.5 },
        { field: 'volumeRatio', op: '>=', value: 1 },
      ],
    },
  },
  {
    id: 'limitUp',
    label: { 'zh-CN': '今日涨停', 'zh-TW': '今日漲停', en: 'At the limit up', ja: 'ストップ高', ko: '상한가' },
    words: {
      'zh-CN': '今日涨停',
      'zh-TW': '今日漲停',
      en: 'at the limit up',
      ja: '本日のストップ高',
      ko: '오늘 상한가',
    },
    markets: ['CN'],
    where: { field: 'limitUpDays', op: '>=', value: 1 },
  },
]

export function templatesOf(market: ScreenMarket): { id: string; label: Texts; spec: TemplateSpec }[] {
  // Without `markets` the optional call gives undefined, which `??` turns into true. A false from
  // `includes` stays false, where `||` would let it through: for US, `limitUp` is dropped and the
  // other six remain. The `where` objects are shared with the constant list and not copied, so
  // callers must not change them.
  return SCREEN_TEMPLATES.filter(({ markets }) => markets?.includes(market) ?? true).map(({ id, label, where }) => ({
    id,
    label,
    spec: { market, where },
  }))
}
