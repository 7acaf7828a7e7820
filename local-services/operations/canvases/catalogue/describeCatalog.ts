/*
 * Turns the table of canvas fields into one catalogue per language, with the names, units,
 * operators and options that a condition can be made of. A field's place decides its group and its
 * kind decides its operators. The quick conditions are worked out last, because they are new
 * conditions on fields that have been described already. Finished catalogues are kept by language,
 * and the lookup by id is built from the same catalogue, so the two give out the same field
 * objects. The initials are left until they are read and are shared between the languages.
 */
import { pinyin } from 'pinyin-pro'
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { BOARD_NAMES } from '#local-services/operations/agent/screener/fields/companyFields.ts'
import { type FieldPlace } from '#local-services/operations/agent/screener/fields/Field.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { type Language, type Texts, text } from '#local-services/operations/api/languages.ts'
import {
  CONDITION_TIMEFRAMES,
  newLeaf,
  type ConditionLeaf,
  type ConditionOp,
} from '#packages/core/canvas/conditions.ts'
import type { CatalogField, FieldCatalog, NamedValue, QuickCondition } from '#packages/core/canvas/FieldCatalog.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { CANVAS_FIELDS, isMarketField, type CanvasField } from './canvasFields.ts'

/**
 * Covers the `place` of stock, member and market fields alike, so that a group's `places` can be
 * looked up with the place of a canvas field.
 */
type Place = FieldPlace | 'member' | 'breadth' | 'indices'

/**
 * The order here is the order of the groups and subgroups in the catalogue. A field finds its
 * group through its place: one with the place `auction` lands in `price`, as that is the first
 * group with such a key. Since `places` is partial, the compiler doesn't notice a place that no
 * group has, and describeField would throw on it.
 */
const GROUPS: { id: string; name: Texts; places: Partial<Record<Place, Texts>> }[] = [
  {
    id: 'price',
    name: text('行情', '行情', 'Prices', '相場', '시세'),
    places: {
      price: text('价格与涨跌', '價格與漲跌', 'Prices and changes', '価格と騰落', '가격과 등락'),
      volume: text('成交', '成交', 'Trading', '売買', '거래'),
      auction: text('集合竞价', '集合競價', 'Opening auction', '寄付', '시가 단일가'),
    },
  },
  {
    id: 'tech',
    name: text('技术指标', '技術指標', 'Indicators', 'テクニカル', '기술적 지표'),
    places: {
      average: text('均线', '均線', 'Averages', '移動平均', '이동평균'),
      momentum: text('动量', '動量', 'Momentum', 'モメンタム', '모멘텀'),
      band: text('通道与波动', '通道與波動', 'Bands and volatility', 'バンドと変動', '밴드와 변동성'),
    },
  },
  {
    id: 'company',
    name: text('公司', '公司', 'Companies', '企業', '기업'),
    places: {
      value: text('估值', '估值', 'Valuation', 'バリュエーション', '밸류에이션'),
      company: text('行业与概念', '產業與概念', 'Industries and concepts', '業種とテーマ', '업종과 테마'),
      dates: text('日期', '日期', 'Dates', '日付', '일정'),
    },
  },
  {
    id: 'money',
    name: text('资金与榜单', '資金與榜單', 'Money and lists', '資金とランキング', '자금과 순위'),
    places: {
      flow: text('资金流', '資金流', 'Money flow', '資金の流れ', '자금 흐름'),
      limits: text('涨跌停', '漲跌停', 'Price limits', '値幅制限', '가격제한'),
      dragonTiger: text('龙虎榜', '龍虎榜', 'Dragon-tiger list', '龍虎榜', '용호방'),
    },
  },
  {
    id: 'member',
    name: text('我的', '我的', 'My stocks', '自分の銘柄', '내 종목'),
    places: {
      member: text('持仓与自选', '持股與自選', 'Holdings and watchlist', '保有とウォッチリスト', '보유와 관심종목'),
    },
  },
  {
    id: 'market',
    name: text('大盘', '大盤', 'The market', '市場全体', '시장 전체'),
    places: {
      breadth: text('市场宽度', '市場寬度', 'Breadth', '市場の広がり', '시장 폭'),
      indices: text('指数', '指數', 'Indices', '指数', '지수'),
    },
  },
]

/**
 * The unit of fields that are marked `isPrice` and have no unit of their own.
 */
const YUAN = text('元', '元', 'CNY', '元', '위안')

/**
 * What number and percent fields have in common. opsOf adds equality and crossings where a field
 * allows them.
 */
const NUMBER_OPS: ConditionOp[] = ['gte', 'gt', 'lte', 'lt', 'between', 'outside']

/** A click away from being a condition. `change` is what differs from a new condition on the field. */
const QUICK: { id: string; label: Texts; field: string; change: Partial<ConditionLeaf> }[] = [
  {
    id: 'aboveAverage',
    label: text('站上 20 日均线', '站上 20 日均線', 'Above the 20-day average', '20日線の上', '20일선 위'),
    field: 'price',
    change: {
      op: 'gt',
      value: null,
      rhs: { mode: 'field', field: { id: 'ma', args: [20] }, n: null, scale: 1, offset: 0 },
    },
  },
  {
    id: 'risingAverages',
    label: text('均线多头排列', '均線多頭排列', 'Averages in rising order', '移動平均が上昇配列', '이동평균 정배열'),
    field: 'maOrder',
    change: { value: ['rising'] },
  },
  {
    id: 'macdCross',
    label: text('MACD 金叉', 'MACD 黃金交叉', 'MACD crosses up', 'MACDゴールデンクロス', 'MACD 골든크로스'),
    field: 'macdDif',
    change: {
      op: 'crossUp',
      value: null,
      rhs: { mode: 'field', field: { id: 'macdDea', args: [12, 26, 9] }, n: null, scale: 1, offset: 0 },
      seq: { kind: 'within', n: 3, k: null },
    },
  },
  {
    id: 'heavyVolume',
    label: text('放量', '放量', 'Heavy volume', '出来高増加', '거래량 증가'),
    field: 'volumeRatio',
    change: { value: 1.5 },
  },
  {
    id: 'activeTrading',
    label: text('换手率 3% 以上', '週轉率 3% 以上', 'Turnover rate from 3%', '売買回転率3%以上', '회전율 3% 이상'),
    field: 'turnoverRate',
    change: { value: 3 },
  },
  {
    id: 'moneyFlowsIn',
    label: text('资金净流入', '資金淨流入', 'Money flows in', '資金が純流入', '자금 순유입'),
    field: 'netInflow',
    change: { op: 'gt', value: 0 },
  },
  {
    id: 'recentLimitUp',
    label: text(
      '5 日内有过涨停',
      '5 日內有過漲停',
      'At the limit up within 5 days',
      '5日以内にストップ高',
      '5일 내 상한가',
    ),
    field: 'limitUpEvent',
    change: { value: 5 },
  },
  {
    id: 'noSpecialTreatment',
    label: text('排除 ST', '排除 ST', 'Without ST', 'STを除く', 'ST 제외'),
    field: 'isSpecialTreatment',
    change: { op: 'isFalse', value: null },
  },
]

/**
 * Room for five, as many as the languages of a text, so that no catalogue pushes out another.
 */
const known = new LruMap<Language, FieldCatalog>(5)

/**
 * Later calls for a language return the very same object, so a caller that changed it would change
 * it for the others too.
 */
export function describeCatalog(language: Language): FieldCatalog {
  let catalog = known.get(language)
  if (!catalog) {
    const fields = CANVAS_FIELDS.map((field) => describeField(field, language))
    const groups = GROUPS.map(({ id, name, places }) => ({
      id,
      name: name[language],
      subgroups: Object.entries(places).map(([place, own]) => ({ id: place, name: own[language] })),
    }))
    catalog = { groups, fields, quick: QUICK.map((condition) => describeQuick(condition, fields, language)) }
    known.set(language, catalog)
  }
  return catalog
}

/**
 * An index by id for each language, so that finding one field doesn't mean walking through the
 * whole list.
 */
const knownFields = new LruMap<Language, ReadonlyMap<string, CatalogField>>(5)

/**
 * The first call for a language may build the whole catalogue. An id that isn't in it, such as
 * that of a stock field not offered for A-shares, gives undefined.
 */
export function describedField(id: string, language: Language): CatalogField | undefined {
  let fields = knownFields.get(language)
  if (!fields) {
    fields = new Map(describeCatalog(language).fields.map((field) => [field.id, field]))
    knownFields.set(language, fields)
  }
  return fields.get(id)
}

/**
 * The three types of field don't share all their optional properties, so those that a type may
 * lack are asked for with `in` before they are read.
 */
function describeField(field: CanvasField, language: Language): CatalogField {
  const { id, label, aliases = '', unit, place, kind } = field
  const isNumber = kind === 'number' || kind === 'percent'
  const isOfMarket = isMarketField(field)
  // A line is what a field needs for crossings and timeframes. It also decides whether the field
  // has a numbered name and whether it counts as adjusted.
  const hasLine = 'line' in field && field.line !== undefined
  const parameters = 'parameters' in field ? (field.parameters ?? []) : []
  // Fills `{n}` in the aliases, from the first parameter alone. With a usual value of 20, an alias
  // written `ma{n}` becomes `ma20`.
  const usual = String(parameters[0]?.usual ?? '')
  return {
    id,
    name: label[language],
    numberedName: 'screened' in field && !hasLine ? (field.screened?.label[language] ?? '') : '',
    // Worked out when the catalogue is sent: the dictionary of the readings takes its time to load.
    get initials() {
      // Taken from the simplified Chinese name in whichever language the catalogue is. Spreading
      // the field into a copy runs this getter at once and brings the loading of the dictionary
      // forward.
      return initialsOf(label['zh-CN'])
    },
    aliases: aliases ? aliases.split('|').map((alias) => alias.replaceAll('{n}', usual)) : [],
    group: GROUPS.find(({ places }) => places[place])!.id,
    subgroup: place,
    marketLevel: isOfMarket,
    unit: unit?.[language] ?? ('isPrice' in field && field.isPrice ? YUAN[language] : ''),
    ops: opsOf(field),
    states:
      field.kind === 'state'
        ? Object.entries(field.states).map(([value, name]) => ({ value, label: name[language] }))
        : [],
    options: field.kind === 'category' ? namesOf(id, language) : [],
    rankable: isNumber && !isOfMarket,
    sortable: isNumber && !isOfMarket,
    // Only prices are adjusted, and what is worked out of them.
    adjusted: hasLine && place !== 'volume',
    status: 'ready',
    note: ('note' in field && field.note?.[language]) || '',
    unavailableReason: '',
    approx: '',
    params: parameters.map(({ label: own, usual: value, min, max }) => ({
      type: 'num',
      label: own[language],
      default: value,
      min,
      max,
    })),
    maxN: parameters[0]?.max ?? null,
    timeframes: hasLine ? [...CONDITION_TIMEFRAMES] : [],
  }
}

/**
 * There is no default case, so a new kind without operators is an error when the types are
 * checked. `holdingDays`, a number that is a count and has no line, gets the six comparisons with
 * `eq` and `ne`, but no crossings.
 */
function opsOf(field: CanvasField): ConditionOp[] {
  switch (field.kind) {
    case 'number':
    case 'percent':
      return [
        ...NUMBER_OPS,
        ...(field.isCount ? (['eq', 'ne'] as const) : []),
        ...('line' in field && field.line ? (['crossUp', 'crossDown'] as const) : []),
      ]
    case 'category':
      // A stock can have several values of an `isMany` field, so these are compared as sets. A
      // single value is just in the list or not.
      return field.isMany ? ['containsAny', 'containsAll', 'containsNone'] : ['in', 'notIn']
    case 'state':
      return ['stateIn']
    case 'flag':
      return ['isTrue', 'isFalse']
    case 'text':
      return ['keywordAny', 'keywordAll']
    case 'event':
      // Only an event that is announced ahead can be looked for in the coming days.
      return field.isAnnounced ? ['withinPast', 'withinNext'] : ['withinPast']
  }
}

/** What a field with names can be. */
function namesOf(id: string, language: Language): NamedValue[] {
  // Boards come from a fixed table and have its keys as values. A category field that is neither
  // this nor `industry` gets the names of the concepts, so a new one needs a case of its own here.
  if (id === 'board') return Object.entries(BOARD_NAMES).map(([value, name]) => ({ value, label: name[language] }))
  const boards = boardsOf('CN', id === 'industry' ? 'industry' : 'concept')
  // The value is the Chinese name in each language, so a condition chosen in one language means
  // the same in another.
  return boards.map((board) => ({ value: board.names.zh, label: nameIn(board, language) }))
}

/**
 * `change` goes last and replaces whole properties without merging them, which is why a `rhs` in
 * QUICK is written out in full. `heavyVolume` is a new condition on `volumeRatio` with the value
 * 1.5 and the operator that newLeaf gave it.
 */
function describeQuick(
  { id, label, field, change }: (typeof QUICK)[number],
  fields: readonly CatalogField[],
  language: Language,
): QuickCondition {
  // This `known` is a field and hides the map of catalogues. The field named in QUICK has to be
  // among the canvas fields, or newLeaf would be given undefined.
  const known = fields.find((one) => one.id === field)!
  return { id, label: label[language], leaf: { ...newLeaf(id, known), ...change } }
}

/**
 * Has no limit of its own, but it grows only with the distinct labels of the field table.
 */
const knownInitials = new Map<string, string>()

/**
 * Joins the first letter of each syllable in lower case: 持有天数 becomes `cyts`.
 */
function initialsOf(name: string): string {
  let initials = knownInitials.get(name)
  // Compared with undefined, so that an empty result is remembered as well.
  if (initials === undefined) {
    const syllables = pinyin(name, { pattern: 'first', toneType: 'none', type: 'array' })
    initials = syllables.join('').replaceAll(/\s/g, '').toLowerCase()
    knownInitials.set(name, initials)
  }
  return initials
}
