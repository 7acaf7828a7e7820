// What a condition can ask about the user's own stocks. Their figures are those of the ledger at the day's close.
import { PERCENT, percent } from '#local-services/operations/agent/screener/fields/Field.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { type Texts, text } from '#local-services/operations/api/languages.ts'
import type { HeldStock, Member } from '#local-services/operations/canvases/Member.ts'

export interface MemberField {
  id: string
  label: Texts
  aliases?: string
  unit?: Texts
  place: 'member'
  kind: 'flag' | 'number' | 'percent'
  isCount?: boolean
  /** Undefined for a stock that isn't held, unless the field is about just that. */
  read: (stock: StockDay, member: Member) => number | boolean | undefined
}

function ofHolding(read: (held: HeldStock, price: number) => number | undefined): MemberField['read'] {
  return ({ instrument, quote }, { held }) => {
    const own = held.get(instrument.instrumentId)
    return own && read(own, quote.last)
  }
}

/** In percent of the price that the user has set. */
const distanceTo = (pick: (held: HeldStock) => number | undefined) =>
  ofHolding((held, price) => {
    const level = pick(held)
    return level ? percent(price - level, level) : undefined
  })

export const MEMBER_FIELDS: readonly MemberField[] = [
  {
    id: 'isHeld',
    label: text('我持有', '我持有', 'Held by me', '保有中', '보유 중'),
    aliases: '持仓|持股|持有|holding|held',
    place: 'member',
    kind: 'flag',
    read: ({ instrument }, { held }) => held.has(instrument.instrumentId),
  },
  {
    id: 'isWatched',
    label: text('在我的自选里', '在我的自選裡', 'In my watchlist', 'ウォッチリストにある', '관심종목에 있음'),
    aliases: '自选|自選|watchlist|watched',
    place: 'member',
    kind: 'flag',
    read: ({ instrument }, { watched }) => watched.has(instrument.instrumentId),
  },
  {
    id: 'holdingProfit',
    label: text('持仓盈亏', '持股損益', 'Profit of the holding', '保有損益率', '보유 수익률'),
    aliases: '盈亏比例|浮盈|持仓收益|損益率|profit',
    unit: PERCENT,
    place: 'member',
    kind: 'percent',
    read: ofHolding(({ quantity, costBasis }, price) => percent(quantity * price - costBasis, costBasis)),
  },
  {
    id: 'holdingDays',
    label: text('持有天数', '持有天數', 'Days held', '保有日数', '보유일수'),
    place: 'member',
    kind: 'number',
    isCount: true,
    read: ({ instrument, day }, { held }) => {
      const since = held.get(instrument.instrumentId)?.sinceDay
      // A position may have been opened after the last complete day.
      return since === undefined ? undefined : Math.max(0, day - since)
    },
  },
  {
    id: 'toTarget',
    label: text('距目标价', '距目標價', 'From the target price', '目標価格との差', '목표가 대비'),
    aliases: '目标价|目標價',
    unit: PERCENT,
    place: 'member',
    kind: 'percent',
    read: distanceTo(({ targetPrice }) => targetPrice),
  },
  {
    id: 'toStop',
    label: text('距止损价', '距停損價', 'From the stop price', '損切り価格との差', '손절가 대비'),
    aliases: '止损价|停損價|止损|停損',
    unit: PERCENT,
    place: 'member',
    kind: 'percent',
    read: distanceTo(({ stopLoss }) => stopLoss),
  },
]
