/*
 * Checks how `layoutSubPanels` shares the height, places dividers and orders panels. Each case
 * goes through `layOut`, which puts plain indicator entries into a fresh `ChartState` and lets the
 * case override its fields.
 */
import { expect, test } from 'vitest'
import { ChartState } from '#chart/engine/context/ChartState.ts'
import { layoutSubPanels } from './layoutSubPanels.ts'
import { VOLUME_PANEL_TYPE } from './SubPanel.ts'

function layOut(types: string[], state: Partial<ChartState> = {}, height = 600) {
  const subIndicators = types.map((type) => ({ type, title: type, result: { type, values: {} } }))
  const config = { width: 800, height, padding: { top: 6, right: 64, bottom: 0, left: 4 } }
  return layoutSubPanels(Object.assign(new ChartState(), { subIndicators }, state), config)
}

// Two panels take 38 px for gaps and time axis, so a third is (600 - 6 - 38) / 3 = 185.3, and
// rounding the edges gives 93 and 92. The greedy case has 600 - 38 - 180 = 382 px to share: B
// keeps 48 and A gets 334. The type `constructor` finds an inherited function in the ratios, which
// must not pass for a number.
test.each<{ name: string; types: string[]; state?: Partial<ChartState>; heights: number[] }>([
  { name: 'one panel has the default height', types: ['A'], heights: [108] },
  { name: 'two share a third of the free height', types: ['A', 'B'], heights: [93, 92] },
  {
    name: 'beside a stored ratio the default holds',
    types: ['A', 'B'],
    state: { subPanelHeightRatios: { A: 0.25 } },
    heights: [150, 108],
  },
  {
    name: 'a damaged ratio is none',
    types: ['constructor', 'B'],
    state: { subPanelHeightRatios: { B: NaN } },
    heights: [93, 92],
  },
  {
    name: 'a greedy panel leaves the minimums',
    types: ['A', 'B'],
    state: { subPanelHeightRatios: { A: 1, B: 0.01 } },
    heights: [334, 48],
  },
  {
    name: 'a collapsed panel is a strip',
    types: ['A', 'B'],
    state: { collapsedPanels: new Set(['A']) },
    heights: [22, 108],
  },
])('$name', ({ types, state, heights }) => {
  const { subPanels, bottomPadding } = layOut(types, state)
  expect(subPanels.map((panel) => panel.height)).toEqual(heights)
  expect(subPanels[0]!.top).toBe(600 - bottomPadding + 4)
  // The time axis takes the last 30 px of the 600.
  expect(subPanels.at(-1)!.top + heights.at(-1)!).toBe(570)
})

test('twelve panels in 300 px leave the price pane its minimum and end at the time axis', () => {
  // Only 300 - 78 - 120 = 102 px remain, or 8.5 per panel, so heights alternate between 9 and 8
  // and the plots have none.
  const { subPanels, bottomPadding } = layOut(Array.from('ABCDEFGHIJKL'), {}, 300)
  expect(300 - bottomPadding).toBe(120)
  expect(subPanels.at(-1)!.top + subPanels.at(-1)!.height).toBe(270)
  expect(subPanels.every((panel) => panel.height > 0 && panel.plotHeight >= 0)).toBe(true)
})

test('only expanded panels have dividers', () => {
  // B's divider lies directly below the price pane, above the collapsed strip of A.
  const { subPanels, subPanelDividers, bottomPadding } = layOut(['A', 'B', 'C'], { collapsedPanels: new Set(['A']) })
  expect(subPanelDividers.map(({ index, y }) => [index, y])).toEqual([
    [-1, 600 - bottomPadding],
    [0, subPanels[2]!.top - 4],
  ])
  expect(layOut(['A'], { collapsedPanels: new Set(['A']) }).subPanelDividers).toEqual([])
})

// Unlisted volume ranks first, while other unlisted types share the last rank and keep the order
// in which they were added.
test.each<[Partial<ChartState>, string[]]>([
  [{ subPanelOrder: ['C'] }, [VOLUME_PANEL_TYPE, 'C', 'A', 'B']],
  [{ subPanelOrder: ['B', VOLUME_PANEL_TYPE, 'A'] }, ['B', VOLUME_PANEL_TYPE, 'A', 'C']],
  [{ chartType: 'renko' }, ['A', 'B', 'C']],
])('orders the panels for %j', (state, types) => {
  expect(layOut(['A', 'B', 'C'], { showVolume: true, ...state }).subPanels.map((panel) => panel.type)).toEqual(types)
})

test('a chart lower than the price pane and the time axis together still shows a title and the axis', () => {
  // The price pane gives way to 135 - 34 - 22 = 79 px, and the gap of 4 puts the title at 83.
  expect(layOut(['A'], {}, 135).subPanels).toMatchObject([{ top: 83, height: 22 }])
})
