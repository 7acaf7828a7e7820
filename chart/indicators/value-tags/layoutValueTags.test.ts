/*
 * Checks the placing of value tags in a column, first with worked positions, then with random
 * columns that must keep the layout's rules. Results come in the order of the input, not from top
 * to bottom.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { layoutValueTags, VALUE_TAG_GAP, VALUE_TAG_HEIGHT } from './layoutValueTags.ts'

const span = (top: number, bottom: number) => ({ top, bottom })

// A tag is 16.5 high and a step 17.5. Tags at 100 and 105 share the mean 102.5, so they land half
// a step to each side, at 93.75 and 111.25.
test.each([
  { name: 'pushed in from the edge', wanted: [5], placed: [8.25] },
  { name: 'stacked around their mean', wanted: [105, 300, 100], placed: [111.25, 300, 93.75] },
  { name: 'a stack that grows into the one above', wanted: [100, 120, 122], placed: [96.5, 114, 131.5] },
  { name: 'to both sides of an obstacle', wanted: [100, 110], obstacle: span(95, 115), placed: [85.75, 124.25] },
  { name: 'across it when their side is full', wanted: [10, 11], obstacle: span(21, 40), placed: [10, 49.25] },
  { name: 'nowhere when it covers the column', wanted: [100], obstacle: span(0, 400), placed: [null] },
])('$name', ({ wanted, obstacle, placed }) => {
  expect(layoutValueTags(wanted, span(0, 400), obstacle ? [obstacle] : [])).toEqual(placed)
})

test('tags stay in order, inside the column and clear of each other and the badge; the last give way', () => {
  const random = seededRandom(3)
  // The tiny allowance absorbs rounding, so tags that exactly touch a limit pass.
  const clearance = VALUE_TAG_HEIGHT / 2 - 1e-9
  for (let round = 0; round < 500; round++) {
    const height = 10 + random() * 300
    const badgeTop = random() * height - 10
    // Only nine heights are possible, which makes equal wishes frequent.
    const wanted = Array.from({ length: 1 + Math.floor(random() * 20) }, () => Math.round(random() * 8) * (height / 8))
    const placed = layoutValueTags(wanted, span(0, height), [span(badgeTop, badgeTop + 20)])
    const shown = placed.filter((centre) => centre !== null)
    // Nulls may stand only at the end.
    expect(placed.slice(0, shown.length)).toEqual(shown)

    // The sort is stable, so equal wishes keep their given order.
    const downwards = [...shown.keys()].toSorted((a, b) => wanted[a]! - wanted[b]!).map((position) => shown[position]!)
    const faults = downwards.filter(
      (centre, k) =>
        centre < clearance ||
        centre > height - clearance ||
        Math.abs(centre - badgeTop - 10) < 10 + clearance ||
        centre - downwards[k - 1]! < 2 * clearance + VALUE_TAG_GAP,
    )
    expect(faults).toEqual([])
  }
})
