/*
 * Checks the notes on a real chart with MACD and RSI panels: that a point lands on the drawn line,
 * that a note vanishes when its panel no longer matches, and what the tooltips say. The tests set
 * notes, let the chart draw, and then read the hover targets, the pixels or the drawn texts.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { middleOf, openMarkedChart, type MarkedChart } from '#chart/engine/marks/openMarkedChart.testing.ts'
import { sampleFindings } from '#chart/engine/marks/sampleFindings.testing.ts'
import type { AgentNotePane } from '#packages/core/analysis/agentNotes.ts'

beforeEach(() => speak('en'))

/**
 * Red and blue far above green make the line's pixels easy to tell from grey ones.
 */
const LINE_COLOR = '#ff00ff'

function openNotes() {
  const opened = openMarkedChart({ height: 900 })
  opened.show('MACD', 'RSI')
  return { ...opened, panes: sampleFindings(opened.context).notes() }
}

test.each([
  { type: 'MACD', inverted: false },
  { type: 'MACD', inverted: true },
  { type: 'RSI', inverted: true },
])('a point sits on the line of a moved panel: %o', ({ type, inverted }) => {
  const { chart, context, panes, compute, show, pixels } = openNotes()
  chart.setInvertScale(inverted)
  context.subPanelOrder = ['RSI', '__volume__', 'MACD']
  show(...['RSI', 'MACD'].map((each) => ({ ...compute(each), colors: [LINE_COLOR, '#444444'] })))
  // The pixels are read before the notes are set, so that the dot does not hide the line under it.
  const { data, width } = pixels()
  chart.setAgentIndicatorNotes(panes)
  context.renderPipeline.renderSync()

  // A labelled point adds its label's target first and its dot's target afterwards, so the last
  // match is the dot.
  const { x, y } = middleOf(context.agentNoteHoverTargets.findLast(({ id }) => id === type.toLowerCase())!.rect)
  const isLine = (at: number) => Math.min(data[at]!, data[at + 2]!) > data[at + 1]! + 50
  // Four bytes make a pixel. One row of tolerance on either side allows for rounding.
  expect([-1, 0, 1].some((dy) => isLine(4 * ((y + dy) * width + x)))).toBe(true)
})

// A change returns the groups of notes to set instead, or nothing when it alters the chart and the
// same group is set again. In the case of newer notes, an empty group still wins the panel and
// hides the older one.
test.each<[string, (opened: MarkedChart, pane: AgentNotePane) => AgentNotePane[] | void]>([
  ['its panel is collapsed', ({ context }) => context.renderPipeline.togglePanelCollapse('RSI')],
  ['its panel is closed', ({ show }) => show('MACD')],
  ['its panel has other parameters', ({ show, compute }) => show(compute('RSI', { params: { period: 21 } }))],
  ['it names another instance', (_, pane) => [{ ...pane, target: { ...pane.target, instanceId: 'gone' } }]],
  [
    'newer notes took its panel',
    (_, pane) => [
      { ...pane, createdAt: 2, notes: [] },
      { ...pane, createdAt: 1 },
    ],
  ],
  [
    'its values are not those of the line',
    (_, pane) => [{ ...pane, notes: [{ ...pane.notes[0]!, value: pane.notes[0]!.value! + 10 }] }],
  ],
])('a note is not drawn when %s', (_, change) => {
  const opened = openNotes()
  const { chart, context, panes, texts } = opened
  chart.setAgentIndicatorNotes([panes[2]!])
  // This proves that the notes were drawn at first, so the empty list below is due to the change.
  expect(texts()).toEqual(expect.arrayContaining(['Turning', 'Overbought', 'Earlier low']))
  chart.setAgentIndicatorNotes(change(opened, panes[2]!) ?? [panes[2]!])
  texts()
  expect(context.agentNoteHoverTargets).toEqual([])
})

// The three notes cover the three tooltip wordings: time with value, value alone, and time alone.
test.each([
  ['volume', /^AI note · Volume · 2026-06-1\d \d\d:\d\d · [\d.]+K? · Heavy trading$/],
  ['zone', /^AI note · RSI · 70.00–90.00 · Overbought$/],
  ['span', /^AI note · MACD · 2026-06-1\d \d\d:\d\d–2026-06-1\d \d\d:\d\d · Fading$/],
])('the tooltip of the %s note', (id, text) => {
  const { chart, context, panes, mouse, texts } = openNotes()
  chart.setAgentIndicatorNotes(panes)
  texts()
  mouse.move(middleOf(context.agentNoteHoverTargets.find((target) => target.id === id)!.rect))
  expect(texts().at(-1)).toMatch(text)
})
