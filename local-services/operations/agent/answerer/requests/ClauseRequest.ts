import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { QuestionDetails } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { indicatorsNamedIn, withoutParameterNames } from './indicatorsInRequest.ts'
import { withIndicatorNames } from '#local-services/operations/agent/answerer/spokenIndicatorNames.ts'
import { listedInstrumentsIn } from './instrumentsInRequest.ts'
import { looksIn, withoutLooks, type Look } from './looks.ts'
import { HIDES, type Change } from './verbs.ts'
import { withoutAnalyses } from './chartChoicesInRequest.ts'

/** One thing that a question asks for. */
export interface ClauseRequest {
  /** The words of the question for what it is about. They need no verb: "不要KDJ" comes as "KDJ", which is to be removed. */
  text: string
  /** What is to be done with things that are there. */
  change: Change | undefined
  /** All things of its kind are meant, though the text names none: "只留RSI". */
  isForAll: boolean
  /** What the text says beside its verb. What no handler takes is named below the answer. */
  details: RequestDetails
  /** Whether it says which chart it is about. The answer is turned to that one already. */
  namesChart: boolean
  /** The clause before, for a request that says "it". */
  before: string
  /** What the question wants to stay as it is. The workspace comes without it, so that "all" means the others. */
  spared: Spared
  /** What the lines that are to be drawn are called. The text comes without these names. */
  labels: readonly string[]
}

export interface Spared {
  /** The ids by which the page knows them, or their types. */
  indicators: readonly string[]
  /** Of averages that share an indicator, those that are to stay when all others go. */
  averages: readonly { indicatorId: string; params: { periods: number[] } }[]
  /** As `findDrawingType` names them. */
  drawingTypes: readonly string[]
  areAgentsMarks: boolean
  hasAlert: (alert: { symbol: string; price: number; condition: Record<string, unknown> }) => boolean
  /** It names an instrument or a price whose alerts are to stay. */
  namesAlert: boolean
  /** It was said that something is to stay, whatever that is. */
  isAny: boolean
  /** Of "but keep the last one", nobody could tell what is left, and more would go than was asked. */
  isUnclear: boolean
  /** "Hide the averages, keep one" doesn't say which, even where the averages are clear. */
  leavesSome: boolean
}

/**
 * Carries out the requests of one kind. Returns false when the text lacks what such a request has to name. Nothing has been
 * proposed or written then, and the next likely kind is tried.
 */
export type RequestHandler = (answering: Answering, request: ClauseRequest) => Promise<boolean | void | object>

/**
 * What a request says beside its verb: how a line is to look, the days, and what it names. A handler takes from here what it
 * deals with. Whatever is left is named below the answer, or a color or a span would be dropped in silence.
 */
export class RequestDetails extends QuestionDetails {
  private readonly looks: ReturnType<typeof looksIn>
  private readonly taken = new Set<string>()

  constructor(
    private text: string,
    private readonly answering: Answering,
  ) {
    super(text, answering.reading.markets)
    this.looks = looksIn(text)
  }

  /** The last one of each sort counts: "把红色那条换成橙色", "从实线改成虚线". */
  takeLook(isPossible: (look: Look) => boolean = () => true): Look {
    const taken = this.looks.filter(({ look }) => isPossible(look))
    for (const { word } of taken) this.taken.add(word)
    return Object.assign({}, ...taken.map(({ look }) => look)) as Look
  }

  get looksLeft(): string[] {
    return this.looks.flatMap(({ word }) => (this.taken.has(word) ? [] : word))
  }

  /** These words name nothing here: "star it" isn't about the index STAR 50. */
  passOver(words: RegExp | string): void {
    this.text = this.text.replace(words, ' ')
  }

  /** Of indicators and instruments, `done` tells which ones the request has come to: it holds its changes and its answer. */
  leftOutBeside(done: string): string[] {
    const { answering, text } = this
    const { indicators } = answering.reading.request
    // In other requests, such words may mean a type of chart, an analysis or a timeframe.
    const about = done.includes('"kind":"indicator"') ? withoutParameterNames(withIndicatorNames(text)) : ''
    const others = indicatorsNamedIn(about, indicators).filter((id) => !done.includes(id))
    const instruments = listedInstrumentsIn(answering, withoutAnalyses(withoutLooks(text))).flatMap((id) => {
      const { displaySymbol = '' } = answering.instrument(id) ?? {}
      const isKnown = done.includes(id) || done.includes(displaySymbol) || isOnChart(answering, id)
      return isKnown ? [] : displaySymbol
    })
    // Only alerts, replays and what is in view end by themselves.
    const [end] = ENDS_BY_ITSELF.test(done)
      ? []
      : (HIDES.test(text) && HIDDEN_FOR.exec(text)) || UNTIL.exec(text) || LATER.exec(text) || []
    const times = end ? [end.trim()] : this.timesLeft
    return [...new Set([...this.withoutRoom, ...this.looksLeft, ...times, ...others, ...instruments])]
  }
}

const ENDS_BY_ITSELF = /zoom_range|scroll_to|alertProposal|"replay"/
export const UNTIL =
  /\b(?:until|till)\b[^,.]*|\bfor (?:today|tonight|now only)(?: only)?\b|\b(?:today only|overnight|tonight)\b|(?:直?到|等到)(?:今[天晚]|明|后天|[下本]周|周[一二三四五六日天末](?!线)|收盘|开盘|月底)[^，。]*|[^，。]{1,8}前(?=[先都也]*(?:别|不要|不用))|今[天晚日]は?(?=[先都也]*(?:别|不要|不用)|通知しない)|(?<=\bme )(?:today|tonight)\b|오늘은?(?= 알림)|[^、。\sをはにも]+まで|(?<!\S)(?!\d[\d,.]*[원만]?까지)\S+까지/i
/** Every change is made at once. */
const LATER =
  /\btomorrow\b(?!['’]s)|\b(?:every|each) (?:day|morning|evening|night|week|month)\b|\bin (?:an?|half an|\d+) (?:minutes?|hours?)\b|\bat \d{1,2}(?::\d\d)? ?[ap]m\b|明天(?!的)|每天(?!的)|\d+(?:分钟|小时)后|明日(?!の)|毎[日朝晩](?!の)|\d+(?:分|時間)後|내일(?! ?의)|매일|\d+(?:분|시간) ?[뒤후]/i
const HIDDEN_FOR =
  /\bfor (?:an?|half an?|\d+|the next|the rest of the)(?: \w+)? ?(?:minutes?|hours?|days?|weeks?|day|week)\b|\d+个?(?:分钟|小时|天)/i

export function isOnChart({ reading: { request } }: Answering, id: string): boolean {
  return [request.context, ...(request.layout?.panes ?? [])].some((chart) => chart?.instrumentId === id)
}
