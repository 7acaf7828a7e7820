import type { Field } from './fitFigures.ts'

/** A column that has nothing to do with the position, and one that only lists of orders have. */
export type Heading = Field | 'other' | 'order'

/** What brokers write above their columns, in the page's languages. The headings of orders tell that a picture is no list of positions. */
const WORDS: Record<Heading, string> = {
  quantity:
    '持仓|持股|持仓数量|持股数量|股票余额|证券数量|股份余额|持仓量|实际数量|参考持股|数量|持倉|庫存|庫存股數|股數|數量|quantity|qty|shares|position|units|保有数|保有株数|保有数量|株数|보유수량|잔고수량|보유량',
  cost: '成本|成本价|持仓成本|参考成本|参考成本价|买入均价|摊薄成本|摊薄成本价|保本价|均价|成本價|持倉成本|成交均價|均價|cost|avg cost|average cost|avg price|average price|cost price|unit cost|取得単価|平均取得単価|取得価格|매입가|평균단가|매입단가|평단가',
  price:
    '现价|市价|最新价|当前价|最新|現價|市價|price|last|last price|market price|current price|現在値|時価|현재가|현재가격',
  marketValue:
    '市值|最新市值|证券市值|参考市值|持仓市值|庫存市值|market value|mkt value|mkt val|value|評価額|時価評価額|평가금액|평가액',
  pnl: '盈亏|浮动盈亏|持仓盈亏|参考盈亏|累计盈亏|盈虧|損益|未實現損益|p&l|p/l|pnl|profit|gain|unrealized p&l|評価損益|평가손익|손익',
  other:
    '名称|股票名称|证券名称|证券|股票|代码|证券代码|股票代码|可用|可卖|可用数量|可卖数量|盈亏比例|盈亏率|收益率|盈亏比|当日盈亏|今日盈亏|当日盈亏比|仓位|个股仓位|总资产|总市值|可用资金|可取资金|总盈亏|股东账户|交易市场|名稱|代碼|可用數量|報酬率|總資產|name|symbol|code|stock|security|ticker|available|p&l %|p&l%|weight|day p&l|today|total assets|cash|銘柄|銘柄名|コード|損益率|종목|종목명|수익률|주문가능',
  order:
    '委托价|委托量|委托价格|委托数量|委托时间|成交价|成交量|成交额|成交数量|成交价格|成交金额|成交时间|成交均价|撤单数量|买卖方向|状态|委託價|委託量|成交價|委託時間|order|order price|order qty|filled|filled qty|fill price|side|status|time|約定|約定単価|注文|주문가|체결가|체결량',
}

const HEADINGS = new Map(
  (Object.keys(WORDS) as Heading[]).flatMap((heading) =>
    WORDS[heading].split('|').map((word) => [simplify(word), heading] as const),
  ),
)

/** Two headings may share a column, as in "成本/现价". Undefined for any other text. */
export function readHeading(text: string): Heading[] | undefined {
  const whole = HEADINGS.get(simplify(text))
  if (whole) return [whole]
  const parts = text.split('/').map((part) => HEADINGS.get(simplify(part)))
  return parts.length > 1 && parts.every((part) => part !== undefined) ? parts : undefined
}

function simplify(text: string): string {
  return text
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll(/[\s"“”'.:：,，]/g, '')
}
