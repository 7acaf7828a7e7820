// Which indicators a request opens, closes or sets, and to which periods.
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { ADD, MARK, REMOVE } from './chartVerbs.ts'
import { AVERAGE_DAYS, takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { holdsAny, holdsWord } from '#local-services/operations/agent/answerer/words.ts'

const CLAUSE_END = /[,，、;；。]|\b(?:and|then)\b|然后|然後|并|並|再/i

interface IndicatorRequest {
  op: 'open' | 'close'
  indicatorId: string
  params?: Record<string, number | number[]>
}

/** In "Remove MACD and add RSI" each half has its own verb. A half without one goes with the verb before it. */
export function indicatorChanges(
  question: string,
  op: 'open' | 'close',
  indicators: AgentIndicators | undefined,
): IndicatorRequest[] {
  const hasBoth = holdsAny(question, REMOVE) && opensSomething(question)
  let current = op
  return (hasBoth ? question.split(CLAUSE_END) : [question]).flatMap((clause): IndicatorRequest[] => {
    if (holdsAny(clause, REMOVE)) current = 'close'
    else if (opensSomething(clause)) current = 'open'
    const own = current
    // "MA20" and "20日线" are the average over 20 bars.
    const spelt = clause.replaceAll(/([a-z])(\d)/gi, '$1 $2').replaceAll(/(\d\s*[日天])([线線])/g, '$1均$2')
    const named = findIndicators(clause, indicators)
    const found = named.length > 0 ? named : findIndicators(spelt, indicators)
    const fewer = own === 'close' && found.length === 1 ? periodsWithout(clause, found[0]!, indicators) : undefined
    if (fewer) return [{ op: 'open', indicatorId: found[0]!, params: { periods: fewer } }]
    if (own === 'close')
      return found.flatMap((id) => shownAs(id, indicators)).map((indicatorId) => ({ op: own, indicatorId }))
    const params = found.length === 1 ? paramsIn(clause, found[0]!, indicators) : undefined
    // "Make the average longer" names no change that could be made.
    if (!params && !opensSomething(question)) return []
    return found.map((indicatorId) => ({ op: own, indicatorId, ...(params && { params }) }))
  })
}

/** "Add MACD", "draw the 20-day average". */
function opensSomething(text: string): boolean {
  return holdsAny(text, ADD) || holdsAny(text, MARK)
}

/** "The 20-day average", "RSI(21)", "a period of 21". */
const PERIOD =
  /(\d{1,3})[\s-]*(?:日|天|周期|週期|根|day|days|period|bar|bars|일)?[\s-]*(?:simple |exponential )?(?:均|移动平均|移動平均|moving average|average|이동평균|[a-z]{2,5}\b|[线線])|(?:period|length|周期|週期|参数|參數|期間|기간)\D{0,8}(\d{1,3})|[a-z]{2,8}\s?\(?(\d{1,3})\)?(?!\d)|(?:to|成|为|為|到)\s*(\d{1,3})\b/i

/** Between "the 20-day average" and the "30 days" that take its place, or before all periods that there are to be. */
const BECOMES = /\bto\b|改[成为為到]|[设設][成为為]|[设設]置[为為]|[调調][成到为為]/i
/** "RSI overbought at 70" is no period. */
const OTHER_PARAMETER = /超[买買]|超[卖賣]|overbought|oversold|買われ|売られ|과매/i

/** What the text says of an indicator's period. One of several averages joins those that the chart has. */
function paramsIn(
  clause: string,
  id: string,
  { active = [] }: Partial<AgentIndicators> = {},
): IndicatorRequest['params'] {
  const { defaultParams = {} } = getIndicatorMeta(id) ?? {}
  const { rest } = takeTimeframe(clause.replaceAll(AVERAGE_DAYS, (text) => text.replace(/[日周週天]/, ' ')))
  const period = Number(PERIOD.exec(rest)?.slice(1).find(Boolean))
  if (!period || OTHER_PARAMETER.test(clause)) return undefined
  if ('periods' in defaultParams) {
    const shown = active.find((entry) => entry.id === id)?.params['periods']
    const numbersIn = (text: string) => (text.match(/\d+/g) ?? []).map(Number)
    const [before = '', after = ''] = rest.split(BECOMES, 2)
    const [replaced, next] = [numbersIn(before), numbersIn(after)]
    const isChange = next.length > 0
    const kept = Array.isArray(shown) && (!isChange || replaced.length > 0) ? shown : []
    const left = isChange ? kept.filter((shownPeriod) => !replaced.includes(shownPeriod)) : kept
    return { periods: [...new Set([...left, ...(isChange ? next : replaced)])].toSorted((a, b) => a - b) }
  }
  return 'period' in defaultParams ? { period } : undefined
}

/** What is left of several averages when the text takes some of them away. Undefined when it means all. */
function periodsWithout(
  clause: string,
  id: string,
  { active = [] }: Partial<AgentIndicators> = {},
): number[] | undefined {
  const shown = active.find((entry) => entry.id === id)?.params['periods']
  const named = (clause.match(/\d+/g) ?? []).map(Number)
  const left = Array.isArray(shown) ? shown.filter((period) => !named.includes(period)) : []
  return Array.isArray(shown) && left.length > 0 && left.length < shown.length ? left : undefined
}

/** "Remove the moving average" means all that the chart has. */
function shownAs(id: string, { active = [] }: Partial<AgentIndicators> = {}): string[] {
  const shown = active.filter((entry) => entry.id === id)
  return shown.length > 1 ? shown.map(({ instanceId }) => instanceId) : [id]
}

/** The names by which those on the chart can be changed. */
export function findActiveIndicators(text: string, indicators: AgentIndicators | undefined): string[] {
  const isShown = (id: string) => indicators?.active.some((entry) => entry.id === id)
  return findIndicators(text, indicators)
    .filter(isShown)
    .flatMap((id) => shownAs(id, indicators))
}

/** Many names end in these, and alone they mean the plain one. */
const PLAIN_AVERAGE = [
  '均线',
  '均線',
  '移动平均',
  '移動平均',
  'moving average',
  'moving averages',
  'average',
  'averages',
  '이평선',
  '이동평균',
].map((spelling) => ({ id: 'MA', spelling }))

/** Each word belongs to the indicator with the longest name that has it, and among equals to the first. */
export function findIndicators(question: string, indicators: AgentIndicators | undefined): string[] {
  const available = indicators?.available ?? []
  const plain = available.some(({ id }) => id === 'MA') ? PLAIN_AVERAGE : []
  const others = available.flatMap(({ id, name, aliases = [] }) =>
    [id, name, ...aliases]
      // "BOLL 布林带" is called by either part.
      .flatMap((spelling) => [spelling, ...(spelling.match(CHINESE) ?? [])])
      .map((spelling) => ({ id, spelling: spelling.toLowerCase() })),
  )
  let text = question.toLowerCase()
  const found = new Set<string>()
  for (const { id, spelling } of [...plain, ...others].toSorted((a, b) => b.spelling.length - a.spelling.length)) {
    if (spelling === '' || !holdsWord(text, spelling)) continue
    found.add(id)
    text = text.replaceAll(spelling, ' ')
  }
  return [...found]
}
const CHINESE = /\p{Script=Han}{2,}/gu
