/*
 * Draws two shapes and expects a mark's text to come from `text`, not the title.
 */
import { expect, test } from 'vitest'
import { runScript } from '#pine/samples/runScript.testing.ts'

test('a shape without a text does not show its title', () => {
  const { shapes } = runScript('plotshape(true, "Buy")\nplotshape(true, "Sell", text = "S")')
  expect(shapes.map(({ text }) => text)).toEqual([undefined, 'S'])
})
