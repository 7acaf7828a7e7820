/*
 * Holds two tables of fixed wording, one for column heads and figure names and one for kinds of
 * data, and looks a text up by key and then by language. `satisfies` has the compiler check each
 * entry against `Texts` while the exact keys stay known, and the key types of both lookups are
 * derived from that. The lookups keep no state and have no fallback language, so a new language
 * has to be filled in for every entry.
 */
import type { Language, Texts } from '#local-services/operations/api/languages.ts'

/** The heads of columns and the names of figures, as the charts and panels call them. */
const TERMS = {
  instrument: { 'zh-CN': '标的', 'zh-TW': '標的', en: 'Instrument', ja: '銘柄', ko: '종목' },
  name: { 'zh-CN': '名称', 'zh-TW': '名稱', en: 'Name', ja: '名称', ko: '이름' },
  code: { 'zh-CN': '代码', 'zh-TW': '代碼', en: 'Code', ja: 'コード', ko: '코드' },
  date: { 'zh-CN': '日期', 'zh-TW': '日期', en: 'Date', ja: '日付', ko: '날짜' },
  time: { 'zh-CN': '时间', 'zh-TW': '時間', en: 'Time', ja: '時刻', ko: '시간' },
  last: { 'zh-CN': '现价', 'zh-TW': '現價', en: 'Last', ja: '現在値', ko: '현재가' },
  value: { 'zh-CN': '数值', 'zh-TW': '數值', en: 'Value', ja: '値', ko: '값' },
  open: { 'zh-CN': '今开', 'zh-TW': '開盤', en: 'Open', ja: '始値', ko: '시가' },
  high: { 'zh-CN': '最高', 'zh-TW': '最高', en: 'High', ja: '高値', ko: '고가' },
  low: { 'zh-CN': '最低', 'zh-TW': '最低', en: 'Low', ja: '安値', ko: '저가' },
  close: { 'zh-CN': '收盘', 'zh-TW': '收盤', en: 'Close', ja: '終値', ko: '종가' },
  change: { 'zh-CN': '涨跌幅', 'zh-TW': '漲跌幅', en: 'Change %', ja: '騰落率', ko: '등락률' },
  volume: { 'zh-CN': '成交量', 'zh-TW': '成交量', en: 'Volume', ja: '出来高', ko: '거래량' },
  turnover: { 'zh-CN': '成交额', 'zh-TW': '成交金額', en: 'Turnover', ja: '売買代金', ko: '거래대금' },
  turnoverRate: { 'zh-CN': '换手率', 'zh-TW': '週轉率', en: 'Turnover rate', ja: '売買回転率', ko: '회전율' },
  sector: { 'zh-CN': '板块', 'zh-TW': '板塊', en: 'Sector', ja: 'セクター', ko: '섹터' },
  industry: { 'zh-CN': '行业', 'zh-TW': '產業', en: 'Industry', ja: '業種', ko: '업종' },
  leader: { 'zh-CN': '龙头股', 'zh-TW': '龍頭股', en: 'Leader', ja: '主導株', ko: '대장주' },
  netInflow: { 'zh-CN': '净流入', 'zh-TW': '淨流入', en: 'Net inflow', ja: '純流入', ko: '순유입' },
  rising: { 'zh-CN': '上涨', 'zh-TW': '上漲', en: 'Up', ja: '値上がり', ko: '상승' },
  falling: { 'zh-CN': '下跌', 'zh-TW': '下跌', en: 'Down', ja: '値下がり', ko: '하락' },
  unchanged: { 'zh-CN': '平盘', 'zh-TW': '平盤', en: 'Unchanged', ja: '変わらず', ko: '보합' },
  limitUp: { 'zh-CN': '涨停', 'zh-TW': '漲停', en: 'Limit up', ja: 'ストップ高', ko: '상한가' },
  limitDown: { 'zh-CN': '跌停', 'zh-TW': '跌停', en: 'Limit down', ja: 'ストップ安', ko: '하한가' },
  return: { 'zh-CN': '收益率', 'zh-TW': '報酬率', en: 'Return', ja: '収益率', ko: '수익률' },
  volatility: {
    'zh-CN': '年化波动率',
    'zh-TW': '年化波動率',
    en: 'Yearly volatility',
    ja: '年率変動率',
    ko: '연 변동성',
  },
  drawdown: { 'zh-CN': '最大回撤', 'zh-TW': '最大回撤', en: 'Max drawdown', ja: '最大ドローダウン', ko: '최대 낙폭' },
  support: { 'zh-CN': '支撑', 'zh-TW': '支撐', en: 'Support', ja: '支持線', ko: '지지선' },
  resistance: { 'zh-CN': '阻力', 'zh-TW': '壓力', en: 'Resistance', ja: '抵抗線', ko: '저항선' },
  trendLine: { 'zh-CN': '趋势线', 'zh-TW': '趨勢線', en: 'Trend line', ja: 'トレンドライン', ko: '추세선' },
  title: { 'zh-CN': '标题', 'zh-TW': '標題', en: 'Title', ja: 'タイトル', ko: '제목' },
  source: { 'zh-CN': '来源', 'zh-TW': '來源', en: 'Source', ja: '出典', ko: '출처' },
  reason: { 'zh-CN': '原因', 'zh-TW': '原因', en: 'Reason', ja: '理由', ko: '사유' },
  period: { 'zh-CN': '报告期', 'zh-TW': '報告期', en: 'Period', ja: '決算期', ko: '결산기' },
  revenue: { 'zh-CN': '营业收入', 'zh-TW': '營業收入', en: 'Revenue', ja: '売上高', ko: '매출액' },
  revenueGrowth: {
    'zh-CN': '营收同比',
    'zh-TW': '營收年增率',
    en: 'Revenue growth',
    ja: '売上高前年比',
    ko: '매출 증가율',
  },
  netIncome: { 'zh-CN': '净利润', 'zh-TW': '淨利', en: 'Net income', ja: '純利益', ko: '순이익' },
  netMargin: { 'zh-CN': '净利率', 'zh-TW': '淨利率', en: 'Net margin', ja: '純利益率', ko: '순이익률' },
  earningsPerShare: { 'zh-CN': '每股收益', 'zh-TW': '每股盈餘', en: 'EPS', ja: '1株利益', ko: '주당순이익' },
  state: { 'zh-CN': '状态', 'zh-TW': '狀態', en: 'State', ja: '状態', ko: '상태' },
  timeframe: { 'zh-CN': '周期', 'zh-TW': '週期', en: 'Timeframe', ja: '時間足', ko: '주기' },
  price: { 'zh-CN': '价格', 'zh-TW': '價格', en: 'Price', ja: '価格', ko: '가격' },
  score: { 'zh-CN': '评分', 'zh-TW': '評分', en: 'Score', ja: 'スコア', ko: '점수' },
  bullish: { 'zh-CN': '看多', 'zh-TW': '看多', en: 'Bullish', ja: '強気', ko: '강세' },
  bearish: { 'zh-CN': '看空', 'zh-TW': '看空', en: 'Bearish', ja: '弱気', ko: '약세' },
  count: { 'zh-CN': '数量', 'zh-TW': '數量', en: 'Count', ja: '件数', ko: '개수' },
} satisfies Record<string, Texts>

/**
 * Follows the table by itself: a new entry is a valid name at once, and a removed or renamed one
 * stops its callers from compiling. This depends on `satisfies`. Were the table annotated as
 * `Record<string, Texts>` instead, any string would pass as a name and a misspelt one would be
 * found only at run time.
 */
export type Term = keyof typeof TERMS

/**
 * Mind the names that lie close together. `turnover` is an amount of money and `turnoverRate` a
 * rate. `period` is the reporting period of company accounts, while the period of a chart is
 * `timeframe`. `high` and `low` are the plain words; the extremes of a whole range have their own
 * labels in LABELS of tellFacts.ts. The texts of `change` and `volume` stand there as well, so a
 * new wording must be made in both places to stay the same.
 */
export function term(name: Term, language: Language): string {
  // The types are the only check. A name from outside, such as one read from JSON, must be
  // compared with the keys first: an unknown name throws here, since there is no entry to read a
  // language from, and an unknown language gives undefined.
  return TERMS[name][language]
}

/** The kinds of data, as a source below a table names them. */
const SOURCES = {
  quotes: { 'zh-CN': '行情报价', 'zh-TW': '行情報價', en: 'Quotes', ja: '気配・現在値', ko: '시세' },
  bars: { 'zh-CN': 'K线数据', 'zh-TW': 'K棒資料', en: 'Price bars', ja: 'ローソク足', ko: '봉 데이터' },
  market: { 'zh-CN': '市场概况', 'zh-TW': '市場概況', en: 'Market overview', ja: '市場概況', ko: '시장 개요' },
  boardFlows: {
    'zh-CN': '板块资金流',
    'zh-TW': '板塊資金流',
    en: 'Sector money flow',
    ja: 'セクター資金流',
    ko: '섹터 자금 흐름',
  },
  limits: {
    'zh-CN': '涨跌停数据',
    'zh-TW': '漲跌停資料',
    en: 'Price limit data',
    ja: '値幅制限データ',
    ko: '가격제한 데이터',
  },
  dragonTiger: { 'zh-CN': '龙虎榜', 'zh-TW': '龍虎榜', en: 'Dragon-Tiger list', ja: '龍虎榜', ko: '용호방' },
  news: { 'zh-CN': '资讯', 'zh-TW': '新聞', en: 'News', ja: 'ニュース', ko: '뉴스' },
  accounts: { 'zh-CN': '公司财务', 'zh-TW': '公司財務', en: 'Company accounts', ja: '企業業績', ko: '기업 실적' },
  announcements: { 'zh-CN': '公告', 'zh-TW': '公告', en: 'Filings', ja: '適時開示', ko: '공시' },
  analysis: { 'zh-CN': '形态分析', 'zh-TW': '形態分析', en: 'Pattern analysis', ja: 'パターン分析', ko: '패턴 분석' },
  wyckoff: {
    'zh-CN': '威科夫结构',
    'zh-TW': '威科夫結構',
    en: 'Wyckoff structure',
    ja: 'ワイコフ構造',
    ko: '와이코프 구조',
  },
  resonance: { 'zh-CN': '指标共振', 'zh-TW': '指標共振', en: 'Resonance', ja: 'シグナル一致', ko: '신호 일치' },
  backtest: { 'zh-CN': '策略回测', 'zh-TW': '策略回測', en: 'Strategy backtest', ja: 'バックテスト', ko: '백테스트' },
} satisfies Record<string, Texts>

/**
 * Takes the keys of SOURCES alone. The two tables share no key, so a `Term` passed here by mistake
 * does not compile. For example, `limits` gives "Price limit data" in English, whereas the limit
 * prices themselves are the terms `limitUp` and `limitDown`.
 */
export function sourceName(name: keyof typeof SOURCES, language: Language): string {
  return SOURCES[name][language]
}
