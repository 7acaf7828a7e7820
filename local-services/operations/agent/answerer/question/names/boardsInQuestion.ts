// Which industries and concepts a question names.
import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import { type Board, type BoardMarket, boardsOf } from '#local-services/market/catalogue/boards.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { namesInQuestion } from './namesInQuestion.ts'

/** What stands before the word for a board or its stocks, unless it asks which one. */
const NAMED_BOARD =
  /([\p{Script=Han}]{2,6}?)(?:(?:板块|概念|行业|产业|类股)(?=股|.{0,40}(?:怎么样|如何|走势|表现|涨|跌|强|弱|有哪些|有什么))|股(?=有哪些|有什么|怎么样|如何|走势|表现|[涨跌]))/gu
/** "How are lithium stocks doing?", "which companies are in the liquor industry", "은행주 어때?" */
const NAMED_STOCKS = [
  /(?:^\W*|\b(?:are|is|did|do|have|about|which|list|name|in|of|and|or) )(?:(?:the|any|some) )?([a-z-]+(?: [a-z-]+)?) (?:stocks|shares|companies|sector|industry)\b/giu,
  /(?<![\p{Script=Katakana}\p{Script=Han}ー])([\p{Script=Katakana}ー]{2,10}|\p{Script=Han}{2,4})(?:株|セクター|業種)(?=[はがのも]|って)/gu,
  /(?<![\p{L}\d])(\d?\p{Script=Hangul}{2,6}?)(?:주(?=[는은가도]? )| ?(?:업종|관련주))/gu,
]
/** "Which bank stocks" names a board, "the strongest stocks" none. */
const NO_BOARD_NAME =
  /\b(?:which|what|why|how|many|much|every|each|all|any|some|other|more|most|few|the|an?|this|that|these|those|its?|my|your|our|their|his|whole|top|bottom|leading|lagging|single|one|same|rising|falling|winning|losing|gaining|moving|hot|good|bad|strong|weak|up|down|today|first|next|new|old|chinese|china|hong|kong|hk|us|american|korean|japanese|asian|mainland|individual|similar|growth|value|large|small|cap|concept|stocks|bonds|markets?|and|or|not|is|are|was|in|of|by|for|me|did|do|with|to|on|at|from|has|have|\w+est|best|worst)\b|^(?:어떤|어느|관련|무슨|오늘|이번|지난|주도|급등|급락|상승|하락|관심|테마|대장|종목|꼴찌|日本|中国|米国|香港|大型|小型|中小|個別|保有|主力|上昇|下落|今日|昨日|関連|テーマ|グロース|バリュー)|[는은른진운한된고나]$/iu
const ASKS_WHICH = /\b(?:it|they)\b|[这那我它哪什相全今昨各所最热强弱大个的和与些领跌涨看下]|比较|比較|资金|資金/
/** "银行、白酒、医药四个板块", "banks, liquor and pharma sectors" and "how are banks and food doing", up to the end of the list. */
const LISTED_BOARDS =
  /^(.*?)(?:的?这?[两三四五六七八几\d]个|の\d*)?\s*(?:板块|概念|行业|产业|类股|業種|セクター|업종|섹터|\b(?:sectors|industries|doing|performing)\b)/iu
/**
 * What people call boards beside the halves of their names, such as 煤炭 and "food". Companies have these in theirs, so they
 * count only beside a word for stocks.
 */
const SHORT_NAMES: ReadonlyMap<string, string> = new Map([
  ['地产', '房地产'],
  ['稀土', '稀土永磁'],
  ['家电', '家用电器'],
  ['car', '汽车'],
  ['cars', '汽车'],
  ['chips', '半导体'],
  ['石炭', '煤炭石油'],
  ['医薬品', '医药生物'],
  ['solar', '光伏'],
  ['rare earth', '稀土永磁'],
  ['제약', '医药生物'],
  ['식품', '食品饮料'],
  ['방산', '国防军工'],
  ['화학', '基础化工'],
  ['로봇', '机器人'],
])
const LIST_JOINT = /[、和与跟及と]|,\s+(?:and\s+)?|\s(?:and|or|with|vs\.?)\s|[와과]\s/iu
const AROUND_LIST =
  /^(?:.*\b(?:are|is|do|did|of|compare|about|show|me)\b(?: the)?|对比|比较|看看|看一下|看下)\s*|\s*(?:怎么|如何|哪|谁|表现|走势|[涨跌比呢？?は]).*$/giu
/** "銀行株と食品株", "bank and liquor stocks" */
const ITS_STOCKS = /(?:类?股|株|\s(?:stocks|shares|companies|sector|industry))$/iu
const BOARD_NAME = /^(?:\p{Script=Han}{2,6}|[\p{L}-]{2,20}(?: [\p{L}-]{2,20})?)$/u

/** What people call boards beside their names. */
const SPOKEN_BOARDS: readonly [RegExp, string][] = [
  [/(?<![a-z])ai(?![a-z])(?! etf)/g, '人工智能'],
  [/(?<![a-z])evs?(?![a-z/])/g, '新能源车'],
  [/芯片|\bsemis\b|\bchip(?= (?:stocks|shares|companies|makers|names|sector|industry)\b)|반도체/g, '半导体'],
  [/\bdefence\b/g, '国防军工'],
  [/\bhealthcare\b/g, '医药生物'],
  [/\b(?:coal|oil)(?= (?:stocks|shares|companies|sector|industry)\b)/g, '煤炭石油'],
  [/\bproperty(?= (?:stocks|shares|companies|sector|industry)\b)|不动[产産]|(?<![가-힣])부동산/g, '房地产'],
  [/(?<![가-힣])은행(?=[주업과, ])/g, '银行'],
  [/自动车|车企|(?<![가-힣])자동차(?=주|업| )/g, '汽车'],
]

/** "Bank stocks" are those of "Banks". */
export const singularOf = (name: string) => name.replace(/(?<=\w{3})s$/, '')

/** The boards that a question is about, and the names of those that there are none of. */
export function boardsMeant(question: string, market: BoardMarket): { named: Board[]; missing: string[] } {
  const written = boardsIn(question, market)
  // The figures of other boards would pass for an answer about the one that was meant.
  const ofStocks =
    written.length > 0
      ? boardsOfStocks(withBoardNames(question), NAMED_STOCKS).filter((name) => boardsIn(name, market).length === 0)
      : boardsOfStocks(question, [NAMED_BOARD, ...NAMED_STOCKS])
  const listed = unknownBoardsIn(question, market).map((name) => name.replace(ITS_STOCKS, ''))
  const besides = [...listed, ...ofStocks]
  const others = [...new Set(besides)].map((name) => ({ name, boards: boardsCalled(name, market) }))
  return {
    named: [...new Set([...written, ...others.flatMap(({ boards }) => boards)])],
    missing: others.filter(({ boards }) => boards.length === 0).map(({ name }) => name),
  }
}

function boardsCalled(name: string, market: BoardMarket): Board[] {
  const byHalf = boardsOf(market, 'industry').filter(({ names: { zh, en } }) => {
    return [zh.slice(0, 2), zh.slice(2), ...en.toLowerCase().split(' and ')].includes(name.toLowerCase())
  })
  return byHalf.length > 0 ? byHalf : boardsIn(SHORT_NAMES.get(name) ?? '', market)
}

/** What a question lists beside boards, or calls one, and what is none. */
function unknownBoardsIn(question: string, market: BoardMarket): string[] {
  const text = withoutDates(question)
  const named = Array.from(text.matchAll(NAMED_BOARD), ([, name]) => name!.replace(/^[和与跟及]/, ''))
  // Without the word for a board, "banks, and why" would name another one: only what stands between two boards counts.
  const places = boardsIn(text, market).flatMap((board) =>
    writtenNamesOf(board).map((name) => text.toLowerCase().indexOf(singularOf(name).toLowerCase())),
  )
  const between = text.slice(Math.min(...places.filter((place) => place >= 0)), Math.max(0, ...places))
  const [, list = /\p{Script=Han}|^\W*(?:compare|how (?:are|is|were|did))\b/iu.test(text) ? text : between] =
    LISTED_BOARDS.exec(text) ?? []
  const items = list.split(LIST_JOINT)
  return (
    items.length > 1 ? items.map((item) => item.replaceAll(AROUND_LIST, '').trim().replace(/^the /i, '')) : named
  ).filter(
    (name) =>
      BOARD_NAME.test(name) &&
      !NO_BOARD_NAME.test(name) &&
      !ASKS_WHICH.test(name) &&
      boardsIn(name, market).length === 0,
  )
}

function boardsOfStocks(question: string, patterns: readonly RegExp[]): string[] {
  const text = withoutDates(question).toLowerCase()
  const names = patterns.flatMap((pattern) => Array.from(text.matchAll(pattern), ([, name]) => name!))
  return [...new Set(names)].filter((name) => !NO_BOARD_NAME.test(name) && !ASKS_WHICH.test(name))
}

/** In lower case and in simplified characters, since Japanese writes some of the names in traditional ones. */
function withBoardNames(question: string): string {
  const text = simplifiedText(question).toLowerCase()
  return SPOKEN_BOARDS.reduce((rest, [spoken, name]) => rest.replaceAll(spoken, name), text)
}

/** "银行和半导体哪个强", but no two companies whose names end with them. */
export function comparesBoards(question: string, market: BoardMarket, catalogue: Catalogue): boolean {
  const text = withBoardNames(question)
  const stands = (board: Board) =>
    writtenNamesOf(board).some((name) => {
      const start = text.indexOf(singularOf(name).toLowerCase())
      return start >= 0 && (start === 0 || /[^\p{L}]|[和跟与比较对下]/u.test(text[start - 1]!))
    })
  const boards = boardsIn(question, market)
  // "银行和白酒哪个强" means a board by 白酒, though there is none.
  const unlisted = unknownBoardsIn(question, market).filter((name) => {
    return namesInQuestion(name, catalogue).names.length === 0
  })
  return boards.length > 0 && boards.length + unlisted.length > 1 && boards.every(stands)
}

/** "How did Automobiles do today?" names the board as lists do, and "招商银行怎么样" the company alone. */
export function namesOnlyBoard(question: string, market: BoardMarket, catalogue: Catalogue): boolean {
  const board = boardIn(question, market)
  const namedIn = (text: string) => {
    const { names, rest } = namesInQuestion(text, catalogue)
    return [...names, rest].join(' ').trim().toLowerCase()
  }
  const named = board && [question, withBoardNames(question)].map(namedIn)
  return (
    !!named &&
    writtenNamesOf(board).some((name) => named.includes(namedIn(name)) && lookUp(catalogue, name).length === 0)
  )
}

export function withoutBoards(text: string, market: BoardMarket): string {
  const names = boardsIn(text, market).flatMap((board) => writtenNamesOf(board).map(singularOf))
  return names.reduce((rest, name) => rest.replaceAll(new RegExp(`${name}s?`, 'gi'), ' '), text)
}

export function boardIn(question: string, market: BoardMarket): Board | undefined {
  return boardsIn(question, market)[0]
}

/** The longest name comes first, and one that only stands within another doesn't count. */
function boardsIn(question: string, market: BoardMarket): Board[] {
  let text = withBoardNames(question)
  return boardsOf(market)
    .toSorted((a, b) => b.names.zh.length - a.names.zh.length)
    .filter((board) => {
      const names = writtenNamesOf(board).map((name) => singularOf(name).toLowerCase())
      const isNamed = names.some((name) => text.includes(name))
      text = names.reduce((rest, name) => rest.replaceAll(name, ' '), text)
      return isNamed
    })
}
