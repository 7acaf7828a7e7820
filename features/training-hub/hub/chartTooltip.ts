/*
 * Builds the content of a chart's tooltip as plain DOM elements: a title, then a line for each row
 * with its label and its value. The colours come from the chart's theme, and a row's tone picks
 * the one for its value.
 */
import type { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import type { ReturnTone } from '#features/training/archive/trainingFormat.ts'

export type ChartColors = ReturnType<typeof useChartTheme>

export interface TooltipRow {
  label: string
  value: string
  tone?: ReturnTone
}

const MIN_WIDTH_PX = 150

/** The content of a chart's tooltip. As an element, it needs no escaping: names come from other people. */
export function buildTooltip(title: string, rows: readonly TooltipRow[], colors: ChartColors): HTMLElement {
  // A row without a tone counts as flat and gets the default text colour.
  const tones = { up: colors.up, down: colors.down, flat: colors.fgDefault }
  const block = document.createElement('div')
  block.style.minWidth = `${MIN_WIDTH_PX}px`
  // An empty title adds no element, so the rows begin at the top.
  if (title) block.append(textElement(title, colors.fgDefault))
  for (const { label, value, tone = 'flat' } of rows) {
    const line = document.createElement('div')
    // Pushes the label and the value to opposite edges, with at least 16px between them.
    Object.assign(line.style, { display: 'flex', gap: '16px', justifyContent: 'space-between' })
    line.append(textElement(label, colors.fgMuted), textElement(value, tones[tone]))
    block.append(line)
  }
  return block
}

function textElement(text: string, color: string): HTMLElement {
  const element = document.createElement('span')
  element.textContent = text
  element.style.color = color
  return element
}
