import { t } from '#app/i18n/i18n.ts'
import { isAShareStockCode } from '#packages/core/markets/codes/mainlandInstruments.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

export interface ExamplePrompt {
  id: string
  label: string
  /** What goes into the composer. */
  prompt: string
}

/** How many are shown at a time. */
export const EXAMPLES_PER_BATCH = 4

/** How far above the price the example of an alert is. */
const RISE = 1.03
const LEVEL_DIGITS = 3

interface Situation {
  /** Companies have news and announcements, indices and currencies don't. */
  hasNews: boolean
  isAShare: boolean
  /** A round price that the instrument has not reached. */
  level: number | undefined
}

/** Each leads to an answer, also without a language model. The first ones suit everybody. */
const EXAMPLES: readonly { id: string; when?: (situation: Situation) => boolean }[] = [
  { id: 'analyze' },
  { id: 'openMacd' },
  { id: 'news', when: ({ hasNews }) => hasNews },
  { id: 'alertLevel', when: ({ level }) => level !== undefined },
  { id: 'drawLevels' },
  { id: 'volume' },
  { id: 'multiTimeframe' },
  { id: 'rsi' },
  { id: 'chips', when: ({ isAShare }) => isAShare },
  { id: 'announcements', when: ({ isAShare }) => isAShare },
  { id: 'openBoll' },
  { id: 'weekly' },
]

/** Questions about an instrument that have a sibling about the chart or the market, which their keys tell apart. */
const INSTRUMENT_QUESTIONS: Readonly<Record<string, string>> = { analyze: 'analyzeSymbol', news: 'symbolNews' }

export function exampleQuestion(id: string, values: { name: string; level?: string }): string {
  return t(`chartAgent.empty.example.${INSTRUMENT_QUESTIONS[id] ?? id}`, values)
}

/** Without an instrument, the questions are about the chart and the market. */
export function buildExamplePrompts(stock: StockInfo | null, name: string, price = 0): ExamplePrompt[] {
  if (!stock) {
    return ['analyzeChart', 'openMacd', 'marketNews'].map((id) => {
      const prompt = t(`chartAgent.empty.example.${id}`)
      return { id, label: prompt, prompt }
    })
  }
  const level = price > 0 ? Number((price * RISE).toPrecision(LEVEL_DIGITS)) : undefined
  const situation = { hasNews: stock.type === 'stock', isAShare: isAShareStockCode(stock.market, stock.code), level }
  const values = { name, level: String(level) }
  return EXAMPLES.filter(({ when }) => !when || when(situation)).map(({ id }) => ({
    id,
    label: t(`chartAgent.empty.label.${id}`, values),
    prompt: exampleQuestion(id, values),
  }))
}
