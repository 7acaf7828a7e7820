// Every strategy template is long only, with one entry and one exit. Its markers show the conditions, not the fills.
import { colorNote, tints, type Say, type TemplateCode } from './templateCode.ts'

type Marker = [title: string, text: string]

interface StrategyParts {
  title: string
  /** Otherwise the script asks for a pane of its own, and forces its markers onto the price chart. */
  isOnPriceChart?: boolean
  /** Inputs and calculation. */
  body: string
  entry: string
  exit: string
  drawing?: string
  markers: { entry: Marker; exit: Marker }
}

export function strategyCode(partsOf: (say: Say) => StrategyParts): TemplateCode {
  return (say) => {
    const { title, isOnPriceChart = false, body, entry, exit, drawing, markers } = partsOf(say)
    const orderId = say('做多', 'Long')
    const marker = (condition: string, [name, text]: Marker, look: string) =>
      `plotshape(${condition}, title="${name}", ${look}, size=size.tiny, text="${text}"${isOnPriceChart ? '' : ', force_overlay=true'})`
    return `//@version=5
strategy("${title}", overlay=${isOnPriceChart}, default_qty_type=strategy.percent_of_equity, default_qty_value=10, initial_capital=100000, commission_type=strategy.commission.percent, commission_value=0.1, slippage=1)

${body}

entrySignal = ${entry}
exitSignal = ${exit}
${drawing ? `\n${drawing}\n` : ''}
if entrySignal
    strategy.entry("${orderId}", strategy.long)
if exitSignal
    strategy.close("${orderId}")

// ${say('标记显示条件成立的位置，实际成交以回测为准', 'The markers show where a condition holds; the backtest shows the fills')}
${marker('entrySignal', markers.entry, 'style=shape.triangleup, location=location.belowbar, color=color.new(color.teal, 35)')}
${marker('exitSignal', markers.exit, 'style=shape.triangledown, location=location.abovebar, color=color.new(color.orange, 35)')}
`
  }
}

/** Enters when the first series crosses above the second, and exits when it crosses below. */
export function crossing(say: Say, series: string, other: string) {
  const markers: StrategyParts['markers'] = {
    entry: [say('金叉信号', 'Golden cross signal'), say('金', 'GC')],
    exit: [say('死叉信号', 'Death cross signal'), say('死', 'DC')],
  }
  return { entry: `ta.crossover(${series}, ${other})`, exit: `ta.crossunder(${series}, ${other})`, markers }
}

/** Tints the price chart by which of two series is higher. */
export function signTint(say: Say, series: string, other: string): string {
  const { up, down } = tints(93)
  return `${colorNote(say)}\nbgcolor(${series} > ${other} ? ${up} : ${down}, force_overlay=true)`
}
