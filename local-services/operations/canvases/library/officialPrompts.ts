// The questions that the built-in rules can answer, as the starters and the official canvases ask them.
import { LANGUAGES, type Texts, text } from '#local-services/operations/api/languages.ts'
import type { PromptMode } from '#packages/core/canvas/CanvasBlock.ts'

/**
 * `name` and `text` hold one wording per language, and `mode` tells whether the prompt writes an
 * answer or chooses among the stocks.
 */
export interface OfficialPrompt {
  id: OfficialPromptId
  name: Texts
  text: Texts
  mode: PromptMode
}

/**
 * A new id here also needs an entry in `OFFICIAL_PROMPTS`. The compiler does not notice a missing
 * one, because `officialPrompt` asserts that it finds it.
 */
export type OfficialPromptId =
  | 'holdingsDay'
  | 'whatMoved'
  | 'nearLevels'
  | 'inCommon'
  | 'trendAndLevels'
  | 'keepStrong'
  | 'dropRisky'

/**
 * The order is that in which the starters are offered. The wording does more than inform: a stored
 * prompt is recognised by its exact text, so after a change here, prompts stored with the old
 * wording no longer count as official.
 */
export const OFFICIAL_PROMPTS: readonly OfficialPrompt[] = [
  {
    id: 'holdingsDay',
    name: text('今天的表现', '今天的表現', 'How they did', '今日の成績', '오늘의 성과'),
    text: text(
      '这些股票今天表现如何？我的持仓赚了还是亏了？',
      '這些股票今天表現如何？我的持股賺了還是虧了？',
      'How did these stocks do today, and did my holdings gain or lose?',
      'これらの銘柄の今日の成績は？保有銘柄は利益か損失か？',
      '이 종목들은 오늘 어땠나요? 내 보유 종목은 벌었나요, 잃었나요?',
    ),
    mode: 'answer',
  },
  {
    id: 'whatMoved',
    name: text('什么带动了涨跌', '什麼帶動了漲跌', 'What moved them', '値動きの背景', '무엇이 움직였나'),
    text: text(
      '是什么带动了它们的涨跌？看看板块、成交和资金。',
      '是什麼帶動了它們的漲跌？看看板塊、成交和資金。',
      'What moved them? Look at their boards, volume and money flow.',
      '何が株価を動かした？業種、出来高、資金の流れを見て。',
      '무엇이 주가를 움직였나요? 업종, 거래량, 자금 흐름을 살펴 주세요.',
    ),
    mode: 'answer',
  },
  {
    id: 'nearLevels',
    name: text('接近止损或目标', '接近停損或目標', 'Near stop or target', '損切り・目標に接近', '손절·목표 근접'),
    text: text(
      '哪些已接近我的止损价或目标价？',
      '哪些已接近我的停損價或目標價？',
      'Which are near my stop or my target price?',
      '損切り価格や目標価格に近い銘柄は？',
      '손절가나 목표가에 가까운 종목은 무엇인가요?',
    ),
    mode: 'answer',
  },
  {
    id: 'inCommon',
    name: text('共同点', '共同點', 'What they share', '共通点', '공통점'),
    text: text(
      '这些股票有什么共同点？',
      '這些股票有什麼共同點？',
      'What do these stocks have in common?',
      'これらの銘柄の共通点は？',
      '이 종목들의 공통점은 무엇인가요?',
    ),
    mode: 'answer',
  },
  {
    id: 'trendAndLevels',
    name: text('趋势与关键价位', '趨勢與關鍵價位', 'Trends and levels', 'トレンドと節目', '추세와 주요 가격'),
    text: text(
      '它们的趋势怎样？支撑和压力在哪里？',
      '它們的趨勢怎樣？支撐和壓力在哪裡？',
      'What are their trends, and where are support and resistance?',
      'トレンドと支持線・抵抗線はどこ？',
      '추세는 어떤가요? 지지선과 저항선은 어디인가요?',
    ),
    mode: 'answer',
  },
  {
    id: 'keepStrong',
    name: text('只留强势股', '只留強勢股', 'Keep the strong', '強い銘柄だけ', '강한 종목만'),
    text: text(
      '只留下走势强的：站上 20 日均线，而且当天上涨。',
      '只留下走勢強的：站上 20 日均線，而且當天上漲。',
      'Keep only the strong ones: above the 20-day average, and up on the day.',
      '強い銘柄だけ残す：20日線の上で、当日上昇したもの。',
      '강한 종목만 남겨 주세요: 20일선 위이면서 당일 오른 종목.',
    ),
    mode: 'filter',
  },
  {
    id: 'dropRisky',
    name: text('去掉高风险', '去掉高風險', 'Drop the risky', 'リスクの高い銘柄を除く', '고위험 제외'),
    text: text(
      '去掉风险高的：ST、亏损，或当天跌停。',
      '去掉風險高的：ST、虧損，或當天跌停。',
      'Drop the risky ones: ST, losing money, or at the limit down.',
      'リスクの高い銘柄を除く：ST、赤字、当日ストップ安。',
      '위험한 종목을 빼 주세요: ST, 적자, 당일 하한가.',
    ),
    mode: 'filter',
  },
]

/**
 * Leads from each wording in each language to its prompt. If two languages word a prompt alike,
 * they share one key. Two prompts must not share a wording, since the later one would replace the
 * earlier.
 */
const BY_TEXT = new Map(
  OFFICIAL_PROMPTS.flatMap((prompt) => LANGUAGES.map((language) => [prompt.text[language], prompt] as const)),
)

/** An official text counts as one in any language, as long as nobody has changed it. */
export function findOfficialPrompt(prompt: string): OfficialPrompt | undefined {
  // White space at either end is forgiven, but any other difference, even in punctuation, makes it
  // the user's own question.
  return BY_TEXT.get(prompt.trim())
}

export function officialPrompt(id: OfficialPromptId): OfficialPrompt {
  // Each id of the type has an entry in the list, so the search does not come back empty.
  return OFFICIAL_PROMPTS.find((prompt) => prompt.id === id)!
}

export function officialTexts(): string[] {
  // Prompt by prompt, with the languages of each together, and each distinct text once.
  return [...BY_TEXT.keys()]
}
