// Requests to draw on the chart, and to take drawings away.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { levels } from '#local-services/operations/agent/answerer/barTopics.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { openingAhead } from '#local-services/operations/agent/answerer/instrumentState.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { tellTrendLine } from '#local-services/operations/agent/answerer/patternTopics.ts'
import { isFarFrom } from '#local-services/operations/agent/answerer/followUps.ts'
import { takeBars, tellBars } from '#local-services/operations/agent/answerer/tellBars.ts'
import { tellMove, tellPrices } from '#local-services/operations/agent/answerer/tellSummary.ts'
import { ABOVE, BELOW } from '#local-services/operations/agent/answerer/prices.ts'
import { anyWord, anyWordOf, holdsAny, keysIn, onlyKeyIn } from '#local-services/operations/agent/answerer/words.ts'
import { shapesOfLevels } from '#local-services/operations/agent/actions/shapesOfLevels.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import { CAN_DRAW, NO_DRAWINGS, OTHER_MARKS, WHICH_DRAWING } from '#local-services/operations/agent/wording/refusals.ts'
import { MAX_SHAPES } from '#packages/core/agent/actions/ChartOp.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import { ALL_VERBS, ANY_ONE, HIDES, LIST, MARK, OTHERS, REST, saysOnly, SHOWS, TOGGLES } from './verbs.ts'
import { namesIndicator } from './alertConditions.ts'
import { AT_LEVEL } from './alertRequests.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { chartBars, spanIn } from './displayRequests.ts'
import * as inRequest from './drawingsInRequest.ts'
import { restyle } from './indicatorRequests.ts'
import { indicatorsNamedIn, PRICES_OF_BARS } from './indicatorsInRequest.ts'
import { lastDrawings, lastLine, LATEST, takeBack } from './lastChange.ts'
import { looksIn } from './looks.ts'
import { withoutQuotations } from './requestIn.ts'
import { moveIn, shiftIn, withPricesInDigits } from '#local-services/operations/agent/answerer/spokenPrices.ts'

const LEVELS = anyWord(
  '关键价位|关键位|支撑|阻力|压力位|压力|高低点|高点|低点|level|levels|key level|key levels|support|supports|resistance|resistances|highs and lows|high and low|節目|支持線|抵抗線|サポート|レジスタンス|주요 가격대|가격대|지지선|저항선|지지|저항',
)

const PRESENT_PRICE =
  /[现最当][在新前]?价|\b(?:current|present|last|latest|market) price\b|\bwhere (?:it|the price) is\b|現在値|今の価格|현재가|지금 가격/i
/** One of the extremes in view. "The highs and lows" are levels. */
const EXTREMES = {
  high: /最高|前高|(?<!高低)高点(?!低)|\b(?:highest|(?:last|latest|recent|previous|prior|swing) high|the high|the top)\b|高値|최고|고점|고가/i,
  low: /最低|前低|(?<!高)低点|\b(?:lowest|(?:last|latest|recent|previous|prior|swing) low|the low|the bottom)\b|安値|최저|저점|저가/i,
}

export const OF_CLOSES =
  /\b(?:highest|lowest) (?:\w+ )?clos|最[高低]的?收盘|收盘价?[的中]?最[高低]|最[高安]の?終値|終値の?最[高安]|(?:최고|최저) ?종가/i

/** What only the drawing tools of the chart make, and lines at a distance: "5% below the price". */
const OTHER_SHAPES =
  /^(?!.*(?:fib|斐波|フィボ|피보)).*\d ?[%％]|写|圈(?!.*区[间間])|标个|注明|图注|星|涂|塗|扩展|延[伸长長]|时间周期|[扇浪]|射线|\d+度|仓位|盈亏|盘前|[亚欧美]盘|注記|書い|書き|丸を|별표|적어|\b(?:write|text|fan|ray|circle|face|star|waves?|extension|arcs?|spiral|position|premarket|box reversal|figure)\b/i
/** "50 above the price", but not "at 2100 above and 1900 below". */
const AT_DISTANCE =
  /\d(?: ?(?:points?|dollars?|yuan))? (?:above|below|over|under)\b|[上下]方\d|\d[元块点]?[上下]方|\d円?下に|보다 ?\d/i
const UNDRAWN_TYPES = ['arrow', 'text', 'channel', 'pitchfork', 'gann', 'verticalLine']
/** "Connect the last two lows" asks for a trend line. */
const CONNECTS = /连(?!续)|\b(?:connect|join|(?:up|down)trend line)\b|結[ぶん]|이어/i
const ZONE = /区域|区间|高亮|\b(?:highlight|shade|range)\b|ゾーン|구간/i
const ON_IT = /\b(?:on|in) it\b|[在给]它|それに|거기에/i
const FIB_LEVEL = /(?<![\d.])0\.(?:236|382|618|786)(?!\d)/
export const addDrawings: RequestHandler = async (answering, asked) => {
  // "A trend line and a fib", but not "a fib, from the low to the high"
  const parts = FROM_TO.test(asked.text) ? [asked.text] : asked.text.split(LIST)
  const kinds = parts.map((part) => inRequest.findDrawingType(part) || (holdsAny(part, LEVELS) ? 'levels' : ''))
  if (kinds.every(Boolean) && new Set(kinds).size > 1) {
    for (const text of parts) {
      answering.startParagraph()
      await addDrawings(answering, { ...asked, text })
    }
    return
  }
  const text = withPricesInDigits(asked.text)
  const request = { ...asked, text }
  const named = FIB_LEVEL.test(text) ? 'fibRetracement' : inRequest.findDrawingType(text)
  const type = CONNECTS.test(text) && !named ? 'trendLine' : named
  // "在230画条线，再往上挪5"
  const shift = shiftIn(text)
  const written = inRequest.linePricesIn(withoutQuotations(text.replace(shift?.words ?? '', ' ')))
  const prices = shift ? written.map(shift.moved) : written
  // "Long position tool, entry 50, stop 48" draws no lines.
  const shape = type === undefined && !holdsAny(text, MARK) ? `${request.before} ${text}` : text
  const isAtDistance = AT_DISTANCE.test(shape) && prices.some((price) => isFarFrom(answering, price))
  // "RSIの70に線を引いて" is about no price, and neither is "set RSI to 9 and draw a line at 75 on it".
  const isOnIndicator =
    prices.length > 0 && (namesIndicator(text) || (ON_IT.test(text) && namesIndicator(asked.before)))
  const isOther = isAtDistance || isOnIndicator || OTHER_SHAPES.test(shape) || UNDRAWN_TYPES.includes(type ?? '')
  if (isOther) return answering.say(CAN_DRAW)
  const namesDays = withoutDates(text) !== text
  const sides = namesDays ? pricesOfDaysIn(answering, text) : keysIn(text, EXTREMES)
  const onDays = type ? await pointsOnDays(answering, text) : []
  if (type === 'fibRetracement' || type === 'trendLine') {
    const isOfView = onDays.length < 2
    // Between which two bars a price or a day lies, nobody can tell.
    if (isOfView && (namesDays || (prices.length > 0 && !FIB_LEVEL.test(text)))) return answering.say(CAN_DRAW)
    if (isOfView && type === 'trendLine' && sides.length < 2) return drawTrendLine(answering, request)
    const extremes = isOfView ? Object.values((await extremesIn(answering)) ?? {}) : onDays
    if (extremes.length < 2) return
    request.details.take('days', 'otherDays', 'time')
    const points = extremes.toSorted((one, other) => one.time.localeCompare(other.time))
    return answering.use('draw_on_chart', { shapes: [{ type, points }] })
  }
  if (type === 'rectangle' && prices.length !== 2) return answering.say(CAN_DRAW)
  const points = prices.map((price) => ({ price }))
  if (type === 'rectangle' || (prices.length === 2 && ZONE.test(text)))
    return answering.use('draw_on_chart', { shapes: [{ type: 'rectangle', points }] })
  if (prices.length > 0) return drawLines(answering, request, prices)
  if (PRESENT_PRICE.test(text)) {
    const { markets } = answering.reading
    const instrument = answering.instrument()!
    if (openingAhead(instrument, markets) !== undefined) return tellUnreadable(answering, instrument)
    const { last } = markets.quoteIn(instrument, answering.reading.request.context!.adjustment)
    return drawLines(answering, request, [last])
  }
  if (sides.length > 0) return markPrices(answering, request, sides)
  return holdsAny(text, LEVELS) ? markLevels(answering, request) : answering.say(CAN_DRAW)
}

const MOVES = /\b(?:move|shift|raise|lower|drag)\b|[移挪拖]|動か|移動|옮/i

/** "Move the horizontal line to 2080", "make my trend lines red". Of several lines, the price tells which: "the one at 1950". */
export const changeDrawing: RequestHandler = async (answering, request) => {
  const { text, details } = request
  const isRestyled = looksIn(text).length > 0 && !MOVES.test(text)
  const move = isRestyled ? undefined : moveIn(text)
  const named = inRequest.findDrawingType(text)
  const [lastId] = (named === undefined && lastDrawings(answering, text)?.ids) || []
  if ((named === undefined && !lastId) || !move) return restyle(answering, request)
  const [from] = inRequest.linePricesIn(text.replace(move.words, ' '))
  const last = lastLine(answering)
  if (last && !lastId && !holdsAny(text, inRequest.OWN) && (from === undefined || inRequest.isNear(last.price, from))) {
    await answering.use('erase_chart_drawings', { ids: [last.id] })
    return drawLines(answering, request, [move.moved(last.price)])
  }
  const line = named && named !== 'horizontalLine' ? undefined : inRequest.lineAt(answering, from, lastId)
  if (!line || inRequest.ONE_OF_THEM.test(text.slice(0, text.indexOf(move.words)))) return answering.say(WHICH_DRAWING)
  const price = move.moved(line.points[0]!.price)
  // "Edit the line at 2000" doesn't say what is to change.
  if (price === line.points[0]!.price) return answering.say(WHICH_DRAWING)
  const instrument = answering.instrument()
  const patch = { ...details.takeLook(), price: instrument ? quotedPrice(instrument, price) : price }
  await answering.use('edit_member_drawings', { op: 'update', ids: [line.id], patch })
}

/** What stands around the drawings that a request means, and makes none of them out. */
const AROUND = [
  ...ALL_VERBS,
  inRequest.OWN,
  inRequest.AGENTS,
  OTHERS,
  ...[HIDES, SHOWS, TOGGLES].map((words) => RegExp(words, 'gi')),
  anyWordOf({
    'zh-CN':
      '只|截图前|截图|等下|等会|复盘时|开会前|乱七八糟的?|打的|散了|干掉|拿掉|抹掉|抹了|抹|重来|用完|回撤|扔|隐藏|藏|掉|关掉|关|停|清除|清理|清空|清|删|擦|撤|画|写|图层|层|可见|可见性|小眼睛|眼睛|刚才|刚刚|刚|重新|东西|手|着|放|亮|叫|调|秀|点|回档',
    en: 'messy|cluttered|only|just for|for a|for the|screenshots?|first|declutter|no more|bin|del|get shot|off|unhide|what|whatever|everything|anything|stuff|into view|view|eye|erase|hidden|wipe|rid|clean|drop|rm|layer|visibility|switch|turn|make|made|drew|drawn|just',
    ja: 'ごちゃごちゃした|邪魔な|余計な|いらない|処分|オフ|クリア|引いた|描いた|消す|消し|さっき|切り替え|非|隠し|隠す|再',
    ko: '지저분한|치워|초기화|정리|싹|꺼|그은|그린|그려둔|방금|아까|놔|봐|기|숨겨|숨기|빼',
  }),
]
/** "This line", "the trend line". */
const ONE =
  /\b(?:this|that|the|my)(?: [a-z]+)? (?:line|trendline|drawing(?! layer)|box|rectangle|arrow|note|text|channel)\b|[这那][条根个]|选中|(?:この|その)(?!..全)|(?:이|그) (?:선|박스|화살표|드로잉)/i

const JUST_DRAWN = /刚(?!.*[都全])|さっき(?!.*(?:全|すべて))|방금(?!.*(?:다|모두|전부) )/
const HIDDEN_ONES = /\bhidden\b|隐藏的|非表示の|숨긴|숨겨진/i
const OLD =
  /\b(?:old|older|previous|earlier|existing)(?: ones?)?\b|(?:旧|以前|之前|原来|原先|原有)的?|古い|前の|以前の|元の|이전|오래된|기존|예전/i

/** Deletes, hides or shows them, one type after the other: "Delete my trend lines and rectangles". */
export const changeDrawings: RequestHandler = async (answering, request) => {
  const parts = request.text.split(LIST).filter((part) => /\p{L}/u.test(part))
  const types = parts.map(inRequest.findDrawingType)
  if (new Set(types).size < 2 || types.includes(undefined)) return changeAlike(answering, request)
  // "My rectangles and lines" are all that the user has drawn.
  const all = parts.find((part, index) => types[index] === '' && !inRequest.areAgentsDrawings(part))
  for (const text of all ? [all] : parts) {
    await changeAlike(answering, { ...request, text })
    if (answering.reading.request.userDrawings?.total === 0) return
  }
}

/** "Get the lines out of sight" deletes nothing. */
const changeAlike: RequestHandler = async (answering, request) => {
  const { spared, isForAll, before } = request
  // "Mark support and delete the old marks": all that were there.
  const text = holdsAny(before, MARK) ? request.text.replace(OLD, ' lines ') : request.text
  const { indicators, userDrawings } = answering.reading.request
  const areSeen = userDrawings?.drawings.some(({ visible }) => visible !== false)
  const change = request.change === 'toggle' ? (areSeen ? 'hide' : 'show') : request.change
  if (change === undefined) return false
  const type = inRequest.findDrawingType(text) ?? (isForAll || holdsAny(text, inRequest.AGENTS) ? '' : undefined)
  const edited = lastDrawings(answering, text)
  if (type === undefined && !edited) {
    const isLast = !REST.test(text) && saysOnly(text, LATEST, ...AROUND)
    return isLast ? takeBack(answering, request) : answering.say(WHICH_DRAWING)
  }
  const isRemoval = change === 'remove'
  const isSome = HIDDEN_ONES.test(text) || (JUST_DRAWN.test(text) && !lastLine(answering))
  if ((isRemoval && isSome) || [inRequest.ONE_OF_THEM, ANY_ONE].some((words) => words.test(text)))
    return answering.say(WHICH_DRAWING)
  const how = isRemoval ? { op: 'remove' as const } : { op: 'update' as const, patch: { visible: change === 'show' } }
  const edit = (which: Partial<NonNullable<typeof edited>>) =>
    answering.use('edit_member_drawings', { ...how, ...which })
  if (type === undefined) return edit(edited!)
  const [price, ...others] = inRequest.linePricesIn(text)
  if (price !== undefined) {
    // "Delete the lines above 2000" doesn't mean the one at 2000.
    const isThat = others.length === 0 && !holdsAny(text, ABOVE, BELOW) && inRequest.isDrawingOf(type, 'horizontalLine')
    const line = isThat ? inRequest.lineAt(answering, price) : undefined
    return line ? edit({ ids: [line.id] }) : answering.say(WHICH_DRAWING)
  }
  const areAgents = inRequest.areAgentsDrawings(text)
  const isOfPanel = areAgents && isRemoval && indicatorsNamedIn(text, indicators).length > 0
  // "The lines of last month" and "those on the weekly chart" are some of them, and nobody could tell which.
  if (!isOfPanel && !saysOnly(text, ...inRequest.wordsFor(type), ...AROUND)) return answering.say(WHICH_DRAWING)
  const { drawingTypes: sparedTypes, areAgentsMarks } = spared
  // "Hide the others" beside something that is to stay, which may be any of them.
  if (REST.test(text) && sparedTypes.length === 0 && !areAgentsMarks) return answering.say(WHICH_DRAWING)
  const { drawings: known = [], total = 0 } = userDrawings ?? {}
  const drawings = known.filter((one) => inRequest.isDrawingOf(type, one.type))
  const editUsers = async () => {
    // Only those of the question's own chart are known.
    if (!userDrawings || (drawings.length > 1 && ONE.test(text))) return answering.say(WHICH_DRAWING)
    if (total === 0 && !spared.isAny) return answering.say(NO_DRAWINGS)
    const except = [...new Set(sparedTypes.flatMap(inRequest.typesNamed))]
    if (type === '') return total > 0 ? edit({ all: true, ...(except.length > 0 && { except }) }) : undefined
    if (total === known.length) return drawings.length > 0 ? edit({ ids: drawings.map(({ id }) => id) }) : undefined
    // Older drawings didn't travel with the question. The page finds those of a type.
    for (const own of inRequest.typesNamed(type)) await edit({ type: own })
  }
  if (!areAgents && (type !== '' || holdsAny(text, inRequest.OWN) || !isRemoval)) return editUsers()
  const proposedBefore = answering.proposals.length
  const areAll = !areAgents && (holdsAny(text, OTHERS) || sparedTypes.length > 0)
  if (areAll && total > 0) await editUsers()
  // One operation erases only so many.
  let left = change === 'show' || areAgentsMarks ? 0 : 1
  while (left > 0) left = (await answering.use('erase_chart_drawings', {}))?.left ?? 0
  const isChanged = answering.proposals.length > proposedBefore
  // "Delete the lines" means those of the user when the agent has drawn none.
  if (!areAgents && !isChanged && (total > 0 || !userDrawings)) return editUsers()
  const areOthers = areAgents || !userDrawings
  if (isOfPanel || (!isChanged && (areOthers || !spared.isAny))) answering.say(areOthers ? OTHER_MARKS : NO_DRAWINGS)
}

const FROM_TO = /^(.*?(?:从|\bfrom\b).+?)(?:[到至]|\bto\b)(.+)$|^(.+?)(?:から|부터)(.+)$/iu
const YEAR_MS = 365 * DAY_MS
const EXTREME_OF_MONTH =
  /(?:the )?\b(january|february|march|april|june|july|august|september|october|november|december) (high|low)/i

/** Where a line begins and ends: "from the June low to the September high". */
async function pointsOnDays(answering: Answering, text: string): Promise<Extreme[]> {
  const ends = FROM_TO.exec(text)?.slice(1).filter(Boolean) ?? []
  const named = ends.flatMap((written) => {
    const end = written.replace(EXTREME_OF_MONTH, '$2 in $1')
    const side = onlyKeyIn(end, { high: PRICES_OF_BARS.high, low: PRICES_OF_BARS.low })
    const span = side && spanIn(answering, end)
    return span ? { side, fromMs: Date.parse(span.from), toMs: Date.parse(span.to) - 1 } : []
  })
  // In April, "from the June low to the March high" begins in the year before.
  const isYearBefore = named.length === 2 && named[0]!.fromMs > named[1]!.fromMs
  const points: Extreme[] = []
  for (const [index, { side, fromMs, toMs }] of named.entries()) {
    const back = isYearBefore && index === 0 ? YEAR_MS : 0
    const extremes = await extremesIn(answering, { fromMs: fromMs - back, toMs: toMs - back })
    if (extremes) points.push(extremes[side])
  }
  return points
}

type PriceOfDays = keyof typeof PRICES_OF_BARS

function pricesOfDaysIn(answering: Answering, question: string): PriceOfDays[] {
  const named = keysIn(question, PRICES_OF_BARS)
  if (named.length > 0 || !holdsAny(question, LEVELS)) return named
  // The report knows the levels of today alone.
  if (!answering.details.daysOf(answering.instrument()!)?.areOver) return []
  const level = onlyKeyIn(question, AT_LEVEL)
  return level ? [level === 'support' ? 'low' : 'high'] : ['high', 'low']
}

/** "Mark yesterday's high". */
async function markPrices(answering: Answering, request: ClauseRequest, prices: PriceOfDays[]): Promise<void> {
  const summary = await tellBars(answering, takeBars(answering, undefined), [tellMove, tellPrices])
  if (!summary) return
  // The highest close is another price than the high.
  const closes = OF_CLOSES.test(request.text) ? summary.bars.map(({ close }) => close) : []
  const extremes: Partial<Record<PriceOfDays, number>> = { high: Math.max(...closes), low: Math.min(...closes) }
  const found = prices.flatMap((price) => (closes.length > 0 ? extremes : summary)[price] ?? [])
  await drawLines(answering, request, found, { areDashed: true })
}

async function drawLines(
  answering: Answering,
  { text, details, labels }: ClauseRequest,
  prices: readonly number[],
  { areDashed = false } = {},
): Promise<void> {
  const tone = onlyKeyIn(text, AT_LEVEL)
  const { lineStyle } = details.takeLook((look) => look.lineStyle?.startsWith('d') ?? false)
  const line = { type: 'horizontalLine' as const, tone, dashed: areDashed || lineStyle !== undefined }
  // "Lines at 1900 and 2100, call them Stop and Target"
  const listed = prices.length > 1 ? labels.flatMap((label) => label.split(LIST)) : []
  const names = listed.length === prices.length ? listed : labels
  const shapes = prices.map((price, index) => {
    const label = names[index]?.trim() ?? names.at(-1)
    return { ...line, points: [{ price }], ...(label && { text: answering.asWritten(label) }) }
  })
  for (const some of inChunks(shapes, MAX_SHAPES)) await answering.use('draw_on_chart', { shapes: some })
}

type Extreme = { time: string; price: number }

/** Of the bars that the chart shows, or of some days. */
async function extremesIn(answering: Answering, range?: { fromMs: number; toMs: number }) {
  const { visibleFromMs: fromMs, visibleToMs: toMs } = answering.reading.request.context!
  const { bars } = await chartBars(answering, range ?? { fromMs, toMs })
  if (bars.length < 2) {
    tellUnreadable(answering, answering.instrument())
    return undefined
  }
  const highest = bars.reduce((best, bar) => (bar.high > best.high ? bar : best))
  const lowest = bars.reduce((best, bar) => (bar.low < best.low ? bar : best))
  const timeOf = ({ startMs }: { startMs: number }) => new Date(startMs).toISOString()
  return { high: { time: timeOf(highest), price: highest.high }, low: { time: timeOf(lowest), price: lowest.low } }
}

/** "The uptrend line", "a line along the lows". */
const UNDER_PRICES = /上[升涨]|低|\b(?:up\s?trend|rising|ascending|lows?|bottoms?)\b|安値|底|상승|저점/i
const OVER_PRICES = /下[降跌]|高|\b(?:down\s?trend|falling|descending|highs?|tops?)\b|하락|고점/i

/** A line that runs the other way than the one that was asked for is only told. */
async function drawTrendLine(answering: Answering, { text: asked }: ClauseRequest): Promise<void> {
  const { line } = (await tellTrendLine(answering)) ?? {}
  const [isUnder, isOver] = [UNDER_PRICES.test(asked), OVER_PRICES.test(asked)]
  if (!line || (isUnder !== isOver && isUnder !== (line.direction === 'rising'))) return
  const tone = line.direction === 'rising' ? 'support' : 'resistance'
  const text = term('trendLine', answering.reading.language)
  await answering.use('draw_on_chart', { shapes: [{ type: 'ray', points: [line.from, line.to], tone, text }] })
}

const NEAREST = /最近的?(?=[支压阻])|\b(?:nearest|closest|next)\b|一番近い|가장 가까운/i

/** The levels are told as well, unless the answer has some already: a line without its reason says little. */
async function markLevels(answering: Answering, { text }: ClauseRequest): Promise<void> {
  if (answering.levels().length === 0) await levels.answer(answering, undefined)
  const side = onlyKeyIn(text, AT_LEVEL)
  const ofSide = answering.levels().filter(({ kind }) => !side || kind === side)
  const meant = side && NEAREST.test(text) ? ofSide.slice(0, 1) : ofSide
  if (meant.length > 0) await answering.use('draw_on_chart', { shapes: shapesOfLevels(meant) })
}
