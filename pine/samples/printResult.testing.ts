// A result as the lines of a sample's expected output. Numbers have at most four decimals, and "." is an empty slot:
//
//   plot Fast: na na 11 12.3333      followed by "  colors: …" unless every bar has the first bar's colour
//   shape Buy: . . x . . x           likewise; at the location "absolute" the price stands for the x
//   candles Title: 9/11/8/10 …
//   bgcolor: …   barcolor: …   fill Fast/Slow: …   hline Title: 70
//   line 0,10 5,16   box 0,17 5,8   label 5,16 Text   linefill #FF5252   table top_right 2x1: 0,0=a 1,0=b
//   input {…}   alert <bar> Title: message   fill <bar> <+ buys, - sells><quantity> @<price> <exit kind>
//   warn <bar>: message              and info and error, for the log
//   failure <line>:<column>: message
import type { BarColors } from '#packages/core/scripts/pineOutputs.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'

export function printResult(result: PineScriptResult): string[] {
  return [...printSeries(result), ...printDrawings(result), ...printEvents(result)]
}

function printSeries({ plots, shapes, plotCandles = [], bgcolors, barcolors, fills, hlines }: PineScriptResult) {
  const titleOf = (id: string) => [...plots, ...hlines].find((output) => output.id === id)?.title ?? id
  return [
    ...plots.flatMap(({ title, values, colors }) => [
      `plot ${title}: ${row([...values].map(number))}`,
      ...changingColors(colors),
    ]),
    ...shapes.flatMap(({ title, conditions, prices, colors }) => {
      const marks = conditions.map((isMarked, bar) => (!isMarked ? null : prices ? number(prices[bar]!) : 'x'))
      return [`shape ${title}: ${row(marks)}`, ...changingColors(colors)]
    }),
    ...plotCandles.map(({ title, opens, highs, lows, closes }) => {
      const candles = [...opens].map((_, bar) =>
        [opens, highs, lows, closes].map((prices) => number(prices[bar]!)).join('/'),
      )
      return `candles ${title}: ${row(candles)}`
    }),
    ...[...bgcolors, ...barcolors].map(({ kind, colors }) => `${kind}: ${row(colors)}`),
    ...fills.map(({ plot1Id, plot2Id, colors }) => `fill ${titleOf(plot1Id)}/${titleOf(plot2Id)}: ${row(colors)}`),
    ...hlines.map(({ title, price }) => `hline ${title}: ${number(price)}`),
  ]
}

function printDrawings({ lines, boxes, labels, linefills = [], tables }: PineScriptResult) {
  const point = (x: number, y: number) => `${number(x)},${number(y)}`
  return [
    ...lines.map(({ x1, y1, x2, y2 }) => `line ${point(x1, y1)} ${point(x2, y2)}`),
    ...boxes.map(({ left, top, right, bottom }) => `box ${point(left, top)} ${point(right, bottom)}`),
    ...labels.map(({ barIndex, price, text }) => `label ${point(barIndex, price)} ${text}`.trimEnd()),
    ...linefills.map(({ color }) => `linefill ${color}`),
    ...tables.map(({ position, columns, rows, cells }) => {
      return `table ${position} ${columns}x${rows}: ${row(cells.map((cell) => `${cell.col},${cell.row}=${cell.text}`))}`
    }),
  ]
}

function printEvents({ inputDeclarations = [], alertEvents, strategyRuntimeOutput, logs, errors }: PineScriptResult) {
  return [
    ...inputDeclarations.map((declaration) => `input ${JSON.stringify(declaration)}`),
    ...alertEvents
      .filter(({ source }) => source === 'alertcondition')
      .map(({ barIndex, title, message }) => `alert ${barIndex} ${title}: ${message}`),
    ...(strategyRuntimeOutput?.fills ?? []).map(({ barIndex, direction, qty, price, exitKind = '' }) =>
      `fill ${barIndex} ${direction === 'long' ? '+' : '-'}${qty} @${number(price)} ${exitKind}`.trimEnd(),
    ),
    ...logs.map(
      ({ level, barIndex, message }) => `${level}${barIndex === undefined ? '' : ` ${barIndex}`}: ${message}`,
    ),
    ...errors.map(
      ({ line, column, message }) => `failure${line === undefined ? '' : ` ${line}:${column}`}: ${message}`,
    ),
  ]
}

function changingColors(colors: BarColors): string[] {
  return colors.every((color) => color === colors[0]) ? [] : [`  colors: ${row(colors)}`]
}

function row(slots: readonly (string | null)[]): string {
  return slots.map((slot) => slot ?? '.').join(' ')
}

function number(value: number): string {
  return Number.isNaN(value) ? 'na' : String(Number(value.toFixed(4)))
}
