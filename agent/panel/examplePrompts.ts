import {
  AlarmClock,
  CalendarRange,
  ChartCandlestick,
  ChartColumn,
  ChartLine,
  FileText,
  Layers,
  Newspaper,
  ReceiptText,
  Rows3,
  TrendingUp,
  Users,
} from 'lucide-react'
import { t } from '#app/i18n/i18n.ts'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import { isAShareStockCode } from '#packages/core/markets/codes/mainlandInstruments.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

export interface ExamplePrompt {
  id: string
  icon: Glyph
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
  /** Companies have news, announcements and results, indices and currencies don't. */
  isCompany: boolean
  isAShare: boolean
  /** A round price that the instrument has not reached. Undefined while there is no price. */
  level: number | undefined
  /** The indicators on the chart, which nobody has to add. */
  indicators: readonly string[]
}

interface Example extends Pick<ExamplePrompt, 'id' | 'icon'> {
  /** The key of its texts. */
  text: string
  /** A short request is its own label. */
  isShort?: boolean
  when?: (situation: Situation) => boolean
}

const ofCompanies = ({ isCompany }: Situation) => isCompany
const ofAShares = ({ isAShare }: Situation) => isAShare
const without =
  (type: string) =>
  ({ indicators }: Situation) =>
    !indicators.includes(type)

/** Each leads to an answer or an action, also without a language model. The first ones suit everybody. */
const EXAMPLES: readonly Example[] = [
  { id: 'analyze', icon: ChartCandlestick, text: 'analyze' },
  { id: 'macd', icon: ChartLine, text: 'openMacd', isShort: true, when: without('MACD') },
  { id: 'news', icon: Newspaper, text: 'news', when: ofCompanies },
  { id: 'levels', icon: Rows3, text: 'drawLevels', when: ({ isCompany }) => !isCompany },
  { id: 'alert', icon: AlarmClock, text: 'alertLevel', when: ({ level }) => level !== undefined },
  { id: 'alert', icon: AlarmClock, text: 'alertSupport', when: ({ level }) => level === undefined },
  { id: 'financials', icon: ReceiptText, text: 'financials', when: ofCompanies },
  { id: 'chips', icon: Users, text: 'chips', when: ofAShares },
  { id: 'levels', icon: Rows3, text: 'drawLevels', when: ofCompanies },
  { id: 'timeframes', icon: Layers, text: 'multiTimeframe' },
  { id: 'announcements', icon: FileText, text: 'announcements', when: ofAShares },
  { id: 'rsi', icon: ChartLine, text: 'rsi' },
  { id: 'volume', icon: ChartColumn, text: 'volume' },
  { id: 'trendline', icon: TrendingUp, text: 'trendline' },
  { id: 'boll', icon: ChartLine, text: 'openBoll', isShort: true, when: without('BOLL') },
  { id: 'weekly', icon: CalendarRange, text: 'weekly', isShort: true },
]

/** For a chart without an instrument. */
const GENERAL_EXAMPLES: readonly Example[] = [
  { id: 'analyze', icon: ChartCandlestick, text: 'analyzeChart' },
  { id: 'macd', icon: ChartLine, text: 'openMacd' },
  { id: 'news', icon: Newspaper, text: 'marketNews' },
]

/** Questions about an instrument that have a sibling about the chart or the market, which their keys tell apart. */
const INSTRUMENT_QUESTIONS: Readonly<Record<string, string>> = { analyze: 'analyzeSymbol', news: 'symbolNews' }

export function exampleQuestion(text: string, values: { name: string; level?: string }): string {
  return t(`chartAgent.empty.example.${INSTRUMENT_QUESTIONS[text] ?? text}`, values)
}

/** Without an instrument, the questions are about the chart and the market. */
export function buildExamplePrompts(
  stock: StockInfo | null,
  name: string,
  { price = 0, indicators = [] }: { price?: number | undefined; indicators?: readonly string[] } = {},
): ExamplePrompt[] {
  if (!stock) {
    return GENERAL_EXAMPLES.map(({ id, icon, text }) => {
      const prompt = t(`chartAgent.empty.example.${text}`)
      return { id, icon, label: prompt, prompt }
    })
  }
  const level = price > 0 ? Number((price * RISE).toPrecision(LEVEL_DIGITS)) : undefined
  const isAShare = isAShareStockCode(stock.market, stock.code)
  const situation = { isCompany: stock.type === 'stock', isAShare, level, indicators }
  const values = { name, level: String(level) }
  return EXAMPLES.filter(({ when }) => !when || when(situation)).map(({ id, icon, text, isShort }) => {
    const prompt = exampleQuestion(text, values)
    return { id, icon, prompt, label: isShort ? prompt : t(`chartAgent.empty.label.${text}`, values) }
  })
}
