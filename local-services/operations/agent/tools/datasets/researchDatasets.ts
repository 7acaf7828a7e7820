// The datasets of the data service that have no tool of their own, with what their columns mean.
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import { northboundMetricOf } from '#packages/core/markets/northboundMetricOf.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

/** How a cell is written. Amounts of money come in the unit that `scale` turns into yuan. */
type Form = 'date' | 'text' | 'number' | 'price' | 'payout' | 'percent' | 'change' | 'amount'

/**
 * One column of a table. cellOf takes the raw value from the row by key, or from read when there
 * is one. With read, the key need not exist in the row: large_net is put together from four other
 * columns and serves just as the name in the evidence.
 */
export interface DatasetField {
  key: string
  label: Texts
  /**
   * Decides how cellOf checks the value and which unit the reader of the table puts on the column.
   * Text and dates must be strings, the other forms must be finite numbers.
   */
  form: Form
  /**
   * Multiplies numbers after read has run, and counts as 1 when left out. It has no effect on text
   * and dates.
   */
  scale?: number
  /** For a column that the service has to put together. */
  read?: (row: ReferenceRow) => string | number | null
  /** The service's own words in the reader's language. */
  words?: Record<string, Texts>
}

/**
 * The first field has a special duty: rows are sorted by it, newest first, before they are cut. A
 * new table must therefore begin with its day, period, quarter or month, written so that later
 * ones sort higher as strings.
 */
export interface ResearchDataset {
  label: Texts
  /** Of an A-share, or of the whole market. */
  about: 'share' | 'market'
  /**
   * Their order is the order of the cells in a row and of the columns shown.
   */
  fields: readonly DatasetField[]
  /** How many days back the service has to be asked for. Without it: what it gives by itself. */
  days?: number
  /** What a company without any row is told to have. Without it, the figures are missing here. */
  none?: Texts
}

/**
 * Factors from the service's units to yuan. A raw total_mv of 2,500 with WAN_YUAN becomes
 * 25,000,000. Columns without a scale, such as those of margin_detail, are taken as yuan already.
 */
const WAN_YUAN = 1e4
const MILLION_YUAN = 1e6
const YI_YUAN = 1e8

/**
 * DATE is declared one line further down, which works because a default is evaluated at the call,
 * and the first calls come with the table below.
 */
const date = (key: string, label: Texts = DATE): DatasetField => ({ key, label, form: 'date' })
const DATE: Texts = { 'zh-CN': '日期', 'zh-TW': '日期', en: 'Date', ja: '日付', ko: '날짜' }
const PERIOD: Texts = { 'zh-CN': '报告期', 'zh-TW': '報告期', en: 'Period', ja: '決算期', ko: '결산기' }
const HOLDER: Texts = { 'zh-CN': '股东', 'zh-TW': '股東', en: 'Holder', ja: '株主', ko: '주주' }
const SHARE_OF_ALL: Texts = {
  'zh-CN': '占总股本',
  'zh-TW': '占總股本',
  en: 'Of all shares',
  ja: '発行済株式比',
  ko: '총주식 대비',
}
const OVER_YEAR: Texts = { 'zh-CN': '同比', 'zh-TW': '年增率', en: 'Over a year', ja: '前年比', ko: '전년 대비' }

/**
 * satisfies checks each entry yet keeps the exact keys, from which ResearchDatasetName is made. An
 * annotation with Record would widen the names to string. Adding an entry is enough to have it
 * listed by discoverResearchDatasets and accepted by readResearchDataset.
 */
export const RESEARCH_DATASETS = {
  daily_basic: {
    label: { 'zh-CN': '估值', 'zh-TW': '估值', en: 'Valuation', ja: 'バリュエーション', ko: '밸류에이션' },
    about: 'share',
    fields: [
      date('trade_date'),
      {
        key: 'pe_ttm',
        label: { 'zh-CN': '市盈率 TTM', 'zh-TW': '本益比 TTM', en: 'P/E TTM', ja: 'PER TTM', ko: 'PER TTM' },
        form: 'number',
      },
      {
        key: 'pb',
        label: { 'zh-CN': '市净率', 'zh-TW': '股價淨值比', en: 'P/B', ja: 'PBR', ko: 'PBR' },
        form: 'number',
      },
      {
        key: 'dv_ttm',
        label: { 'zh-CN': '股息率', 'zh-TW': '殖利率', en: 'Dividend yield', ja: '配当利回り', ko: '배당수익률' },
        form: 'percent',
      },
      {
        key: 'turnover_rate',
        label: { 'zh-CN': '换手率', 'zh-TW': '週轉率', en: 'Turnover rate', ja: '売買回転率', ko: '회전율' },
        form: 'percent',
      },
      {
        key: 'total_mv',
        label: { 'zh-CN': '总市值', 'zh-TW': '總市值', en: 'Market cap', ja: '時価総額', ko: '시가총액' },
        form: 'amount',
        scale: WAN_YUAN,
      },
    ],
  },
  moneyflow: {
    label: { 'zh-CN': '资金流向', 'zh-TW': '資金流向', en: 'Money flow', ja: '資金フロー', ko: '자금 흐름' },
    about: 'share',
    fields: [
      date('trade_date'),
      {
        key: 'net_mf_amount',
        label: { 'zh-CN': '净流入', 'zh-TW': '淨流入', en: 'Net inflow', ja: '純流入', ko: '순유입' },
        form: 'amount',
        scale: WAN_YUAN,
      },
      {
        key: 'large_net',
        label: {
          'zh-CN': '大单净流入',
          'zh-TW': '大單淨流入',
          en: 'Large orders, net',
          ja: '大口注文の純流入',
          ko: '대량 주문 순유입',
        },
        form: 'amount',
        scale: WAN_YUAN,
        // What both sizes bought less what both sold. Buys of 300 and 200 against sales of 150 and
        // 250 give 100, which the scale turns into 1,000,000 yuan. A missing column counts as 0,
        // so a row without any of them reads 0 and not null.
        read: (row) =>
          sumOf(row, ['buy_lg_amount', 'buy_elg_amount']) - sumOf(row, ['sell_lg_amount', 'sell_elg_amount']),
      },
    ],
  },
  margin_detail: {
    label: { 'zh-CN': '融资融券', 'zh-TW': '融資融券', en: 'Margin trading', ja: '信用取引', ko: '신용거래' },
    about: 'share',
    fields: [
      date('trade_date'),
      {
        key: 'rzye',
        label: { 'zh-CN': '融资余额', 'zh-TW': '融資餘額', en: 'Margin balance', ja: '融資残高', ko: '융자 잔액' },
        form: 'amount',
      },
      {
        key: 'rzmre',
        label: { 'zh-CN': '融资买入', 'zh-TW': '融資買進', en: 'Bought on margin', ja: '融資買い', ko: '융자 매수' },
        form: 'amount',
      },
      {
        key: 'rqye',
        label: { 'zh-CN': '融券余额', 'zh-TW': '融券餘額', en: 'Short balance', ja: '貸株残高', ko: '대주 잔액' },
        form: 'amount',
      },
    ],
  },
  block_trade: {
    label: { 'zh-CN': '大宗交易', 'zh-TW': '鉅額交易', en: 'Block trades', ja: 'ブロック取引', ko: '대량매매' },
    about: 'share',
    fields: [
      date('trade_date'),
      { key: 'price', label: { 'zh-CN': '价格', 'zh-TW': '價格', en: 'Price', ja: '価格', ko: '가격' }, form: 'price' },
      {
        key: 'amount',
        label: { 'zh-CN': '成交额', 'zh-TW': '成交金額', en: 'Turnover', ja: '売買代金', ko: '거래대금' },
        form: 'amount',
      },
      {
        key: 'buyer',
        label: { 'zh-CN': '买方', 'zh-TW': '買方', en: 'Buyer', ja: '買い手', ko: '매수자' },
        form: 'text',
      },
      {
        key: 'seller',
        label: { 'zh-CN': '卖方', 'zh-TW': '賣方', en: 'Seller', ja: '売り手', ko: '매도자' },
        form: 'text',
      },
    ],
  },
  dividend: {
    label: { 'zh-CN': '分红', 'zh-TW': '股利', en: 'Dividends', ja: '配当', ko: '배당' },
    about: 'share',
    none: {
      'zh-CN': '还没有派过股息。',
      'zh-TW': '還沒有配發過股利。',
      en: 'None has been paid so far.',
      ja: 'これまでに配当はありません。',
      ko: '지금까지 지급한 배당이 없습니다.',
    },
    fields: [
      date('end_date', PERIOD),
      {
        key: 'cash_div_tax',
        label: { 'zh-CN': '每股派现', 'zh-TW': '每股現金股利', en: 'Cash per share', ja: '1株配当', ko: '주당 배당금' },
        form: 'payout',
      },
      {
        key: 'stk_div',
        label: {
          'zh-CN': '每股送转',
          'zh-TW': '每股配股',
          en: 'New shares for each',
          ja: '1株につき新株',
          ko: '주당 신주',
        },
        form: 'number',
        // Most payouts add none.
        read: (row) => numberOf(row, 'stk_div') || null,
      },
      {
        key: 'div_proc',
        label: { 'zh-CN': '进度', 'zh-TW': '進度', en: 'Stage', ja: '段階', ko: '단계' },
        form: 'text',
        words: {
          预案: { 'zh-CN': '预案', 'zh-TW': '預案', en: 'Proposed', ja: '提案', ko: '예고' },
          股东大会通过: { 'zh-CN': '已通过', 'zh-TW': '已通過', en: 'Approved', ja: '承認', ko: '승인' },
          实施: { 'zh-CN': '已实施', 'zh-TW': '已實施', en: 'Paid', ja: '実施', ko: '실시' },
        },
      },
      date('ex_date', { 'zh-CN': '除息日', 'zh-TW': '除息日', en: 'Ex-date', ja: '権利落ち日', ko: '배당락일' }),
    ],
  },
  top10_holders: {
    label: { 'zh-CN': '十大股东', 'zh-TW': '十大股東', en: 'Largest shareholders', ja: '大株主', ko: '주요 주주' },
    about: 'share',
    fields: [
      date('end_date', PERIOD),
      { key: 'holder_name', label: HOLDER, form: 'text' },
      { key: 'hold_ratio', label: SHARE_OF_ALL, form: 'percent' },
    ],
  },
  stk_holdernumber: {
    label: { 'zh-CN': '股东户数', 'zh-TW': '股東戶數', en: 'Number of shareholders', ja: '株主数', ko: '주주 수' },
    about: 'share',
    fields: [
      date('end_date', PERIOD),
      {
        key: 'holder_num',
        label: { 'zh-CN': '户数', 'zh-TW': '戶數', en: 'Holders', ja: '株主数', ko: '주주 수' },
        form: 'number',
      },
    ],
  },
  stk_holdertrade: {
    label: {
      'zh-CN': '股东增减持',
      'zh-TW': '股東增減持',
      en: 'Insider trades',
      ja: '大株主の売買',
      ko: '주요 주주 매매',
    },
    about: 'share',
    fields: [
      date('ann_date'),
      { key: 'holder_name', label: HOLDER, form: 'text' },
      {
        key: 'change',
        label: SHARE_OF_ALL,
        form: 'change',
        // The ratio comes without a direction, which in_de holds. A ratio of 1.2 marked DE becomes
        // -1.2, and with any other mark, or none, it stays positive.
        read: (row) => (row['in_de'] === 'DE' ? -1 : 1) * numberOf(row, 'change_ratio'),
      },
      {
        key: 'avg_price',
        label: { 'zh-CN': '均价', 'zh-TW': '均價', en: 'Average price', ja: '平均価格', ko: '평균가' },
        form: 'price',
      },
    ],
  },
  share_float: {
    label: {
      'zh-CN': '限售解禁',
      'zh-TW': '限售解禁',
      en: 'Lock-ups that end',
      ja: 'ロックアップ解除',
      ko: '보호예수 해제',
    },
    about: 'share',
    fields: [
      date('float_date'),
      { key: 'holder_name', label: HOLDER, form: 'text' },
      { key: 'float_ratio', label: SHARE_OF_ALL, form: 'percent' },
    ],
  },
  moneyflow_hsgt: {
    label: {
      'zh-CN': '北向资金',
      'zh-TW': '北向資金',
      en: 'Northbound trades',
      ja: '北向き資金',
      ko: '북향 자금',
    },
    about: 'market',
    days: 14,
    fields: [
      date('trade_date'),
      {
        key: 'north_net',
        label: { 'zh-CN': '净流入', 'zh-TW': '淨流入', en: 'Net inflow', ja: '純流入', ko: '순유입' },
        form: 'amount',
        scale: MILLION_YUAN,
        // This column and the next read the same raw number. For a given day one of them gets it
        // and the other is null, so a turnover is never shown as an inflow.
        read: (row) => northboundOf(row, 'net_flow'),
      },
      {
        key: 'north_turnover',
        label: { 'zh-CN': '成交额', 'zh-TW': '成交金額', en: 'Turnover', ja: '売買代金', ko: '거래대금' },
        form: 'amount',
        scale: MILLION_YUAN,
        read: (row) => northboundOf(row, 'turnover'),
      },
    ],
  },
  cn_gdp: {
    label: { 'zh-CN': '中国 GDP', 'zh-TW': '中國 GDP', en: "China's GDP", ja: '中国のGDP', ko: '중국 GDP' },
    about: 'market',
    fields: [
      {
        key: 'quarter',
        label: { 'zh-CN': '季度', 'zh-TW': '季度', en: 'Quarter', ja: '四半期', ko: '분기' },
        form: 'text',
      },
      {
        key: 'gdp',
        label: { 'zh-CN': '年内累计', 'zh-TW': '年內累計', en: 'Year to date', ja: '年初来累計', ko: '연초 이후 누계' },
        form: 'amount',
        scale: YI_YUAN,
      },
      { key: 'gdp_yoy', label: OVER_YEAR, form: 'change' },
    ],
  },
  cn_cpi: {
    label: { 'zh-CN': '中国 CPI', 'zh-TW': '中國 CPI', en: "China's CPI", ja: '中国のCPI', ko: '중국 CPI' },
    about: 'market',
    fields: [
      { key: 'month', label: { 'zh-CN': '月份', 'zh-TW': '月份', en: 'Month', ja: '月', ko: '월' }, form: 'text' },
      { key: 'nt_yoy', label: OVER_YEAR, form: 'change' },
      {
        key: 'nt_mom',
        label: { 'zh-CN': '环比', 'zh-TW': '月增率', en: 'Over a month', ja: '前月比', ko: '전월 대비' },
        form: 'change',
      },
    ],
  },
  cn_schedule: {
    label: {
      'zh-CN': '经济数据日程',
      'zh-TW': '經濟數據日程',
      en: 'Economic calendar',
      ja: '経済カレンダー',
      ko: '경제 일정',
    },
    about: 'market',
    fields: [
      date('publish_date'),
      {
        key: 'title',
        label: { 'zh-CN': '数据', 'zh-TW': '數據', en: 'Release', ja: '指標', ko: '지표' },
        form: 'text',
      },
      {
        key: 'issuing_org',
        label: { 'zh-CN': '发布机构', 'zh-TW': '發布機構', en: 'Published by', ja: '発表機関', ko: '발표 기관' },
        form: 'text',
      },
    ],
  },
} satisfies Record<string, ResearchDataset>

/**
 * Follows the keys of the table, so ABROAD and the readings can't name a dataset that has no
 * entry.
 */
export type ResearchDatasetName = keyof typeof RESEARCH_DATASETS

/**
 * Turns one raw value into what a table shows, with null for whatever is missing or of the wrong
 * type. Amounts leave here in whole units of money, and dividing them for display is left to the
 * caller.
 */
export function cellOf(row: ReferenceRow, field: DatasetField, language: Language): string | number | null {
  const { key, form, read, words, scale = 1 } = field
  // A column's own read takes precedence, and the key isn't looked up then.
  const value = read ? read(row) : row[key]
  if (form === 'text' || form === 'date') {
    // A date that isn't known yet is empty.
    return typeof value === 'string' && value !== '' ? (words?.[value]?.[language] ?? value) : null
  }
  // A number sent as a string becomes null, as do NaN and the infinities, while 0 stays a figure.
  // Scaling comes last, so it applies to computed values too: a net flow of 35 in millions becomes
  // 35,000,000.
  return typeof value === 'number' && Number.isFinite(value) ? value * scale : null
}

/** The exchanges have stopped to tell buys and sells apart, so one column means either. */
function northboundOf(row: ReferenceRow, metric: ReturnType<typeof northboundMetricOf>): number | null {
  // The day of the row decides what north_money means. If that meaning isn't the one asked for,
  // the cell is null and not 0, which would claim a day without trades.
  return northboundMetricOf(String(row['trade_date'])) === metric ? numberOf(row, 'north_money') : null
}

/**
 * Adds up columns of one row. Those that are missing or not numbers add nothing, so one gap
 * doesn't turn the sum into NaN.
 */
function sumOf(row: ReferenceRow, keys: string[]): number {
  return keys.reduce((sum, key) => sum + numberOf(row, key), 0)
}

/**
 * Gives 0 for anything but a number, which suits sums and products. Where 0 would be misleading
 * the caller has to turn it into null itself, as stk_div does.
 */
function numberOf(row: ReferenceRow, key: string): number {
  const value = row[key]
  return typeof value === 'number' ? value : 0
}
